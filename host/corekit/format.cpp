#include "host/corekit/format.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace Util {

namespace {

constexpr std::int32_t maxWidth = 65535; // a larger field width is a mistake in the format

// One "%..." of a format.
struct Specifier {
    std::string_view text; // as written in the format
    std::string flags;
    std::int32_t width = -1;
    std::int32_t precision = -1;
    bool widthIsArgument = false;
    bool precisionIsArgument = false;
    std::int32_t bits = 32;
    char conversion = 0; // 0 = the format ended before it
};

std::int32_t ReadNumber(const char*& at) {
    std::int32_t number = 0;
    for (; *at >= '0' && *at <= '9'; ++at) number = std::min(number * 10 + (*at - '0'), maxWidth);
    return number;
}

std::int32_t ReadBits(const char*& at) {
    static constexpr struct {
        const char* mark;
        std::int32_t bits;
    } sizes[] = {
        {"I64", 64}, {"I32", 32}, {"ll", 64}, {"hh", 8}, {"I", 64}, {"j", 64},
        {"z", 64},   {"t", 64},   {"L", 64},  {"h", 16}, {"l", 32}, {"w", 32},
    };
    for (const auto& size : sizes) {
        if (std::strncmp(at, size.mark, std::strlen(size.mark)) != 0) continue;
        at += std::strlen(size.mark);
        return size.bits;
    }
    return 32;
}

Specifier Read(const char*& at) {
    Specifier found;
    const char* start = at++;
    for (; *at && std::strchr("-+ #0", *at); ++at) found.flags += *at;
    if (*at == '*') {
        found.widthIsArgument = true;
        ++at;
    } else if (*at >= '0' && *at <= '9') {
        found.width = ReadNumber(at);
    }
    if (*at == '.') {
        ++at;
        found.precisionIsArgument = *at == '*';
        if (found.precisionIsArgument) ++at;
        else found.precision = ReadNumber(at);
    }
    found.bits = ReadBits(at);
    if (*at) found.conversion = *at++;
    found.text = {start, static_cast<std::size_t>(at - start)};
    return found;
}

bool IsInteger(char conversion) { return conversion && std::strchr("diuxXoc", conversion); }
bool IsReal(char conversion) { return conversion && std::strchr("eEfFgGaA", conversion); }

template <class Value>
void Print(std::string& out, const Specifier& specifier, const char* kind, Value value) {
    char format[32];
    std::snprintf(format, sizeof format, "%%%.8s*.*%s", specifier.flags.c_str(), kind);
    char buffer[128];
    const int width = std::max(specifier.width, 0);
    const int length = std::snprintf(buffer, sizeof buffer, format, width, specifier.precision, value);
    if (length < 0) return;
    if (static_cast<std::size_t>(length) < sizeof buffer) {
        out.append(buffer, static_cast<std::size_t>(length));
        return;
    }
    std::string longer(static_cast<std::size_t>(length) + 1, '\0');
    std::snprintf(longer.data(), longer.size(), format, width, specifier.precision, value);
    out.append(longer, 0, static_cast<std::size_t>(length));
}

void PrintText(std::string& out, const Specifier& specifier, std::string_view text) {
    const std::size_t gap = specifier.width > 0 && static_cast<std::size_t>(specifier.width) > text.size()
                                ? static_cast<std::size_t>(specifier.width) - text.size()
                                : 0;
    const bool left = specifier.flags.find('-') != std::string::npos;
    if (!left) out.append(gap, ' ');
    out += text;
    if (left) out.append(gap, ' ');
}

std::string_view TextOf(const FormatArgument& argument, std::int32_t precision) {
    if (!argument.text) return "(null)";
    const std::size_t maxLength = precision < 0 ? std::string_view::npos : static_cast<std::size_t>(precision);
    if (argument.length >= 0) return {argument.text, std::min(static_cast<std::size_t>(argument.length), maxLength)};
    return {argument.text, precision < 0 ? std::strlen(argument.text) : strnlen(argument.text, maxLength)};
}

std::int64_t IntegerOf(const FormatArgument& argument) {
    if (argument.kind != FormatArgument::Kind::Real) return static_cast<std::int64_t>(argument.number);
    return std::fabs(argument.real) < 9.2e18 ? static_cast<std::int64_t>(argument.real) : 0;
}

double RealOf(const FormatArgument& argument) {
    using Kind = FormatArgument::Kind;
    if (argument.kind == Kind::Real) return argument.real;
    return argument.kind == Kind::Signed ? static_cast<double>(static_cast<std::int64_t>(argument.number))
                                         : static_cast<double>(argument.number);
}

void PrintInteger(std::string& out, const Specifier& specifier, std::int64_t value) {
    if (specifier.conversion == 'c') {
        const char character = static_cast<char>(value);
        PrintText(out, specifier, {&character, character ? 1u : 0u});
        return;
    }
    const std::int32_t unused = 64 - specifier.bits;
    const std::string kind = std::string("ll") + specifier.conversion;
    const auto raised = static_cast<std::uint64_t>(value) << unused;
    if (specifier.conversion == 'd' || specifier.conversion == 'i')
        Print(out, specifier, kind.c_str(), static_cast<long long>(static_cast<std::int64_t>(raised) >> unused));
    else Print(out, specifier, kind.c_str(), static_cast<unsigned long long>(raised >> unused));
}

// An argument that does not match its specifier is formatted by its own type.
void Print(std::string& out, const Specifier& specifier, const FormatArgument& argument) {
    using Kind = FormatArgument::Kind;
    const char conversion = specifier.conversion;
    if (conversion == 'p') {
        const void* place =
            argument.kind == Kind::Text ? argument.text : reinterpret_cast<const void*>(argument.number);
        char buffer[32];
        std::snprintf(buffer, sizeof buffer, "%p", place);
        PrintText(out, specifier, buffer);
    } else if (argument.kind == Kind::Text) {
        PrintText(out, specifier, TextOf(argument, specifier.precision));
    } else if (IsReal(conversion)) {
        const char kind[] = {conversion, 0};
        Print(out, specifier, kind, RealOf(argument));
    } else if (IsInteger(conversion)) {
        PrintInteger(out, specifier, IntegerOf(argument));
    } else if (argument.kind == Kind::Real) {
        PrintText(out, specifier, FormatText("%g", argument.real));
    } else {
        PrintText(out, specifier, FormatText(argument.kind == Kind::Signed ? "%I64d" : "%I64u", argument.number));
    }
}

// `next(specifier)` returns the next argument, or one of kind None when there are no more.
template <class Next>
std::string Build(const char* format, Next next) {
    std::string out;
    if (!format) return out;
    Specifier number;
    number.conversion = 'd';
    for (const char* at = format; *at;) {
        const std::size_t plain = std::strcspn(at, "%");
        out.append(at, plain);
        at += plain;
        if (!*at) break;
        Specifier specifier = Read(at);
        if (specifier.conversion == '%') {
            out += '%';
            continue;
        }
        const bool known = IsInteger(specifier.conversion) || IsReal(specifier.conversion) ||
                           (specifier.conversion && std::strchr("sp", specifier.conversion));
        if (!known) { // includes "%n": nothing is ever written through an argument
            out += specifier.text;
            continue;
        }
        if (specifier.widthIsArgument) {
            const auto width = static_cast<std::int32_t>(IntegerOf(next(number)));
            specifier.width = std::min(width < 0 ? -std::max(width, -maxWidth) : width, maxWidth);
            if (width < 0) specifier.flags += '-';
        }
        if (specifier.precisionIsArgument)
            specifier.precision = std::clamp(static_cast<std::int32_t>(IntegerOf(next(number))), -1, maxWidth);
        const FormatArgument argument = next(specifier);
        if (argument.kind == FormatArgument::Kind::None) out += specifier.text;
        else Print(out, specifier, argument);
    }
    return out;
}

} // namespace

std::string FormatList(const char* format, const FormatArgument* arguments, std::uint64_t count) {
    return Build(format, [&](const Specifier&) {
        if (count == 0) return FormatArgument();
        --count;
        return *arguments++;
    });
}

char* FormatStringV(const char* format, std::va_list arguments) {
    if (!format) return nullptr;
    struct List {
        std::va_list each;
    } list;
    va_copy(list.each, arguments);
    const std::string text = Build(format, [&list](const Specifier& specifier) -> FormatArgument {
        if (specifier.conversion == 's') return va_arg(list.each, const char*);
        if (specifier.conversion == 'p') return static_cast<const void*>(va_arg(list.each, void*));
        if (IsReal(specifier.conversion)) return va_arg(list.each, double);
        if (specifier.bits == 64) return static_cast<std::int64_t>(va_arg(list.each, long long));
        return static_cast<std::int32_t>(va_arg(list.each, int));
    });
    va_end(list.each);
    return AllocateText(text);
}

} // namespace Util
