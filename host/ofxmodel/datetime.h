#pragma once
// An OFX date and time: a local time and the time zone that is sent with it. It may be empty.
#include "host/ofxmodel/string.h"

#include <cstdint>
#include <optional>
#include <string_view>

#pragma GCC visibility push(default)

class OEDateTimeBase {
public:
    void Set(std::int64_t secondsSince1970);                               // UTC
    void SetDate(std::int32_t year, std::int32_t month, std::int32_t day); // at midnight; empty when no such day
    // Keeps the local time, so GetTimeT changes.
    void SetTimeZone(const char* name, std::int32_t hours, std::int32_t minutes);
    void SetEmpty() { *this = OEDateTimeBase(); }

    bool IsEmpty() const { return m_empty; }
    std::int32_t GetFullYear() const;
    std::int32_t GetMonth() const;
    std::int32_t GetDay() const;
    std::int32_t GetHour() const;
    std::int32_t GetMinute() const;
    std::int32_t GetSecond() const;
    std::int64_t GetTimeT() const; // UTC seconds since 1970; 0 when empty

    friend bool operator==(const OEDateTimeBase&, const OEDateTimeBase&) = default;

    OEString GetText() const; // "20240131000000[0:PST]", the no-value marker when empty
    static std::optional<OEDateTimeBase> Read(std::string_view text); // "" and the marker read as empty

private:
    std::int64_t m_clock = 0;  // local time, in seconds since 1970
    std::int32_t m_offset = 0; // minutes ahead of UTC
    OEString m_zone;
    bool m_empty = true;
};

class OEPayrollDateTime : public OEDateTimeBase {
public:
    OEPayrollDateTime() = default;
    explicit OEPayrollDateTime(const OEDateTimeBase& other) : OEDateTimeBase(other) {}
};

class OEDateTime : public OEDateTimeBase {
public:
    OEDateTime() = default;
    explicit OEDateTime(const OEDateTimeBase& other) : OEDateTimeBase(other) {}
    void Invalidate() { SetEmpty(); }
    bool IsValid() const { return !IsEmpty(); }
};

#pragma GCC visibility pop
