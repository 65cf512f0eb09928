#pragma once
// Dated rates: the company's workers-compensation factor and the rates of its codes. Each rate is in force from its
// date until the next one starts.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

inline constexpr BalType blankRate{BalType::Quantity | BalType::Percentage | BalType::NoValue | BalType::NotEntered, 0};

struct EffectiveRate {
    BalType rate;
    DateType32 start;
};

class RateHistory {
public:
    static constexpr std::int32_t companyFactor = 56;
    static constexpr std::int32_t codeRates = 57;

    explicit RateHistory(std::int32_t kind, bool = false, std::int32_t = 0) : m_kind(kind) {}

    // Record 0 is the company itself. A ReadWatch tells a failed read from a missing history.
    bool ItemHasRateHistoryData(std::int32_t record) const;
    bool ReadFromDisk(std::int32_t record);
    bool WriteToDisk(std::int32_t record) const;

    void Set(DateType32 start, BalType rate); // adds the entry of that date or replaces it
    void Remove(DateType32 start);

    BalType GetRate(DateType32 date) const; // the rate in force on that date; blank before the first entry
    void GetCurrentRate(BalType& rate, DateType32& start) const;
    // Returns 0 if there is an entry after the one in force today. Otherwise it returns -1, a blank rate and the zero
    // date.
    std::int32_t GetNextRate(BalType& rate, DateType32& start) const;
    // Returns the count, and three arrays that the caller frees with delete[]. The last end is the zero date.
    std::int16_t GetRateHistory(DateType32*& starts, DateType32*& ends, BalType*& rates) const;
    std::int16_t DupRateHistory(EffectiveRate*& entries) const; // the caller frees the copy with delete[]
    void CopyRateHistory(std::int16_t count, const EffectiveRate* entries);

private:
    std::int32_t m_kind;
    std::vector<EffectiveRate> m_entries; // sorted by date
};

#pragma GCC visibility pop
