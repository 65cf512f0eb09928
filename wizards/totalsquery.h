#pragma once
// The parts that the queries of the payroll totals have in common.
#include "host/hostbase/select.h"

#include <cstdint>
#include <initializer_list>

namespace totals {

inline DQEWrapper Select(std::initializer_list<std::int32_t> kinds, std::initializer_list<ColumnId> columns) {
    return DQE::Select(kinds, columns, true);
}

// Selects the employees' payroll item lines of paychecks and adjustments. Of a company-paid pair it takes the
// liability.
inline DQEWrapper SelectLiabilityLines(std::initializer_list<ColumnId> columns) {
    DQEWrapper query = Select({RowKind::AdjustmentLines, RowKind::PaycheckLines}, columns);
    query.SetStatement(Col::PayItem, SelectOp::NotEqual, 0);
    query.SetStatement(Col::CompanyPaidHalf, SelectOp::NotEqual, MajorHalf);
    query.SetStatement(Col::Employee, SelectOp::NotEqual, 0);
    return query;
}

// Both dates are included.
inline void LimitToDates(DQEWrapper& query, DateType32 begin, DateType32 end) {
    query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, begin);
    query.SetStatement(Col::EffectiveDate, SelectOp::AtMost, end);
}

inline DateType32 HighestDate() {
    DateType32 date;
    date.SetHigh();
    return date;
}

// Reads an amount that has no state column.
inline double Dollars(const DQEWrapper& row, std::int32_t column) {
    return Bal2Double(row.GetBalType(column, DQE::NoStateColumn));
}

} // namespace totals
