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

    // Record 0 is the company itself.
    bool ItemHasRateHistoryData(std::int32_t record) const;
    bool ReadFromDisk(std::int32_t record);
    bool WriteToDisk(std::int32_t record) const;

    void Set(DateType32 start, BalType rate); // adds the entry of that date or replaces it
    void Remove(DateType32 start);

    BalType GetRate(DateType32 date) const; // in force then; blank before the first entry
    void GetCurrentRate(BalType& rate, DateType32& start) const;
    // 0 when there IS a later entry than the one in force today; otherwise a blank rate and the zero date.
    std::int32_t GetNextRate(BalType& rate, DateType32& start) const;
    // The count, and three arrays that the caller frees with delete[]. The last end is the zero date.
    std::int16_t GetRateHistory(DateType32*& starts, DateType32*& ends, BalType*& rates) const;
    std::int16_t DupRateHistory(EffectiveRate*& entries) const; // a copy, freed likewise
    void CopyRateHistory(std::int16_t count, const EffectiveRate* entries);

private:
    std::int32_t m_kind;
    std::vector<EffectiveRate> m_entries; // by date
};

#pragma GCC visibility pop
