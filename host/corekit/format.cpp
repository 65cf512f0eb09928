#include "host/corekit/format.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace Util {

namespace {

constexpr std::int32_t widest = 65535; // of a field; more is a slip in the format

// One "%..." of a format.
struct Specifier {
    std::string_view text; // as it stands there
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
    for (; *at >= '0' && *at <= '9'; ++at) number = std::min(number * 10 + (*at - '0'), widest);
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

bool IsWhole(char conversion) { return conversion && std::strchr("diuxXoc", conversion); }
bool IsReal(char conversion) { return conversion && std::strchr("eEfFgGaA", conversion); }

template <class Value>
void Print(std::string& out, const Specifier& how, const char* kind, Value value) {
    char format[32];
    std::snprintf(format, sizeof format, "%%%.8s*.*%s", how.flags.c_str(), kind);
    char room[128];
    const int width = std::max(how.width, 0);
    const int length = std::snprintf(room, sizeof room, format, width, how.precision, value);
    if (length < 0) return;
    if (static_cast<std::size_t>(length) < sizeof room) {
        out.append(room, static_cast<std::size_t>(length));
        return;
    }
    std::string longer(static_cast<std::size_t>(length) + 1, '\0');
    std::snprintf(longer.data(), longer.size(), format, width, how.precision, value);
    out.append(longer, 0, static_cast<std::size_t>(length));
}

void PrintText(std::string& out, const Specifier& how, std::string_view text) {
    const std::size_t gap = how.width > 0 && static_cast<std::size_t>(how.width) > text.size()
                                ? static_cast<std::size_t>(how.width) - text.size()
                                : 0;
    const bool left = how.flags.find('-') != std::string::npos;
    if (!left) out.append(gap, ' ');
    out += text;
    if (left) out.append(gap, ' ');
}

std::string_view TextOf(const FormatArgument& argument, std::int32_t precision) {
    if (!argument.text) return "(null)";
    const std::size_t most = precision < 0 ? std::string_view::npos : static_cast<std::size_t>(precision);
    if (argument.length >= 0) return {argument.text, std::min(static_cast<std::size_t>(argument.length), most)};
    return {argument.text, precision < 0 ? std::strlen(argument.text) : strnlen(argument.text, most)};
}

std::int64_t WholeOf(const FormatArgument& argument) {
    if (argument.kind != FormatArgument::Kind::Real) return static_cast<std::int64_t>(argument.number);
    return std::fabs(argument.real) < 9.2e18 ? static_cast<std::int64_t>(argument.real) : 0;
}

double RealOf(const FormatArgument& argument) {
    using Kind = FormatArgument::Kind;
    if (argument.kind == Kind::Real) return argument.real;
    return argument.kind == Kind::Signed ? static_cast<double>(static_cast<std::int64_t>(argument.number))
                                         : static_cast<double>(argument.number);
}

void PrintWhole(std::string& out, const Specifier& how, std::int64_t value) {
    if (how.conversion == 'c') {
        const char letter = static_cast<char>(value);
        PrintText(out, how, {&letter, letter ? 1u : 0u});
        return;
    }
    const std::int32_t unused = 64 - how.bits;
    const std::string kind = std::string("ll") + how.conversion;
    const auto raised = static_cast<std::uint64_t>(value) << unused;
    if (how.conversion == 'd' || how.conversion == 'i')
        Print(out, how, kind.c_str(), static_cast<long long>(static_cast<std::int64_t>(raised) >> unused));
    else Print(out, how, kind.c_str(), static_cast<unsigned long long>(raised >> unused));
}

// An argument of another kind than its specifier asks for is written as what it is.
void Print(std::string& out, const Specifier& how, const FormatArgument& argument) {
    using Kind = FormatArgument::Kind;
    const char conversion = how.conversion;
    if (conversion == 'p') {
        const void* place =
            argument.kind == Kind::Text ? argument.text : reinterpret_cast<const void*>(argument.number);
        char room[32];
        std::snprintf(room, sizeof room, "%p", place);
        PrintText(out, how, room);
    } else if (argument.kind == Kind::Text) {
        PrintText(out, how, TextOf(argument, how.precision));
    } else if (IsReal(conversion)) {
        const char kind[] = {conversion, 0};
        Print(out, how, kind, RealOf(argument));
    } else if (IsWhole(conversion)) {
        PrintWhole(out, how, WholeOf(argument));
    } else if (argument.kind == Kind::Real) {
        PrintText(out, how, FormatText("%g", argument.real));
    } else {
        PrintText(out, how, FormatText(argument.kind == Kind::Signed ? "%I64d" : "%I64u", argument.number));
    }
}

// `next(kind of specifier)` answers the next argument; one of kind None when there is none left.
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
        Specifier how = Read(at);
        if (how.conversion == '%') {
            out += '%';
            continue;
        }
        const bool known =
            IsWhole(how.conversion) || IsReal(how.conversion) || (how.conversion && std::strchr("sp", how.conversion));
        if (!known) { // "%n" among them: nothing is ever written through an argument
            out += how.text;
            continue;
        }
        if (how.widthIsArgument) {
            const auto width = static_cast<std::int32_t>(WholeOf(next(number)));
            how.width = std::min(width < 0 ? -std::max(width, -widest) : width, widest);
            if (width < 0) how.flags += '-';
        }
        if (how.precisionIsArgument)
            how.precision = std::clamp(static_cast<std::int32_t>(WholeOf(next(number))), -1, widest);
        const FormatArgument argument = next(how);
        if (argument.kind == FormatArgument::Kind::None) out += how.text;
        else Print(out, how, argument);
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
    const std::string text = Build(format, [&list](const Specifier& how) -> FormatArgument {
        if (how.conversion == 's') return va_arg(list.each, const char*);
        if (how.conversion == 'p') return static_cast<const void*>(va_arg(list.each, void*));
        if (IsReal(how.conversion)) return va_arg(list.each, double);
        if (how.bits == 64) return static_cast<std::int64_t>(va_arg(list.each, long long));
        return static_cast<std::int32_t>(va_arg(list.each, int));
    });
    va_end(list.each);
    return GiveText(text);
}

} // namespace Util
