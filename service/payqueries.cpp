#include "service/payqueries.h"

#include "host/commandhub/runner.h"
#include "host/corekit/check.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/query.h"
#include "host/journalengine/lists.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/lists.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/transactionguards.h"
#include "service/behaviours.h"
#include "sync/paycheckonlinedata.h"

#include <algorithm>
#include <vector>

namespace {

// Checks and bill payments are stored separately, each with its own columns and record kind.
struct VendorPayments {
    void (*prepare)(DQEWrapper&);
    ColumnId transaction;
    std::int32_t recordKind;
};
constexpr VendorPayments vendorPayments[] = {
    {PrepareQueryForDD4VChecks, DQE::TXNCheTransaction_id, RECKIND_CHECK},
    {PrepareQueryForDD4VBillPaymentChecks, DQE::TXNBchTransaction_id, RECKIND_BILLPMTCHECK},
};

// Selects payments that are marked for direct deposit and still pending.
void SelectPending(DQEWrapper& query, ColumnId status, std::int32_t kind) {
    const auto open = query.SetStatement(query.SetStatement(status, SelectOp::Equal, VendorDepositToSend), SelectOp::Or,
                                         query.SetStatement(status, SelectOp::Equal, VendorDepositCountedOnly));
    const auto pending =
        query.SetStatement(open, SelectOp::Or, query.SetStatement(status, SelectOp::Equal, VendorDepositVoidToSend));
    query.SetStatement(pending, SelectOp::And, query.SetStatement(Col::IsVendorDeposit, SelectOp::Equal, true));
    query.SetTrans(kind);
}

bool IsAnyDue(const VendorPayments& payments) {
    DQEWrapper query;
    payments.prepare(query);
    if (!query.DoQuery().Succeeded()) return false;
    const DateType32 today = GetSystemDate();
    for (bool row = query.First(); row; row = query.Next()) {
        MasterType check;
        if (check.Read(query.GetTransPtrType(0), payments.recordKind) && check.GetDate() <= today) return true;
    }
    return false;
}

// The earliest or latest date that a query finds, or the zero date.
DateType32 FindDate(DQEWrapper& query, ColumnId date, bool latest) {
    query.SetSelect(date, latest ? DQE::Largest : DQE::Smallest);
    query.SetSorting(date, latest ? DQE::Descending : DQE::Ascending);
    if (query.DoQuery().Succeeded())
        for (bool row = query.First(); row; row = query.Next())
            if (query.HasValue(0)) return query.GetDateType(0);
    return {};
}

std::uint8_t FindPayrollDate(DateType32* out, bool latest) {
    DBMgr::IDBFileMgr* file = DBMgr::DBManager::GetActiveFileMgr();
    if (!out || !file || file->GetKind() == DBMgr::OldIndexFile) return 0;
    DateType32 payroll, other;
    {
        const CommitOnExit snapshot; // both queries see the same state of the file
        DQEWrapper transactions;
        for (const std::int32_t kind : {RowKind::Adjustments, RowKind::Paychecks, RowKind::LiabilityPayments})
            transactions.SetTrans(kind);
        payroll = FindDate(transactions, Col::EffectiveDate, latest);

        DQEWrapper lines; // lines of non-payroll transactions that have a payroll item
        lines.SetTrans(RowKind::NonPayrollLines);
        lines.SetStatement(Col::PayItem, SelectOp::AtLeast, 0);
        other = FindDate(lines, Col::Date, latest);
    }
    if (payroll.IsZero() && other.IsZero()) return 0;
    if (payroll.IsZero() || other.IsZero()) *out = std::max(payroll, other);
    else *out = latest ? std::max(payroll, other) : std::min(payroll, other);
    return 1;
}

void StopAtFirstLine(TxList* list, std::int32_t message) {
    if (message != TxList::lineMessage && message != TxList::otherLineMessage) return;
    *static_cast<std::uint8_t*>(list->refValue) = 1;
    list->flags |= TxList::stop;
}

} // namespace

void PrepareQueryForDD4VChecks(DQEWrapper& dqe) {
    Log::Check(
        dqe.SetSelect(DQE::TXNCheTransaction_id).Succeeded(), "dqe.SetSelect(DQE::TXNCheTransaction_id).Succeeded()");
    Log::Check(dqe.SetSelect(DQE::TXNCheDirect_deposit_status).Succeeded(),
               "dqe.SetSelect(DQE::TXNCheDirect_deposit_status).Succeeded()");
    SelectPending(dqe, DQE::TXNCheDirect_deposit_status, RowKind::Checks);
}

void PrepareQueryForDD4VBillPaymentChecks(DQEWrapper& dqe) {
    Log::Check(
        dqe.SetSelect(DQE::TXNBchTransaction_id).Succeeded(), "dqe.SetSelect(DQE::TXNBchTransaction_id).Succeeded()");
    Log::Check(dqe.SetSelect(DQE::TXNBchDirect_deposit_status).Succeeded(),
               "dqe.SetSelect(DQE::TXNBchDirect_deposit_status).Succeeded()");
    SelectPending(dqe, DQE::TXNBchDirect_deposit_status, RowKind::BillPaymentChecks);
}

std::uint8_t ExistPendingDD4VChecks() { return std::ranges::any_of(vendorPayments, IsAnyDue); }

std::int32_t NumberOfPendingDD4VChecks() {
    constexpr std::int32_t countColumn = 2; // follows the two columns of the prepared query
    std::int32_t total = 0;
    for (const VendorPayments& payments : vendorPayments) {
        DQEWrapper query;
        payments.prepare(query);
        query.SetSelect(payments.transaction, DQE::Count);
        if (!query.DoQuery().Succeeded()) continue;
        for (bool row = query.First(); row; row = query.Next()) total += query.GetInt(countColumn);
    }
    return total;
}

// The command first finds the paychecks that have to be reported and marks them.
bool ExistPendingUsageDataPaychecks() {
    if (!EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadUsageData()) return false;
    ExecuteCommand(CCommandAndArgs("vxw:process_payroll_usage_data", "scanAndMarkPaychecks=true"));
    std::vector<EmployeeManagement::PaycheckUsageTransRecNum> paychecks;
    const Util::Status found = EmployeeManagement::PaycheckOnlineData().GetPaycheckRecNums(
        paychecks, EmployeeManagement::PaycheckOnlineData::RegularAndVoided, ONLINE_TO_SEND);
    return found.Succeeded() && !paychecks.empty();
}

std::uint8_t GetEarliestPayrollDate(DateType32* date) { return FindPayrollDate(date, false); }

std::uint8_t GetLatestPayrollDate(DateType32* date) { return FindPayrollDate(date, true); }

bool IsReportedTipsForTax(std::int32_t payItem, std::int32_t taxPayItem) {
    if (!payItem || !taxPayItem || payItem == taxPayItem) return false;
    const CCPayItem tax(taxPayItem);
    if (!tax.IsTax()) return false;
    CCalcPayItem item;
    item.SetCurItem(CCPayItem(payItem));
    return item.IsReportedTipsForTax(tax);
}

BalType GetTipsIncomeSubjectToTax(std::int32_t taxPayItem, std::uint32_t transaction) {
    enum : std::int32_t { itemColumn, amountColumn, stateColumn };
    BalType sum;
    DQEWrapper query(true);
    query.SetTrans(RowKind::AdjustmentLines);
    query.SetTrans(RowKind::PaycheckLines);
    query.SetNesting(false);
    query.SetSelect(Col::PayItem);
    query.SetSelect(Col::Amount);
    query.SetSelect(Col::AmountState);
    query.SetStatement(Col::Transaction, SelectOp::Equal, transaction);
    query.SetStatement(Col::PayItem, SelectOp::NotEqual, 0);
    query.SetStatement(Col::CompanyPaidHalf, SelectOp::NotEqual, MajorHalf);
    if (!query.DoQuery().Succeeded()) return sum;
    for (bool row = query.First(); row; row = query.Next()) {
        if (!IsReportedTipsForTax(query.GetListElementIDType(itemColumn), taxPayItem)) continue;
        const BalType tips = query.GetBalType(amountColumn, stateColumn);
        BalAddPtr(&sum, &tips);
    }
    return sum;
}

std::uint8_t HasPayrollBeenUsed(DateType32 since) {
    const TCritHolder criteria(GetTCrit());
    if (!criteria) {
        MemFailAbort();
        return 0;
    }
    DateType32 until;
    if (!GetLatestTransDate(until)) until = GetSystemDate();
    if (until < since) return 0;
    DefaultTCrit(criteria.get());
    criteria->dateFrom = since;
    criteria->dateTo = until;
    criteria->kind = TCritType::anyPayrollView;
    std::uint8_t used = 0;
    const TxListHolder list(CreateTxList(TxList::readOnCreation, *criteria, StopAtFirstLine, &used));
    return used;
}

void GetEmployeeCount(std::int32_t& active, std::int32_t& inactive) {
    active = inactive = 0;
    const EdListTag* names = EdListTypeToList(nameList);
    if (!names) return;
    active = EdListViewIter(names, EmployeeView, HideInactive).GetTotal();
    inactive = EdListViewIter(names, EmployeeView, ShowInactive).GetTotal() - active;
}

bool AnyPayrollItemsExist() {
    CCPayItem first;
    EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).First(first);
    return first.IsValid();
}

std::uint8_t PSIsOnServiceTaxItem(const CCPayItem& item, std::uint8_t majorItem) {
    return !majorItem && item.IsValid() && item.GetOnPayrollService() && item.GetLiabilityAccount().IsValid();
}
