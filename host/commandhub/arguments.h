#pragma once
// The named values that go with a command, in the order in which they were put.
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

class CArguments {
public:
    CArguments() = default;
    // "a=b&c=d", each part URL-encoded; empty pairs are skipped.
    explicit CArguments(const Util::TString& text);

    // A value that is put again keeps its position.
    void PutString(const Util::TString& name, const Util::TString& value);
    void PutInt(const Util::TString& name, std::int32_t value);
    void PutBool(const Util::TString& name, bool value);
    void PutDate(const Util::TString& name, DateType32 value);

    // These return whether the argument is present; if it is not, `out` is unchanged.
    bool GetString(const Util::TString& name, Util::TString* out) const;
    bool GetInt(const Util::TString& name, std::int32_t* out) const;
    bool GetBool(const Util::TString& name, bool* out) const;
    bool GetDate(const Util::TString& name, DateType32* out) const;
    Util::TString GetString(const Util::TString& name) const;                              // "" when absent
    bool GetArgument(std::int32_t index, Util::TString* name, Util::TString* value) const; // from 0

    std::int32_t GetCount() const { return static_cast<std::int32_t>(m_values.size()); }
    // Looks a name up ignoring case, because pages vary in how they write it.
    std::string FindAnyCase(const char* name) const;
    std::string ToText() const; // the format that the constructor parses

    bool operator==(const CArguments&) const = default;

private:
    const std::string* Find(std::string_view name) const;

    std::vector<std::pair<std::string, std::string>> m_values;
};

#pragma GCC visibility pop
