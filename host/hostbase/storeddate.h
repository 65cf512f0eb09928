#pragma once
// Dates as fields of record tables: they are stored as their number. Include this where a field table has a date.
#include "host/hostbase/dates.h"
#include "host/storehost/recordtable.h"

template <>
struct StoredAs<DateType32> {
    static constexpr FieldKind kind = FieldKind::UInt32;
};
