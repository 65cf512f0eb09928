#pragma once
// Another process that works on the same company file: this test program started again, which executes commands.
#include <sys/types.h>

#include <string>

class OtherUser {
public:
    OtherUser();
    ~OtherUser();
    OtherUser(const OtherUser&) = delete;
    OtherUser& operator=(const OtherUser&) = delete;

    // Sends a command and returns the reply, or "" if the process has died.
    std::string Request(const std::string& command);
    void Send(const std::string& command); // without waiting
    void Kill();                           // simulates a crash, and waits for the process to end
    pid_t Process() const { return m_process; }

private:
    pid_t m_process = -1;
    int m_line = -1;
};

// Increments the first record `times` times, each time under its lock; the other process does the same.
void CountTogether(int times);
