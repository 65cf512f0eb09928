#include "host/ledgerentries/ratehistory.h"

#include "host/hostbase/storeddate.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"

#include <algorithm>

namespace {
struct HistoryRecord {
    std::int32_t kind = 0;
    std::int32_t item = 0;
    std::vector<EffectiveRate> rates;
};

const RecordTable<HistoryRecord>& Table() {
    static const RecordTable<HistoryRecord> table(
        "rate_history",
        {
            FieldOf("kind", &HistoryRecord::kind),
            FieldOf("item", &HistoryRecord::item),
            ListFieldOf("rates", &HistoryRecord::rates,
                        {
                            FieldOf("rate", &EffectiveRate::rate),
                            FieldOf("start", &EffectiveRate::start),
                        }),
        },
        {"kind, item"});
    return table;
}
[[maybe_unused]] const bool known = (Table(), true);

std::uint32_t Find(std::int32_t kind, std::int32_t item) {
    if (!CompanyFile::Active()) return 0;
    Statement find("SELECT rec FROM rate_history WHERE kind = ? AND item = ?");
    return find.Bind(1, kind).Bind(2, item).Step() ? static_cast<std::uint32_t>(find.Int(0)) : 0;
}

// Returns the entry after the one in force on that date.
template <class Entries>
auto After(Entries& entries, DateType32 date) {
    return std::ranges::upper_bound(entries, date, {}, &EffectiveRate::start);
}
} // namespace

bool RateHistory::ItemHasRateHistoryData(std::int32_t record) const try {
    HistoryRecord stored;
    const std::uint32_t at = Find(m_kind, record);
    return at && Table().Load(at, stored) && !stored.rates.empty();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}

bool RateHistory::ReadFromDisk(std::int32_t record) try {
    HistoryRecord stored;
    const std::uint32_t at = Find(m_kind, record);
    if (!at || !Table().Load(at, stored)) return false;
    m_entries = std::move(stored.rates);
    return true;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}

bool RateHistory::WriteToDisk(std::int32_t record) const try {
    const HistoryRecord now{m_kind, record, m_entries};
    const std::uint32_t at = Find(m_kind, record);
    if (!at) return Table().Insert(now) != 0;
    HistoryRecord before;
    return Table().Load(at, before) && Table().Update(at, before, now);
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return false;
}

void RateHistory::Set(DateType32 start, BalType rate) {
    Remove(start);
    m_entries.insert(After(m_entries, start), {rate, start});
}

void RateHistory::Remove(DateType32 start) {
    std::erase_if(m_entries, [&](const EffectiveRate& entry) { return entry.start == start; });
}

BalType RateHistory::GetRate(DateType32 date) const {
    const auto next = After(m_entries, date);
    return next == m_entries.begin() ? blankRate : std::prev(next)->rate;
}

void RateHistory::GetCurrentRate(BalType& rate, DateType32& start) const {
    const auto next = After(m_entries, GetSystemDate());
    const EffectiveRate current = next == m_entries.begin() ? EffectiveRate{blankRate, {}} : *std::prev(next);
    rate = current.rate;
    start = current.start;
}

std::int32_t RateHistory::GetNextRate(BalType& rate, DateType32& start) const {
    const auto next = After(m_entries, GetSystemDate());
    const bool found = next != m_entries.end();
    rate = found ? next->rate : blankRate;
    start = found ? next->start : DateType32();
    return found ? 0 : -1;
}

std::int16_t RateHistory::GetRateHistory(DateType32*& starts, DateType32*& ends, BalType*& rates) const {
    const std::size_t count = m_entries.size();
    starts = new DateType32[count];
    ends = new DateType32[count];
    rates = new BalType[count];
    for (std::size_t i = 0; i < count; ++i) {
        starts[i] = m_entries[i].start;
        rates[i] = m_entries[i].rate;
        if (i > 0) ends[i - 1] = DateSub(starts[i], 1);
    }
    return static_cast<std::int16_t>(count);
}

std::int16_t RateHistory::DupRateHistory(EffectiveRate*& entries) const {
    entries = new EffectiveRate[m_entries.size()];
    std::ranges::copy(m_entries, entries);
    return static_cast<std::int16_t>(m_entries.size());
}

void RateHistory::CopyRateHistory(std::int16_t count, const EffectiveRate* entries) {
    m_entries.clear();
    for (std::int16_t i = 0; entries && i < count; ++i) Set(entries[i].start, entries[i].rate);
}
