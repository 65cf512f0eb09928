#pragma once
// Whether the program runs more than once, and whether this one is held back because another came first.

#pragma GCC visibility push(default)

class MultiInstanceSupport {
public:
    static bool IsMIMode();
    static bool IsMyInstanceRestricted();

    static void Set(bool several, bool restricted); // both false at start
};

#pragma GCC visibility pop
