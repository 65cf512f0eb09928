#pragma once
// Numbers that people type in: ZIP codes, phone numbers, bank routing numbers, tax IDs, and decimal numbers.
#include "host/corekit/tstring.h"

#include <cstdint>

#pragma GCC visibility push(default)

bool IsValidZipUS(Util::TextView text);                   // 5 digits, or 5, "-" and 4
void FormatUSPhoneNumber(char* text, std::uint32_t size); // 10 digits become "(ddd) ddd-dddd", others stay
bool ACHCheckDigitOK(Util::TextView text);                // a routing number: 9 digits, ending in a check digit

// Wraps the text of a tax ID; Normalize rewrites that text in the standard format.
class SSNType {
public:
    explicit SSNType(Util::TString& text) : m_text(text) {}
    bool IsValid(std::int32_t = 1) const;
    void Normalize(); // "ddd-dd-dddd"

private:
    Util::TString& m_text;
};

class FederalIDType {
public:
    explicit FederalIDType(Util::TString& text) : m_text(text) {}
    bool IsValid(std::int32_t = 1) const;
    void Normalize(); // "dd-ddddddd"

private:
    Util::TString& m_text;
};

struct StringToVXTypeConverter {
    // The whole text must be a decimal number that fits; otherwise `out` stays as it was.
    static bool StringToLong(Util::TextView text, std::int32_t& out);
    static bool StringToLong(Util::TextView text, std::uint32_t& out);
};

#pragma GCC visibility pop
