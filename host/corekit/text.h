#pragma once
// Comparing, searching and encoding texts.
#include "host/corekit/tstring.h"
#include "host/windows/results.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

#pragma GCC visibility push(default)

namespace Util {

enum CaseSensitivity : std::int32_t { CaseExact = 0, CaseIgnored = 1 };

// Below 0, 0, above 0; a strict order.
std::int32_t CompareStrings(TextView a, TextView b, std::int32_t mode = CaseExact);
// The position of the first occurrence from `start` on, or -1.
std::int64_t FindString(TextView text, TextView part, std::int64_t start = 0, std::int32_t mode = CaseExact);

// A field that its text fills has no terminator.
template <std::size_t Size>
TextView FieldText(const char (&field)[Size]) {
    return std::string_view(field, strnlen(field, Size));
}

void TrimLeft(char* text); // in place
void TrimRight(char* text);

// Letters, digits and "-_.~" stay, all else becomes %XX. Rules 1 leave "+" too, rules 2 encode it.
TString EncodeURIComponent(TextView text, std::int32_t rules);
TString XMLEncode(TextView text); // for elements and quoted attributes
TString XMLDecode(TextView text); // the five named and the numeric entities; anything else stays

TString Guid(); // a fresh one: 36 characters, lower case, no braces

BSTR AllocBSTRFromString(TextView text); // freed with SysFreeString
char* AllocStringFromBSTR(BSTR wide);    // freed by the memory manager

} // namespace Util

void StringConvertCRAndLFToSpaces(Util::TString& text); // each becomes a blank

#pragma GCC visibility pop
