#pragma once
// The message queue of the process: tasks that run one after the other on the host's thread. A task may run a loop
// of its own, such as that of a modal form, and later tasks then run inside it.
#include <cstdint>
#include <functional>

#pragma GCC visibility push(default)

class MessageQueue {
public:
    // The results of GetMessageA.
    enum : std::int32_t {
        Taken = 1,
        Quit = 0,   // no message is left after PostQuit; this repeats, so that every outer loop ends too
        Empty = -1, // no message is waiting and, with one thread, none can arrive
    };

    static void Post(std::function<void()> message);
    static bool PeekMessageA(); // whether a message or a quit request is pending

    // Takes the next message from the queue, for DispatchMessageA.
    static std::int32_t GetMessageA();
    static void DispatchMessageA(); // runs the message that was taken

    static bool RunWaiting(); // runs messages until none is left; returns false after PostQuit
    static void PostQuit();   // the program ends once the waiting messages have run

    static void BeforeEach(std::function<void()> call); // runs before each message is dispatched; empty = none
    static void Reset();                                // for tests: clears the messages and the quit request
};

#pragma GCC visibility pop
