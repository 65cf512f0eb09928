#include "host/windows/messagequeue.h"

#include "host/small/statereset.h"

#include <deque>
#include <utility>

namespace {

struct State {
    std::deque<std::function<void()>> waiting;
    std::function<void()> taken;
    std::function<void()> before;
    bool ends = false;
};

// Messages outlive static objects: one that nobody ran must not run or vanish while the process ends.
State& Queue() {
    static State& state = *new State;
    return state;
}

} // namespace

void MessageQueue::Post(std::function<void()> message) { Queue().waiting.push_back(std::move(message)); }

bool MessageQueue::PeekMessageA() { return Queue().ends || !Queue().waiting.empty(); }

std::int32_t MessageQueue::GetMessageA() {
    State& queue = Queue();
    if (queue.waiting.empty()) return queue.ends ? 0 : -1;
    queue.taken = std::move(queue.waiting.front());
    queue.waiting.pop_front();
    return 1;
}

void MessageQueue::DispatchMessageA() {
    const auto message = std::exchange(Queue().taken, {});
    if (!message) return;
    if (const auto before = Queue().before) before();
    message();
}

bool MessageQueue::RunWaiting() {
    while (PeekMessageA()) {
        if (GetMessageA() <= 0) return false;
        DispatchMessageA();
    }
    return true;
}

void MessageQueue::PostQuit() { Queue().ends = true; }

void MessageQueue::BeforeEach(std::function<void()> call) { Queue().before = std::move(call); }

void MessageQueue::Reset() {
    Queue().waiting.clear();
    Queue().taken = {};
    Queue().ends = false;
}

const StateReset stateReset(MessageQueue::Reset);
