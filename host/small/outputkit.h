#pragma once
// The print library, created through a factory. It supplies the picture for paystubs and lays out table rows.
#include "host/windows/screen.h"

#include <cstdint>

#pragma GCC visibility push(default)

struct PrintState;

class Outkit_FunctionsInterface {
public:
    static constexpr std::int32_t PaystubImage = 1; // a `kind` of image

    virtual ~Outkit_FunctionsInterface() = default;
    // Returns the company's own picture or a default one. The caller releases it.
    virtual Picture GetCustomOrDefaultImage(Module module, std::int32_t kind) = 0;
    // Moves the waiting records into the current table. Returns false if none was waiting.
    virtual bool PrintTableRow(Module module, std::int32_t form, PrintState& state) = 0;
};

class OutputKit {
public:
    // Registers or unregisters the library's factory.
    static void Register(bool on = true);
};

#pragma GCC visibility pop
