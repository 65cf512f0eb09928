#include "host/wagecalc/ytdrecords.h"

#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "host/windows/results.h"

std::int32_t VXPayrollYTDBusinessObject::Read(std::int32_t year, std::int32_t employee,
                                              std::vector<VXPayrollYTD>& records) const try {
    records.clear();
    if (HasRefusals() && IsRefused(StoreOperation::Read, {.table = "pay_year"}) != 0)
        throw StoreError(StoreError::Kind::Refused, "The year-to-date records cannot be read.");
    Statement rows("SELECT payItem, quarter, amount, wageBase, tipsWageBase, incomeSubjectToTax FROM pay_year "
                   "WHERE employee = ? AND year = ? ORDER BY payItem, quarter");
    for (rows.Bind(1, employee).Bind(2, year); rows.Step();) {
        VXPayrollYTD& record = records.emplace_back();
        record.SetEmployee(employee);
        record.SetYear(year);
        record.SetPayItem(static_cast<std::int32_t>(rows.Int(0)));
        record.SetPeriodIndex(static_cast<std::int32_t>(rows.Int(1)));
        record.SetAmount(BalFromCents(rows.Int(2)));
        record.SetWageBase(BalFromCents(rows.Int(3)));
        record.SetTipsWageBase(BalFromCents(rows.Int(4)));
        record.SetIncomeSubjectToTax(BalFromCents(rows.Int(5)));
    }
    return S_OK;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    records.clear();
    return E_FAIL;
}

std::int32_t VXPayrollYTDBusinessObject::Write(const std::vector<VXPayrollYTD>& records) const try {
    RollbackOnExit transaction;
    if (!transaction || (HasRefusals() && IsRefused(StoreOperation::Write, {.table = "pay_year"}) != 0)) return E_FAIL;
    for (const VXPayrollYTD& record : records) {
        if (record.GetPeriodType() != YTDQuarter) return E_FAIL;
        RunSql("INSERT OR REPLACE INTO pay_year VALUES(?, ?, ?, ?, ?, ?, ?, ?)", record.GetEmployee(), record.GetYear(),
               record.GetPayItem(), record.GetPeriodIndex(), BalToCents(record.GetAmount()),
               BalToCents(record.GetWageBase()), BalToCents(record.GetTipsWageBase()),
               BalToCents(record.GetIncomeSubjectToTax()));
    }
    return transaction.Commit() ? S_OK : E_FAIL;
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return E_FAIL;
}

std::vector<PayYear> PayYearsWithAmounts() try {
    std::vector<PayYear> found;
    Statement rows("SELECT DISTINCT employee, payItem, year FROM pay_year "
                   "WHERE (amount, wageBase, tipsWageBase, incomeSubjectToTax) <> (0, 0, 0, 0)");
    while (rows.Step()) {
        found.push_back({static_cast<std::uint32_t>(rows.Int(0)), static_cast<std::uint32_t>(rows.Int(1)),
                         static_cast<std::int32_t>(rows.Int(2))});
    }
    return found;
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return {};
}
