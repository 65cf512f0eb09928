#include "host/windows/messagequeue.h"

#include "host/small/statereset.h"

#include <deque>
#include <utility>

namespace {

struct State {
    std::deque<std::function<void()>> waiting;
    std::function<void()> taken;
    std::function<void()> before;
    bool quitting = false;
};

// The queue is never destroyed, so that pending messages are neither run nor destroyed during exit.
State& Queue() {
    static State& state = *new State;
    return state;
}

} // namespace

void MessageQueue::Post(std::function<void()> message) { Queue().waiting.push_back(std::move(message)); }

bool MessageQueue::PeekMessageA() { return Queue().quitting || !Queue().waiting.empty(); }

std::int32_t MessageQueue::GetMessageA() {
    State& queue = Queue();
    if (queue.waiting.empty()) return queue.quitting ? Quit : Empty;
    queue.taken = std::move(queue.waiting.front());
    queue.waiting.pop_front();
    return Taken;
}

void MessageQueue::DispatchMessageA() {
    const auto message = std::exchange(Queue().taken, {});
    if (!message) return;
    if (const auto before = Queue().before) before();
    message();
}

bool MessageQueue::RunWaiting() {
    while (PeekMessageA()) {
        if (GetMessageA() != Taken) return false;
        DispatchMessageA();
    }
    return true;
}

void MessageQueue::PostQuit() { Queue().quitting = true; }

void MessageQueue::BeforeEach(std::function<void()> call) { Queue().before = std::move(call); }

void MessageQueue::Reset() {
    Queue().waiting.clear();
    Queue().taken = {};
    Queue().quitting = false;
}

const StateReset stateReset(MessageQueue::Reset);
