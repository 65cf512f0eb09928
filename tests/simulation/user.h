#pragma once
// A user at a computer of his own: this test program started once more, with the application running and the company
// file open. He does what he is told, a line each, and his computer can fail at any of its writes, at any step that it
// shows, or just so.
#include <sys/types.h>

#include <cstdint>
#include <string>

struct Office {          // what all users share
    std::string company; // path of the company file; the first user makes it
    bool cloud = false;  // the garage instead of the bakery
    std::string service; // where the payroll service is
    std::string authority;
    std::int64_t now = 0; // moves with every order
};

class User {
public:
    User(Office& office, std::string name, std::string folder);
    ~User();
    User(const User&) = delete;
    User& operator=(const User&) = delete;

    // Starts the application again when it has died. Answers what became of the order; "died" when the computer failed.
    std::string Do(const std::string& order);
    // Without waiting for the answer.
    void Tell(const std::string& order);
    std::string Answer();
    void Kill();

    const std::string& Name() const { return m_name; }
    bool Crashed() const { return m_crashed; } // died of something that nobody had planned

private:
    void Start();
    void Reap();

    Office& m_office;
    std::string m_name;
    std::string m_folder;
    pid_t m_process = -1;
    int m_line = -1;
    bool m_crashed = false;
};

inline constexpr const char* userMark = "--user";
// The other side: what a program does that was started with this mark.
int LiveAsUser(int count, char** arguments);
