#pragma once
// Whether several instances of the program run, and whether this one is restricted because another started first.

#pragma GCC visibility push(default)

class MultiInstanceSupport {
public:
    static bool IsMIMode();
    static bool IsMyInstanceRestricted();

    static void Set(bool several, bool restricted); // both false at start
};

#pragma GCC visibility pop
