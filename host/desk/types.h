#pragma once
// Basic types used throughout the host layer: resource modules, windows and screen geometry.
#include <cstdint>

#pragma GCC visibility push(default)

// The module whose resources contain a text, form or picture.
enum class Module : std::int32_t { None, Payroll, Main, Lists };

// The number of a window that the desk shows; 0 = none.
using Window = std::uint32_t;

// The two buttons that most forms have. They are also the results of a modal form.
namespace FormButton {
inline constexpr std::int16_t Ok = 51;
inline constexpr std::int16_t Cancel = 52;
} // namespace FormButton

enum MessageIconTypeTag : std::int32_t {
    IconNone = 0,
    IconFailure = 2,
    IconWarning = 3, // also for errors
    IconInformation = 4,
    IconQuestion = 5,
    IconOtherUser = 8,
};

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
