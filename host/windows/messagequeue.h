#pragma once
// The message queue of the process: tasks that run one after the other on the host's thread. A task may run a loop
// of its own, such as that of a modal form, and later tasks then run inside it.
#include <cstdint>
#include <functional>

#pragma GCC visibility push(default)

class MessageQueue {
public:
    static void Post(std::function<void()> message);
    static bool PeekMessageA(); // whether a message or the end waits

    // Takes the next message: 1 = taken; 0 = none is left and the program ends, which stays so that every outer loop
    // ends too; -1 = none waits and, with one thread, none can come.
    static std::int32_t GetMessageA();
    static void DispatchMessageA(); // runs the message that was taken

    static bool RunWaiting(); // takes and runs messages until none waits; false = the program ends
    static void PostQuit();   // the program ends once the waiting messages have run

    static void BeforeEach(std::function<void()> call); // runs before each message is dispatched; empty = none
    static void Reset();                                // for tests: no messages, no end
};

#pragma GCC visibility pop
