#include "mapping/recorduse.h"

#include "host/hostbase/select.h"
#include "host/recordstore/records.h"
#include "host/wagecalc/employee.h"

namespace {

bool AnyLineHas(ColumnId column, SelectOp op, const QueryValue& value) {
    DQEWrapper query = DQE::Select(
        {RowKind::PaychecksAndLines, RowKind::Adjustments, RowKind::AdjustmentLines, RowKind::LiabilityPayments,
         RowKind::LiabilityPaymentLines, RowKind::NonPayrollLines, RowKind::Checks, RowKind::BillPaymentChecks,
         RowKind::WithDrafts},
        {Col::Line});
    query.SetStatement(column, op, value);
    query.SetExistsOnly();
    return query.DoQuery().Succeeded() && query.ResultExists();
}

} // namespace

bool IsUsedByTransaction(const CPayrollEmployee& employee) {
    return AnyLineHas(Col::Employee, SelectOp::Equal, employee.GetRecNum());
}

bool IsUsedByTransaction(const CCPayItem& item) { return AnyLineHas(Col::PayItem, SelectOp::Equal, item.GetRecNum()); }

bool IsAnyPayItemUsedByTransaction(std::span<const std::int32_t> items) {
    return !items.empty() && AnyLineHas(Col::PayItem, SelectOp::In, InList(items));
}

std::unordered_set<std::int32_t> PayItemsOfEmployees() {
    std::unordered_set<std::int32_t> items;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        for (std::int16_t i = 0; i < employee.GetNumEarnings(); ++i)
            items.insert(employee.GetEarningsPayItem(i).GetRecNum());
        for (std::int16_t i = 0; i < employee.GetNumCustomItems(); ++i)
            items.insert(employee.GetCustomItemsPayItem(i).GetRecNum());
        for (std::int16_t i = 0; i < employee.GetNumLocalItems(); ++i)
            items.insert(employee.GetLocalItemsPayItem(i).GetRecNum());
    }
    return items;
}
