#pragma once
// The calendar date of company data. A date is one 32-bit number, year * 65536 + month * 256 + day, so that raw values
// compare like the calendar. The number 0 is "no date"; it sorts before every real date.
#include "host/corekit/tstring.h"

#include <compare>
#include <cstdint>

#pragma GCC visibility push(default)

enum DateZone : std::int32_t { UtcZone = 0, LocalZone = 1 };
enum PeriodDay : std::int32_t { FirstDayOfPeriod = 0, LastDayOfPeriod = 1 };

class DateType32 {
public:
    constexpr DateType32() = default;
    constexpr DateType32(std::int32_t month, std::int32_t day, std::int32_t year) { Set(month, day, year); }
    static constexpr DateType32 FromRaw(std::uint32_t raw) {
        DateType32 date;
        date.m_raw = raw;
        return date;
    }
    static const DateType32 TheNullDate;

    // Year 0 is allowed and sorts before every real date.
    constexpr void Set(std::int32_t month, std::int32_t day, std::int32_t year) {
        m_raw = (static_cast<std::uint32_t>(year) & 0xFFFF) << 16 | (static_cast<std::uint32_t>(month) & 0xFF) << 8 |
                (static_cast<std::uint32_t>(day) & 0xFF);
    }
    // Sets the day of a timestamp in the given DateZone.
    void Set(std::uint32_t seconds, std::int32_t zone);
    constexpr void SetDay(std::int32_t day) { Set(GetMonth(), day, GetYear()); }
    constexpr void SetZero() { m_raw = 0; }
    constexpr void SetHigh() { Set(12, 31, 9999); }

    constexpr std::int32_t GetYear() const { return static_cast<std::int32_t>(m_raw >> 16); }
    constexpr std::int32_t GetFullYear() const { return GetYear(); }
    constexpr std::int32_t GetMonth() const { return static_cast<std::int32_t>(m_raw >> 8 & 0xFF); }
    constexpr std::int32_t GetDay() const { return static_cast<std::int32_t>(m_raw & 0xFF); }
    constexpr bool IsZero() const { return m_raw == 0; }
    // Whether this is a real calendar date; the zero date is not.
    bool IsValid() const;
    std::uint8_t ValidDate() const { return IsValid(); }

    constexpr std::uint32_t Raw() const { return m_raw; }
    constexpr std::uint32_t AsTaxDate() const { return m_raw; } // tax calculations use the same encoding

    constexpr std::int32_t Compare(const DateType32& other) const {
        return m_raw < other.m_raw ? -1 : m_raw > other.m_raw ? 1 : 0;
    }
    constexpr auto operator<=>(const DateType32&) const = default;

private:
    std::uint32_t m_raw = 0;
};
static_assert(sizeof(DateType32) == 4);

inline constexpr DateType32 DateType32::TheNullDate{};
inline constexpr DateType32 NullDate{};
inline constexpr DateType32 LowDate{1, 1, 1900};

DateType32 CreateDate(std::int32_t month, std::int32_t day, std::int32_t year);
bool LegalDate(DateType32 date, std::int32_t = 0, std::int32_t = 0);
DateType32 GetSystemDate(); // today, local

// These return an invalid date unchanged.
DateType32 DateAdd(DateType32 date, std::int32_t days);
DateType32 DateSub(DateType32 date, std::int32_t days);
DateType32 IncDate(DateType32 date);
std::int32_t DateMinusDate(DateType32 end, DateType32 begin);      // in days
bool DateInRange(DateType32 date, DateType32 from, DateType32 to); // both ends included
DateType32 SameDayLastYear(DateType32 date);                       // 29 February gives the 28th

// Quarters and months are numbered consecutively across years (year * 4 + 0 to 3, year * 12 + 0 to 11), so that they
// can be added and subtracted; the zero date gives 0. `last` is a PeriodDay.
std::int32_t DateToQuarter(DateType32 date);
DateType32 QuarterToDate(std::int32_t quarter, std::int32_t last);
std::int32_t DateToMonth(DateType32 date);
DateType32 MonthToDate(std::int32_t month, std::int32_t last);
DateType32 BeginningOfYear(DateType32 date, std::int32_t kind = 0); // kind 0 = calendar year
DateType32 EndOfYear(DateType32 date, std::int32_t kind = 0);
DateType32 FirstDateOfCalYear(DateType32 date);

// Monday to Friday without the federal holidays; a holiday on a Sunday is observed on Monday, one on a Saturday is not
// moved.
bool DateIsBusinessDay(DateType32 date);

enum YearFormat : std::int32_t { FourDigitYear = 2 };
// "MM/DD/YYYY", "" for the zero date. Every year format has four digits: stored texts must read back.
Util::TString DateToString(DateType32 date, std::int32_t yearFormat);
void FormatDate(char* out, DateType32 date, std::int32_t format); // the same text; `out` needs 11 bytes
// Reads "MM/DD/YYYY", also with single digits, and "YYYY-MM-DD". On failure the first overload leaves `out` unchanged
// and the second returns the zero date.
bool StringToDate(Util::TextView text, DateType32& out);
DateType32 StringToDate(Util::TextView text);

// The date as canned queries take it: "YYYY-MM-DD".
class DMDateType {
public:
    explicit DMDateType(DateType32 date) : m_date(date) {}
    Util::TString GetString() const;

private:
    DateType32 m_date;
};

#pragma GCC visibility pop
