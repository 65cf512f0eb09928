#pragma once
// Texts of the resource lists, and patterns with numbered placeholders.
#include "host/corekit/tstring.h"
#include "host/desk/types.h"

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)

// An entry of a text list; a missing one is "".
Util::TString GetIndStringC(Module module, std::int32_t list, std::int32_t entry);
// Copies the entry into a buffer of `size` bytes.
void GetIndStringC(Module module, std::int32_t list, std::int32_t entry, char* out, std::uint32_t size = 256);
Util::TString GetRFmtStr(std::int32_t list, std::int32_t entry); // of the payroll resources

// A value for a pattern: a text or a whole number.
struct ParamValue {
    ParamValue(Util::TextView text) : text(text) {}
    ParamValue(std::integral auto number) : text(std::to_string(number)) {}
    std::string text;
};
std::string FillPattern(std::string_view pattern, std::initializer_list<ParamValue> values);

// "%1" to "%9" become the values, which are never read as patterns themselves; "%%" is "%".
template <class... Values>
Util::TString ParamString(Util::TextView pattern, const Values&... values) {
    return FillPattern(pattern, {ParamValue(values)...});
}
// The buffer versions truncate the text to the buffer size.
void CopyText(char* out, std::uint32_t size, std::string_view text);
template <std::integral Size, std::convertible_to<Util::TextView> Pattern, class... Values>
void ParamString(char* out, Size size, const Pattern& pattern, const Values&... values) {
    CopyText(out, static_cast<std::uint32_t>(size), FillPattern(Util::TextView(pattern), {ParamValue(values)...}));
}

#pragma GCC visibility pop
