/*
 * Maps the fields of a pay schedule to their stored names and loads a schedule by record number.
 */
#include "host/wagecalc/payschedule.h"

const RecordTable<PayScheduleRecord>& PayScheduleRecord::Table() {
    using T = PayScheduleRecord;
    static const RecordTable<T> table(
        "pay_schedule",
        {FieldOf("name", &T::name), FieldOf("payPeriod", &T::payPeriod), FieldOf("endDate", &T::endDate),
         FieldOf("payPeriodDate", &T::payPeriodDate), FieldOf("inactive", &T::inactive)});
    return table;
}

namespace {
// Builds the table during static initialization instead of at the first load.
const bool known = (PayScheduleRecord::Table(), true);
}

CPaySchedule::CPaySchedule(std::int32_t record) {
    const auto number = static_cast<std::uint32_t>(record);
    // m_record is set after a successful load only.
    if (record > 0 && PayScheduleRecord::Table().Load(number, m_values)) m_record = record;
}
