#include "host/journalengine/records.h"

#include "host/hostbase/query.h"
#include "host/ledgerentries/hooks.h"
#include "host/storehost/rows.h"
#include "host/storehost/statement.h"

namespace {
constexpr const char* ownLine = "l.position = 0";
constexpr const char* detailLine = "l.position > 0";

std::string Both(std::string a, const char* b) { return std::move(a) + " AND " + b; }

RowSource TransactionRows() {
    const std::string paycheckViews = "t.view = " + std::to_string(TVIEW_PAYCHECK);
    const std::string accrualViews = "t.view IN " + InList({TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER});
    const std::string paymentViews =
        "t.view IN " + InList({TVIEW_LIABCHECK, TVIEW_EFPLIABCHECK, TVIEW_PRIORPMT, TVIEW_REFUNDCHECK});
    const std::string payrollViews =
        "t.view IN " + InList({TVIEW_PAYCHECK, TVIEW_LIABCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER,
                               TVIEW_EFPLIABCHECK, TVIEW_PRIORPMT, TVIEW_REFUNDCHECK});

    RowSource rows;
    rows.from = "line l JOIN trans t ON t.rec = l.trans";
    rows.fromLines = "line l CROSS JOIN trans t ON t.rec = l.trans"; // SQLite keeps the order of a CROSS JOIN
    rows.record = "l.rec";
    rows.kinds = {
        {RowKind::Paychecks, Both(paycheckViews, ownLine)},
        {RowKind::PaycheckLines, Both(paycheckViews, detailLine)},
        {RowKind::Adjustments, Both(accrualViews, ownLine)},
        {RowKind::AdjustmentLines, Both(accrualViews, detailLine)},
        {RowKind::LiabilityPayments, Both(paymentViews, ownLine)},
        {RowKind::LiabilityPaymentLines, Both(paymentViews, detailLine)},
        {RowKind::PaychecksAndLines, paycheckViews},
        {RowKind::NonPayrollLines, Both("NOT " + payrollViews, detailLine)},
        {RowKind::Checks, Both("t.recordKind = " + std::to_string(RECKIND_CHECK), ownLine)},
        {RowKind::BillPaymentChecks, Both("t.recordKind = " + std::to_string(RECKIND_BILLPMTCHECK), ownLine)},
    };
    rows.Add(TransTable().Core(), "t");
    rows.Add(LineTable().Core(), "l");
    rows.Add(Col::CompanyPaidHalf, {"CASE WHEN l.major THEN 1 WHEN l.minor THEN 2 ELSE 0 END", FieldKind::Int32});
    rows.Add(Col::UnusedTransactionFlag, {"0", FieldKind::UInt8});
    rows.Add(Col::IsOwnLine, {"(l.position = 0)", FieldKind::UInt8});
    rows.Add(Col::RateUnused, {"0", FieldKind::Int32});
    rows.Add(Col::Line, {"l.rec", FieldKind::UInt32});
    rows.Add(Col::Transaction, {"t.rec", FieldKind::UInt32});
    rows.commonCondition = ownLine;
    rows.withoutDrafts = "t.isDraft = 0";
    rows.changedAt = "modTime";
    return rows;
}

// Line numbers start far above transaction numbers, so that mixing them up finds nothing rather than a wrong record.
void StartLineNumbers() {
    constexpr std::uint32_t before = 1'000'000;
    if (LineTable().Insert({}, before) == before) LineTable().Delete(before);
}

BalType EndingBalance(std::int32_t account) {
    Statement statement("SELECT sum(l.amount) FROM line l JOIN trans t ON t.rec = l.trans "
                        "WHERE l.account = ? AND t.isDraft = 0");
    return BalFromCents(statement.Bind(1, account).Step() ? statement.Int(0) : 0);
}

const bool known = [] {
    GetLedgerHooks().endingBalance = EndingBalance;
    RegisterRows(TransactionRows());
    CompanyFile::OnCreate(StartLineNumbers);
    return true;
}();
} // namespace

const RecordTable<TransRecord>& TransTable() {
    using T = TransRecord;
    static const RecordTable<T> table(
        "trans",
        {
            FieldOf("view", &T::view, Col::View),
            FieldOf("recordKind", &T::recordKind),
            FieldOf("date", &T::date, Col::Date),
            FieldOf("payPeriodBegin", &T::payPeriodBegin, Col::PayPeriodBegin),
            FieldOf("payPeriodEnd", &T::payPeriodEnd, Col::PayPeriodEnd),
            FieldOf("thruDate", &T::thruDate),
            FieldOf("payrollDate", &T::payrollDate, Col::EffectiveDate),
            FieldOf("payee", &T::payee).NullWhenZero(),
            FieldOf("timeStamp", &T::timeStamp, Col::CreatedAt),
            FieldOf("modTime", &T::modTime),
            FieldOf("document", &T::document),
            FieldOf("toBePrinted", &T::toBePrinted),
            FieldOf("payrollServiceID", &T::payrollServiceID, Col::ServiceId).NullWhenZero(),
            FieldOf("onService", &T::onService, Col::OnService),
            FieldOf("onlineState", &T::onlineState, Col::OnlineState),
            FieldOf("payrollEverSent", &T::payrollEverSent, Col::EverSent),
            FieldOf("isVoid", &T::isVoid, Col::IsVoid),
            FieldOf("isDraft", &T::isDraft, Col::IsDraft),
            FieldOf("cancelledRun", &T::cancelledRun),
            FieldOf("sickAccrued", &T::sickAccrued),
            FieldOf("vacationAccrued", &T::vacationAccrued),
            FieldOf("markingExempt", &T::markingExempt),
            FieldOf("accountNotFound", &T::accountNotFound),
            FieldOf("vendorDirectDeposit", &T::vendorDirectDeposit, Col::IsVendorDeposit),
            FieldOf("directDepositStatus", &T::directDepositStatus, Col::VendorDepositStatus),
            FieldOf("directDepositGuid", &T::directDepositGuid, Col::VendorDepositGuid),
            FieldOf("bankAccountId", &T::bankAccountId),
            FieldOf("efpServerId", &T::efpServerId, Col::EfpServerId),
            FieldOf("ePayStatus", &T::ePayStatus, Col::EPayStatus),
            FieldOf("ePayAmount", &T::ePayAmount),
            FieldOf("ePayOtherAmount", &T::ePayOtherAmount),
            FieldOf("paymentReasonCode", &T::paymentReasonCode),
            FieldOf("ePaySubmit", &T::ePaySubmit),
            FieldOf("ePayRules", &T::ePayRules),
        },
        {"date", "view, date", "view, payrollDate", "payee, date", "payrollServiceID", "onlineState",
         "payee, view, payrollDate"}); // with fewer columns SQLite would prefer "view, payrollDate" for one payee
    return table;
}

const RecordTable<LineRecord>& LineTable() {
    using L = LineRecord;
    static const RecordTable<L> table(
        "line",
        {
            FieldOf("trans", &L::trans),
            FieldOf("position", &L::position),
            FieldOf("name", &L::name).NullWhenZero(),
            FieldOf("employee", &L::employee, Col::Employee).NullWhenZero(),
            FieldOf("account", &L::account).NullWhenZero(),
            FieldOf("payItem", &L::payItem, Col::PayItem).NullWhenZero(),
            FieldOf("major", &L::major),
            FieldOf("minor", &L::minor),
            FieldOf("hasPayItem", &L::hasPayItem),
            FieldOf("isBeginBal", &L::isBeginBal),
            FieldOf("cleared", &L::cleared),
            FieldOf("reconcileDate", &L::reconcileDate),
            FieldOf("liabAdjustType", &L::liabAdjustType),
            FieldOf("amount", &L::amount, Col::Amount).StateQuery(Col::AmountState),
            FieldOf("wageBase", &L::wageBase, Col::WageBase),
            FieldOf("incomeSubjectToTax", &L::incomeSubjectToTax, Col::IncomeSubjectToTax),
            FieldOf("tipsWageBase", &L::tipsWageBase, Col::TipsWageBase),
            FieldOf("quantity", &L::quantity, Col::Quantity).StateQuery(Col::QuantityState),
            FieldOf("hours", &L::hours, Col::Hours),
            FieldOf("rate", &L::rate, Col::Rate).StateQuery(Col::RateState),
            FieldOf("payClass", &L::payClass).NullWhenZero(),
            FieldOf("memo", &L::memo),
            FieldOf("customerJob", &L::customerJob).NullWhenZero(),
            FieldOf("serviceItem", &L::serviceItem).NullWhenZero(),
            FieldOf("workersCompCode", &L::workersCompCode, Col::WorkersCompCode).NullWhenZero(),
            FieldOf("expensesByJob", &L::expensesByJob),
            FieldOf("ytdBefore", &L::ytdBefore),
            FieldOf("ddAccountName", &L::ddAccountName),
            FieldOf("ddRoutingNumber", &L::ddRoutingNumber),
            FieldOf("ddAccountNumber", &L::ddAccountNumber),
            FieldOf("ddAccountKind", &L::ddAccountKind),
        },
        {"trans, position", "employee, position", "payItem",
         // These two hold all that a balance and a search for transactions need, so neither reads the large table.
         "account, trans, amount", "trans, position, employee WHERE position = 0"});
    return table;
}

DateType32 PayrollDateOf(const TransRecord& record) {
    return ViewHasThruDate(record.view) && !record.thruDate.IsZero() ? record.thruDate : record.date;
}
