#pragma once
// A user at a separate computer: a child process of this test program, with the application running and the company
// file open. The process runs one command per line, and can be killed at any write, at any progress step, or from
// outside.
#include <sys/types.h>

#include <cstdint>
#include <string>

enum class Example : std::uint8_t {
    Bakery,
    BakeryWithVendors,
    Garage,
    GarageWithDeposits, // uploads to the cloud, too
    DepositsOnly,       // direct deposit is its only service
    Bookshop
};

struct Office {          // what all users share
    std::string company; // path of the company file; the first user creates it
    Example example = Example::Bakery;
    std::string service; // address of the payroll service
    std::string authority;
    std::int64_t now = 0; // advances with every command
};

// The header of the signed-in users, which the service demands for taxes.
inline constexpr const char* authorization = "Authorization: Bearer heather";

class User {
public:
    User(Office& office, std::string name, std::string folder);
    ~User();
    User(const User&) = delete;
    User& operator=(const User&) = delete;

    // Restarts the application if it has died. Returns the command's outcome, or "died" after an injected failure.
    std::string Do(const std::string& command);
    // Sends the command without waiting for its outcome.
    void Post(const std::string& command);
    // Returns `pausedOutcome` if the command has reached a planned pause. It then waits for Resume.
    std::string WaitForOutcome();
    std::string Resume(); // returns the command's outcome
    void Kill();

    const std::string& Name() const { return m_name; }
    bool Crashed() const { return m_crashed; } // the process died of something other than an injected failure

private:
    void Start();
    void Reap();

    Office& m_office;
    std::string m_name;
    std::string m_folder;
    pid_t m_process = -1;
    int m_socket = -1;
    bool m_crashed = false;
};

inline constexpr const char* pausedOutcome = "paused";
// Stops a child process until its parent resumes it.
void PauseUser();

inline constexpr const char* userOption = "--user";
// The main function of a child process, which is started with `userOption`.
int RunAsUser(int count, char** arguments);
