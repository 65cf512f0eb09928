#pragma once
// printf-style formatting with the integer sizes that this system's formats assume: `l` is 32 bits, `ll` and `I64` are
// 64. The typed functions convert each number to the size of its specifier, accept any string type, and never read
// beyond the arguments passed.
#include "host/corekit/memory.h"

#include <cstdarg>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#pragma GCC visibility push(default)

namespace Util {

class FormatArgument {
public:
    enum class Kind : std::uint8_t { None, Signed, Unsigned, Real, Text, Pointer };

    FormatArgument() = default;
    template <class T>
    FormatArgument(const T& value) {
        using Plain = std::decay_t<T>;
        if constexpr (std::is_enum_v<Plain>) {
            *this = FormatArgument(static_cast<std::underlying_type_t<Plain>>(value));
        } else if constexpr (std::is_floating_point_v<Plain>) {
            kind = Kind::Real;
            real = static_cast<double>(value);
        } else if constexpr (std::is_integral_v<Plain>) {
            kind = std::is_signed_v<Plain> ? Kind::Signed : Kind::Unsigned;
            number = static_cast<std::uint64_t>(value);
        } else if constexpr (std::is_convertible_v<const T&, const char*>) {
            kind = Kind::Text;
            text = value; // null is written as "(null)"
        } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
            const std::string_view view = value;
            kind = Kind::Text;
            text = view.data() ? view.data() : "";
            length = static_cast<std::int64_t>(view.size());
        } else {
            static_assert(std::is_pointer_v<Plain>, "neither a number nor a text");
            kind = Kind::Pointer;
            number = reinterpret_cast<std::uintptr_t>(value);
        }
    }

    Kind kind = Kind::None;
    std::uint64_t number = 0;
    double real = 0;
    const char* text = nullptr;
    std::int64_t length = -1; // -1 = up to the terminator
};

std::string FormatList(const char* format, const FormatArgument* arguments, std::uint64_t count);

template <class... Arguments>
std::string FormatText(const char* format, const Arguments&... arguments) {
    const FormatArgument list[] = {FormatArgument(arguments)..., FormatArgument()};
    return FormatList(format, list, sizeof...(Arguments));
}

// Like FormatText, but the caller frees the result with the memory manager. Returns null for a null format.
template <class... Arguments>
char* FormatTyped(const char* format, const Arguments&... arguments) {
    return format ? AllocateText(FormatText(format, arguments...)) : nullptr;
}
char* FormatStringV(const char* format, std::va_list arguments);

} // namespace Util

#pragma GCC visibility pop
