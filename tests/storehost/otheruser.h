#pragma once
// Another process that works on the same company file: this test program started again, doing what it is told.
#include <sys/types.h>

#include <string>

class OtherUser {
public:
    OtherUser();
    ~OtherUser();
    OtherUser(const OtherUser&) = delete;
    OtherUser& operator=(const OtherUser&) = delete;

    // Sends a command and waits for the answer; "" when the process has died of it.
    std::string Ask(const std::string& command);
    void Tell(const std::string& command); // without waiting
    void Kill();                           // as a crash would, and waits until it is gone
    pid_t Process() const { return m_process; }

private:
    pid_t m_process = -1;
    int m_line = -1;
};

// Adds one to the first record so many times, each time under its lock; the other process does the same.
void CountTogether(int times);
