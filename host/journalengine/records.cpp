#include "host/journalengine/records.h"

#include "host/ledgerentries/questions.h"
#include "host/storehost/rows.h"
#include "host/storehost/statement.h"

namespace {
constexpr const char* paycheckViews = "t.view = 20";
constexpr const char* accrualViews = "t.view IN (22, 23, 28)";
constexpr const char* paymentViews = "t.view IN (21, 30, 31, 32)";
constexpr const char* payrollViews = "t.view IN (20, 21, 22, 23, 28, 30, 31, 32)";
constexpr const char* ownLine = "l.position = 0";
constexpr const char* detailLine = "l.position > 0";

std::string Both(std::string a, const char* b) { return std::move(a) + " AND " + b; }

RowSource TransactionRows() {
    RowSource rows;
    rows.from = "line l JOIN trans t ON t.rec = l.trans";
    rows.record = "l.rec";
    rows.kinds = {
        {253, Both(paycheckViews, ownLine)},
        {254, Both(paycheckViews, detailLine)},
        {247, Both(accrualViews, ownLine)},
        {248, Both(accrualViews, detailLine)},
        {249, Both(paymentViews, ownLine)},
        {250, Both(paymentViews, detailLine)},
        {20, paycheckViews},
        {88, Both("NOT " + std::string(payrollViews), detailLine)},
        {40, Both("t.recordKind = 3", ownLine)},
        {30, Both("t.recordKind = 14", ownLine)},
    };
    rows.Add(TransTable().Core(), "t");
    rows.Add(LineTable().Core(), "l");
    rows.columns[283] = {"CASE WHEN l.major THEN 1 WHEN l.minor THEN 2 ELSE 0 END", FieldKind::Int32};
    rows.columns[796] = {"0", FieldKind::UInt8};
    rows.columns[841] = {"(l.position = 0)", FieldKind::UInt8};
    rows.columns[1305] = {"0", FieldKind::Int32};
    rows.columns[1677] = {"l.rec", FieldKind::UInt32};
    rows.columns[1786] = {"t.rec", FieldKind::UInt32};
    rows.withoutDrafts = "t.isDraft = 0";
    rows.changedAt = "modTime";
    return rows;
}

// Line numbers begin far above transaction numbers: one taken for the other then finds nothing instead of a stranger.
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
    Ask().endingBalance = EndingBalance;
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
            FieldOf("view", &T::view, 1801),
            FieldOf("recordKind", &T::recordKind),
            FieldOf("date", &T::date, 1784),
            FieldOf("payPeriodBegin", &T::payPeriodBegin, 1126),
            FieldOf("payPeriodEnd", &T::payPeriodEnd, 1127),
            FieldOf("thruDate", &T::thruDate),
            FieldOf("payrollDate", &T::payrollDate, 1151),
            FieldOf("payee", &T::payee).NullWhenZero(),
            FieldOf("timeStamp", &T::timeStamp, 1760),
            FieldOf("modTime", &T::modTime),
            FieldOf("document", &T::document),
            FieldOf("toBePrinted", &T::toBePrinted),
            FieldOf("payrollServiceID", &T::payrollServiceID, 149).NullWhenZero(),
            FieldOf("onService", &T::onService, 780),
            FieldOf("onlineState", &T::onlineState, 1080),
            FieldOf("payrollEverSent", &T::payrollEverSent, 746),
            FieldOf("isVoid", &T::isVoid, 884),
            FieldOf("isDraft", &T::isDraft, 794),
            FieldOf("cancelledRun", &T::cancelledRun),
            FieldOf("sickAccrued", &T::sickAccrued),
            FieldOf("vacationAccrued", &T::vacationAccrued),
            FieldOf("markingExempt", &T::markingExempt),
            FieldOf("accountNotFound", &T::accountNotFound),
            FieldOf("vendorDirectDeposit", &T::vendorDirectDeposit, 718),
            FieldOf("directDepositStatus", &T::directDepositStatus, 418),
            FieldOf("directDepositGuid", &T::directDepositGuid, 416),
            FieldOf("bankAccountId", &T::bankAccountId),
            FieldOf("efpServerId", &T::efpServerId, 459),
            FieldOf("ePayStatus", &T::ePayStatus, 457),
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
            FieldOf("employee", &L::employee, 491).NullWhenZero(),
            FieldOf("account", &L::account).NullWhenZero(),
            FieldOf("payItem", &L::payItem, 1155).NullWhenZero(),
            FieldOf("major", &L::major),
            FieldOf("minor", &L::minor),
            FieldOf("hasPayItem", &L::hasPayItem),
            FieldOf("isBeginBal", &L::isBeginBal),
            FieldOf("cleared", &L::cleared),
            FieldOf("reconcileDate", &L::reconcileDate),
            FieldOf("liabAdjustType", &L::liabAdjustType),
            FieldOf("amount", &L::amount, 107).StateQuery(110),
            FieldOf("wageBase", &L::wageBase, 1887),
            FieldOf("incomeSubjectToTax", &L::incomeSubjectToTax, 667),
            FieldOf("tipsWageBase", &L::tipsWageBase, 1761),
            FieldOf("quantity", &L::quantity, 1295).StateQuery(1300),
            FieldOf("hours", &L::hours, 657),
            FieldOf("rate", &L::rate, 1304).StateQuery(1306),
            FieldOf("payClass", &L::payClass).NullWhenZero(),
            FieldOf("memo", &L::memo),
            FieldOf("customerJob", &L::customerJob).NullWhenZero(),
            FieldOf("serviceItem", &L::serviceItem).NullWhenZero(),
            FieldOf("workersCompCode", &L::workersCompCode, 1900).NullWhenZero(),
            FieldOf("expensesByJob", &L::expensesByJob),
            FieldOf("ytdBefore", &L::ytdBefore),
            FieldOf("ddAccountName", &L::ddAccountName),
            FieldOf("ddRoutingNumber", &L::ddRoutingNumber),
            FieldOf("ddAccountNumber", &L::ddAccountNumber),
            FieldOf("ddAccountKind", &L::ddAccountKind),
        },
        {"trans, position", "employee, position", "payItem", "account"});
    return table;
}

DateType32 PayrollDateOf(const TransRecord& record) {
    return ViewHasThruDate(record.view) && !record.thruDate.IsZero() ? record.thruDate : record.date;
}
