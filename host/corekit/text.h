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

// Returns a negative number, 0 or a positive number, as strcmp does.
std::int32_t CompareStrings(TextView a, TextView b, std::int32_t mode = CaseExact);
// Returns the position of the first occurrence at or after `start`, or -1.
std::int64_t FindString(TextView text, TextView part, std::int64_t start = 0, std::int32_t mode = CaseExact);

// Reads a fixed-size field, which has no terminator when it is full.
template <std::size_t Size>
TextView FieldText(const char (&field)[Size]) {
    return std::string_view(field, strnlen(field, Size));
}

void TrimLeft(char* text); // in place
void TrimRight(char* text);

enum UriRules : std::int32_t { UriKeepPlus = 1, UriEncodePlus = 2 };

// Encodes everything but letters, digits and "-_.~" as %XX; `rules` decides about "+".
TString EncodeURIComponent(TextView text, std::int32_t rules);
TString XMLEncode(TextView text); // for elements and quoted attributes
TString XMLDecode(TextView text); // the five named and the numeric entities; other text is unchanged

TString Guid(); // a new GUID: 36 characters, lower case, no braces

BSTR AllocBSTRFromString(TextView text); // freed with SysFreeString
char* AllocStringFromBSTR(BSTR wide);    // freed by the memory manager

} // namespace Util

void StringConvertCRAndLFToSpaces(Util::TString& text); // each becomes a blank

#pragma GCC visibility pop
