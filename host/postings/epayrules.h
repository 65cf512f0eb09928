#pragma once
// The rules for paying an agency electronically: a small list that the program fills.
#include "host/corekit/tstring.h"

#include <array>
#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

class EPayRules {
public:
    explicit EPayRules(std::uint32_t record = 0);

    // Adds a record. Code 0 is the rules' identifier ("GA-GAV-PAYMENT"); codes 1 and 2 are additional ones.
    static EPayRules Add(const std::string& name, const std::array<std::string, 3>& codes);

    bool IsValid() const { return m_record != 0; }
    std::uint32_t GetRecNum() const { return m_record; }
    Util::TString GetCode(std::int32_t index) const;
    Util::TString GetName() const;

private:
    std::uint32_t m_record = 0;
    std::string m_name;
    std::array<std::string, 3> m_codes;
};

#pragma GCC visibility pop
