#pragma once
// One named setting in the company file: yes or no, or a text. Only the value's text is stored, so a text of "TRUE" or
// "FALSE" is loaded as yes or no, and an empty one as no setting at all.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

enum CloudPreferenceType : std::int32_t {
    CloudPreferenceNone = 0,
    CloudPreferenceBoolean = 1,
    CloudPreferenceText = 2
};

class PAYROLL_API CloudPreference {
public:
    // Returns null if the setting is missing or cannot be read. The caller deletes the result.
    static CloudPreference* Load(Util::TString key);

    Util::TString GetKey() const { return m_key; }
    void SetKey(Util::TString key) { m_key = key; } // at most 28 characters
    CloudPreferenceType GetType() const { return m_type; }
    std::uint8_t GetBooleanValue() const { return m_boolean; }
    void SetBooleanValue(std::uint8_t value);
    Util::TString GetStringValue() const { return m_text; }
    void SetStringValue(Util::TString value);

    std::uint8_t Save(); // false without a valid key and a value, or if the write fails
    // Whether the value differs from the stored one. Yes or no differs only from its stored opposite.
    std::uint8_t IsDirty() const;

protected:
    void SetType(CloudPreferenceType type) { m_type = type; }
    std::uint8_t Validate() const;
    static Util::TString FetchData(Util::TString blobName); // "" if it is missing or cannot be read
    static Util::TString GetRecordKey(Util::TString key);

private:
    CloudPreferenceType m_type = CloudPreferenceNone;
    Util::TString m_key;
    Util::TString m_text;
    std::uint8_t m_boolean = 0;
};
