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

    const std::string& Name() const { return name_; }
    bool Crashed() const { return crashed_; } // died of something that nobody had planned

private:
    void Start();
    void Reap();

    Office& office_;
    std::string name_;
    std::string folder_;
    pid_t process_ = -1;
    int line_ = -1;
    bool crashed_ = false;
};

inline constexpr const char* userMark = "--user";
// The other side: what a program does that was started with this mark.
int LiveAsUser(int count, char** arguments);
