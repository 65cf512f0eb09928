#include "wizards/yearlines.h"

#include "host/hostbase/clocktime.h"
#include "host/hostbase/select.h"
#include "host/journalengine/views.h"

#include <algorithm>

namespace {

enum Column : std::int32_t {
    Item,
    Employee,
    Date,
    Amount,
    WageBase,
    Income,
    View,
    QuantityState,
    Quantity,
    Hours,
    AmountState,
};

} // namespace

// A void paycheck has no amounts, but its lines would still count as a stay in their states.
DQEWrapper SelectYearLines(DateType32 from, DateType32 to, std::int32_t employee) {
    DQEWrapper query = DQE::Select(
        {RowKind::AdjustmentLines, RowKind::PaycheckLines},
        {Col::PayItem, Col::Employee, Col::EffectiveDate, Col::Amount, Col::WageBase, Col::IncomeSubjectToTax,
         Col::View, Col::QuantityState, Col::Quantity, Col::Hours, Col::AmountState});
    query.SetNesting(false);
    query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, from);
    query.SetStatement(Col::EffectiveDate, SelectOp::AtMost, to);
    query.SetStatement(Col::PayItem, SelectOp::NotEqual, 0);
    query.SetStatement(Col::Employee, employee > 0 ? SelectOp::Equal : SelectOp::NotEqual, std::max(employee, 0));
    query.SetStatement(Col::CompanyPaidHalf, SelectOp::NotEqual, MinorHalf);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, 0);
    query.SetSorting(Col::EffectiveDate, DQE::Ascending);
    return query;
}

bool IsAdjustmentLine(const DQEWrapper& row) { return row.GetInt(View) == TVIEW_LIABADJUST; }

std::int32_t EmployeeOfLine(const DQEWrapper& row) { return row.GetListElementIDType(Employee); }

CVfyLine ReadYearLine(const DQEWrapper& row) {
    const Util::TString hours = row.GetText(Hours);
    return {.date = row.GetDateType(Date),
            .item = row.GetListElementIDType(Item),
            .amount = row.GetBalType(Amount, AmountState),
            .quantity = hours.IsEmpty() ? row.GetBalType(Quantity, QuantityState) : TimeType2BalType(DMTimeType(hours)),
            .wageBase = row.GetBalType(WageBase, DQE::NoStateColumn),
            .income = row.GetBalType(Income, DQE::NoStateColumn),
            .isAdjustment = IsAdjustmentLine(row)};
}
