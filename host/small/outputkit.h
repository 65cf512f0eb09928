#pragma once
// The print library, reached through a factory: it knows the picture that goes on paystubs.
#include "host/windows/screen.h"

#include <cstdint>

#pragma GCC visibility push(default)

class Outkit_FunctionsInterface {
public:
    virtual ~Outkit_FunctionsInterface() = default;
    // The company's own picture or a default one; kind 1 = of paystubs. The caller gives it back.
    virtual Picture GetCustomOrDefaultImage(Module module, std::int32_t kind) = 0;
};

class OutputKit {
public:
    // Registers the factory that makes the library's object, or takes it away.
    static void Register(bool on = true);
};

#pragma GCC visibility pop
