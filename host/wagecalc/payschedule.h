/*
 * Separates the stored fields of a schedule from the object that loads them by record number.
 * Check GetRecNum before relying on the values.
 */
#pragma once
// A pay schedule: employees who are paid on the same days.
#include "host/hostbase/storeddate.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct PayScheduleRecord {
    std::string name;
    std::int16_t payPeriod = 0; // a PayFrequency
    DateType32 endDate;
    DateType32 payPeriodDate;
    bool inactive = false;

    static const RecordTable<PayScheduleRecord>& Table();
};

class CPaySchedule {
public:
    // Zero, a negative number or a failed load leaves GetRecNum at 0.
    explicit CPaySchedule(std::int32_t record = 0);

    std::int32_t GetRecNum() const { return m_record; } // 0 = none
    const PayScheduleRecord& Get() const { return m_values; }
    bool IsInactive() const { return m_values.inactive; }

private:
    std::int32_t m_record = 0;
    PayScheduleRecord m_values;
};

#pragma GCC visibility pop
