#pragma once
// Marks stored paychecks for the cloud, a batch at a time. A company preference holds the record number at which the
// next batch continues; it is stored together with the marks or not at all.
#include "host/corekit/status.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/query.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

// Selects the paychecks that are neither void nor marked, by the day on which they were created.
struct PaycheckSearch {
    DateType32 firstDay;
    DateType32 lastDay;
    DQE::SortDirection order = DQE::Ascending; // of the record numbers
    std::uint32_t after = 0;                   // continues behind this record; 0 starts at the beginning

    Util::Status Find(std::vector<std::uint32_t>& paychecks, std::int32_t limit) const;
    std::optional<std::int32_t> Count() const; // no value if the query fails
};

class PaycheckBatch {
public:
    // `threshold` limits all paychecks that the next upload takes, including those that were marked earlier.
    explicit PaycheckBatch(std::int32_t threshold);

    std::int32_t Room() const { return m_total < m_threshold ? m_threshold - m_total : 0; }

    // Marks `paychecks`, which `search` has found, and searches on until the batch is full. The batch ends before a
    // paycheck that is locked or gets no ID. `store` saves the record number of the last paycheck that was processed,
    // if there is one. Returns false if a query or a write failed; nothing has changed then.
    bool Mark(PaycheckSearch search, std::vector<std::uint32_t> paychecks,
              const std::function<bool(std::uint32_t last)>& store, const std::function<void()>& afterEach = {});

    std::int32_t Marked() const { return m_marked; }
    std::int32_t Failed() const { return m_failed; }
    std::int32_t Total() const { return m_total; } // that the next upload takes

private:
    bool MarkPaycheck(std::uint32_t record); // returns false if the paycheck must be tried again later

    std::int32_t m_threshold;
    std::int32_t m_total;
    std::int32_t m_marked = 0;
    std::int32_t m_failed = 0;
};
