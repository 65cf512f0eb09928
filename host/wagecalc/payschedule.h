#pragma once
// A pay schedule: employees who are paid on the same days.
#include "host/hostbase/storeddate.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct PayScheduleRecord {
    std::string name;
    std::int16_t payPeriod = 0;   // periods a year
    DateType32 endDate;
    DateType32 payPeriodDate;
    bool inactive = false;

    static const RecordTable<PayScheduleRecord>& Table();
};

class CPaySchedule {
public:
    explicit CPaySchedule(std::int32_t record = 0);

    std::int32_t GetRecNum() const { return record_; }   // 0 = none
    const PayScheduleRecord& Get() const { return values_; }
    bool IsInactive() const { return values_.inactive; }

private:
    std::int32_t record_ = 0;
    PayScheduleRecord values_;
};

#pragma GCC visibility pop
