#pragma once
// Deferred messages: work that is done later on the same thread. An object created with new queues itself, runs once
// and is deleted; its creator keeps no pointer to it. One that is destroyed before it runs leaves the queue.
#include <cstdint>
#include <memory>
#include <vector>

#pragma GCC visibility push(default)

// Runs as an ordinary message, so also inside the loop of a modal form.
class AppMsg {
public:
    explicit AppMsg(const void* events = nullptr);
    AppMsg(const AppMsg&) {} // a copy is not queued
    AppMsg& operator=(const AppMsg&) { return *this; }
    virtual ~AppMsg();
    virtual std::int32_t ProcessMsg() { return 0; } // the result is ignored

    struct Ticket;

protected:
    enum class Sequenced { Yes };
    explicit AppMsg(Sequenced);

private:
    std::shared_ptr<Ticket> m_ticket;
};

// Runs from the outermost loop only, one at a time, in order of posting.
class SequencedAppMsg : public AppMsg {
public:
    SequencedAppMsg() : AppMsg(Sequenced::Yes) {}
};

// For the outermost loop, when the message queue is empty. Returns false if no message is waiting or one is still
// running.
bool RunNextSequenced();

// For tests: list the waiting messages in order of posting, and delete them without running them.
std::vector<AppMsg*> WaitingMessages();
void DropMessages();

#pragma GCC visibility pop
