#pragma once
// Plain things that every folder of the layer names: where a resource comes from, a window, a place on the screen.
#include <cstdint>

#pragma GCC visibility push(default)

// Whose resources a text, form or picture is taken from.
enum class Module : std::int32_t { None, Payroll, Main, Lists };

// The number of a window that the desk shows; 0 = none.
using Window = std::uint32_t;

struct Size {
    std::int32_t width = 0;
    std::int32_t height = 0;
    bool operator==(const Size&) const = default;
};

struct Rect {
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t right = 0;
    std::int32_t bottom = 0;
    bool operator==(const Rect&) const = default;
};

#pragma GCC visibility pop
