#pragma once
// Identifiers of texts and numbered messages. Their constants are generated from the name column of tools/texts.md,
// which also says which header holds which.
#include "host/desk/types.h"

#include <compare>
#include <cstdint>

#pragma GCC visibility push(default)

// One entry of a text list. The default value means "no text".
struct TextId {
    Module module = Module::None;
    std::int32_t list = 0;
    std::int32_t entry = 0;

    explicit constexpr operator bool() const { return module != Module::None; }
    auto operator<=>(const TextId&) const = default;
};

struct TextList {
    Module module = Module::None;
    std::int16_t number = 0;

    // For an entry number that arrives at run time, such as the argument of an exported function.
    constexpr TextId Entry(std::int32_t entry) const { return {module, number, entry}; }
};

// A message with a number of its own.
struct MessageId {
    Module module = Module::None;
    std::int32_t number = 0;
};

#pragma GCC visibility pop
