#include "exchange/payrolldatarequestsummary.h"

#include "efile/vendordatarequestsummary.h"
#include "exchange/psqueue.h"
#include "foundation/deletedlogs.h"
#include "foundation/depositcutoff.h"
#include "foundation/psdates.h"
#include "foundation/psidqueries.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/hostbase/working.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"
#include "service/behaviours.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"

#include <utility>

struct CPayrollDataRequestSummary::MarkedTx {
    std::uint32_t record;
    TViewType view;
    std::uint32_t serviceID;
    std::uint8_t everSent;
    DateType32 paycheckDate;
    DateType32 date;
};

struct CPayrollDataRequestSummary::Amounts {
    BalType gross;
    BalType directDeposit;
    BalType taxes;
};

namespace {

constexpr std::int16_t grossPay = 1;     // W-2 tracking
constexpr std::int16_t lowersTaxes = 12; // special item

bool IsPositive(BalType amount) { return amount.HasValue() && amount.value > 0; }

void AddTo(BalType& total, BalType amount) { total = BalAdd(total, amount); }

DQEWrapper MarkedTransactions() {
    DQEWrapper query;
    for (const std::int32_t kind : {247, 253, 249}) query.SetTrans(kind);
    for (const std::uint32_t column : {0x106FA, 0x10709, 0x10095, 0x102EA, 0x106F8, 0x1047F})
        query.SetSelect(ColumnId(column));
    constexpr ColumnId onlineState(0x30438), serviceID(0x30095), date(0x1047F);
    query.SetStatement(onlineState, SelectOp::Equal, ONLINE_TO_SEND);
    query.SetStatement(serviceID, SelectOp::NotEqual, 0);
    query.SetStatement(date, SelectOp::AtLeast, PSGetLastValidServiceDate());
    query.SetSorting(serviceID, 1);
    return query;
}

bool IsVoided(std::uint32_t record, TViewType view) {
    TargType line;
    return line.ReadFromMaster(record, view) && SourceTargIsVoid(line);
}

// Lines that show a payroll item of their own, and not a part of another line's.
template <class Use>
void ForEachItemLine(const TransTag& transaction, std::int32_t first, Use use) {
    for (std::int32_t i = first; i <= transaction.GetNumTargets(); ++i) {
        const TargType& line = *transaction.GetTarget(i);
        if (!line.GetMinorPayItem() && line.GetHasPayItem()) use(line, line.GetPayItem());
    }
}

using Entities = std::vector<CWendraSummaryData::Entity>;

// Columns of the answer: the record, its name, its ID at the service.
bool Divide(DQEWrapper& query, std::int16_t serverNextID, Entities& fresh, Entities& modified) {
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) {
        const std::int16_t id = query.GetSmallInt(2);
        Entities& list = id < serverNextID ? modified : fresh;
        list.push_back({query.GetUnsignedLong(0), id, query.GetText(1).str()});
        Percent(1, false);
    }
    return true;
}

std::uint16_t CountOf(const Entities& list) { return static_cast<std::uint16_t>(list.size()); }

} // namespace

bool CPayrollDataRequestSummary::Calculate() {
    const ReadWatch reads;
    Reset();
    CollectTransactions();
    CollectDeletedItems();
    CollectEmployees();
    return CollectPayrollItems() && !reads.Failed();
}

void CPayrollDataRequestSummary::Reset() {
    CWendraSummaryData::Reset();
    m_directDepositTransfer = COfxPayrollQueue::GetTransferType() == DirectDepositTransfer;
    m_directDepositCutoff = OldestSendableDepositDate();
    m_warningCutoff = GetCutoffDateForWarning(static_cast<std::int16_t>(GetFundingModelFromDB()));
    m_lateDirectDeposit = m_priorQuarterPaycheck = m_directDepositBeforeWarning = m_taxesBeforeWarning = false;
    m_gross = m_directDeposit = m_taxes = m_taxAdjustment = {};
}

// --- transactions

void CPayrollDataRequestSummary::CollectTransactions() {
    const COfxPayrollQueue* const queue = COfxPayrollQueue::GetQueue();
    if ((queue && queue->GetShowDDAndUsageDataInSendCenter()) || COnlineFeatureSendStatus::GetShowCloudInSendCenter())
        CollectMarkedTransactions();
    if (!queue || !queue->GetShowDD4VInSendCenter()) return;
    GetVendorRequestSummary().CalculateVendorRequestTotals();
    if (GetVendorRequestSummary().HasTooOldPayments()) COnlineFeatureSendStatus::SetShowDD4VInSendCenter(0);
}

void CPayrollDataRequestSummary::CollectMarkedTransactions() {
    DQEWrapper query = MarkedTransactions();
    if (!query.DoQuery().Succeeded()) return;
    for (bool row = query.First(); row; row = query.Next()) {
        const MarkedTx tx{query.GetTransPtrType(0), query.GetInt(1),
                          query.GetUnsignedLong(2), static_cast<std::uint8_t>(query.GetInt(3)),
                          query.GetDateType(4),     query.GetDateType(5)};
        const bool isPaycheck = tx.view == TVIEW_PAYCHECK || tx.view == TVIEW_BEGINBALCHECK;
        if (!(isPaycheck ? AddPaycheck(tx) : AddLiabilityTx(tx))) return;
        Percent(1, false);
    }
}

bool CPayrollDataRequestSummary::AddLiabilityTx(const MarkedTx& tx) {
    if (tx.everSent && tx.serviceID != 0 && tx.serviceID < GetPPayrollDynPrefs()->GetServerNextPayrollTxID()) {
        ++m_counts.modifiedLiabilityTxs;
        return true;
    }
    ++m_counts.addedLiabilityTxs;
    if (!TaxServiceIsActive() || !PSIsInOnServiceQtr(tx.date)) return true;
    TransTag adjustment;
    if (!TransTag::ReadTrans(tx.record, &adjustment, nullptr, 0, tx.view)) return false;
    AddTaxAdjustments(adjustment);
    return true;
}

bool CPayrollDataRequestSummary::AddPaycheck(const MarkedTx& tx) {
    TransTag paycheck;
    if (!TransTag::ReadTrans(tx.record, &paycheck, nullptr, 0, tx.view)) return false;
    if (m_directDepositTransfer && !HasDirectDepositTarget(paycheck) &&
        EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadUsageData())
        return true;
    if (!WendraEverAcked(tx.view, tx.serviceID, tx.everSent)) AddNewPaycheck(paycheck, tx.paycheckDate);
    else ++(IsVoided(tx.record, tx.view) ? m_counts.voidedPaychecks : m_counts.modifiedPaychecks);
    return true;
}

void CPayrollDataRequestSummary::AddNewPaycheck(const TransTag& paycheck, DateType32 date) {
    ++m_counts.newPaychecks;
    Amounts amounts;
    const bool taxService = TaxServiceIsActive();
    ForEachItemLine(paycheck, 1, [&](const TargType& line, const CCPayItem& item) {
        const BalType amount = line.GetAmount();
        if (item.GetW2Tracking() == grossPay) AddTo(amounts.gross, amount);
        if (item.IsDirDep()) AddTo(amounts.directDeposit, BalAbs(amount));
        if (taxService && item.GetOnPayrollService())
            AddTo(amounts.taxes, item.GetSpecial() == lowersTaxes ? -BalAbs(amount) : BalAbs(amount));
    });
    AddTo(m_gross, amounts.gross);
    AddTo(m_directDeposit, amounts.directDeposit);
    AddTo(m_taxes, amounts.taxes);
    if (amounts.directDeposit.IsNonZero()) ++m_counts.directDepositPaychecks;

    const TargType& own = *paycheck.GetTarget(0);
    const std::string payee = own.GetName().GetName();
    CheckDate(payee, date, amounts, own.GetPayrollEverSent() == SentUnanswered);
    if (!m_lateDirectDeposit) {
        AddPaycheckToRun(date, {paycheck.GetMaster()->GetRefNumber().str(), payee, amounts.gross,
                                BalAbs(own.GetAmount()), amounts.directDeposit});
    }
    Percent(1, false);
}

void CPayrollDataRequestSummary::CheckDate(const std::string& payee, DateType32 date, const Amounts& amounts,
                                           bool unanswered) {
    const bool late = date < m_warningCutoff;
    if (!IsPositive(amounts.directDeposit)) {
        m_nonDirectDepositDates.insert(date);
    } else {
        // An unanswered deposit is never too old: it cannot be deleted, so it would block every later send.
        if (unanswered || date >= m_directDepositCutoff) {
            m_directDepositDates.insert(date);
        } else {
            m_lateDirectDeposits.push_back({date.AsTaxDate(), DateToString(date, FourDigitYear).str(), payee,
                                            "Employee", Money2Str(BalAbs(amounts.directDeposit)).str()});
            m_lateDirectDeposit = true;
            COnlineFeatureSendStatus::SetShowDDInSendCenter(0);
        }
        m_directDepositBeforeWarning |= late;
    }
    m_taxesBeforeWarning |= late && IsPositive(amounts.taxes);
    m_priorQuarterPaycheck |= DateToQuarter(date) < DateToQuarter(GetSystemDate());
}

void CPayrollDataRequestSummary::AddTaxAdjustments(const TransTag& adjustment) {
    ForEachItemLine(adjustment, 0, [&](const TargType& line, const CCPayItem& item) {
        if (!item.GetOnPayrollService() || !line.GetAmount().IsNonZero()) return;
        const BalType amount = item.GetIsEmployeeRec() ? -line.GetAmount() : line.GetAmount();
        AddTo(m_taxAdjustment, amount);
        AddTo(m_taxAdjustments[item.GetName()], amount);
    });
}

// --- records

void CPayrollDataRequestSummary::CollectDeletedItems() {
    CWendraDeletedItemsLog deleted;
    for (auto id = deleted.FirstEmp(); id != 0; id = deleted.NextEmp()) ++m_counts.deletedEmployees;
    for (auto id = deleted.FirstPayItem(); id != 0; id = deleted.NextPayItem()) ++m_counts.deletedPayrollItems;
    for (auto id = deleted.FirstPayrollTx(); id != 0; id = deleted.NextPayrollTx()) ++m_counts.deletedLiabilityTxs;
    for (auto id = deleted.FirstPaycheck(); id != 0; id = deleted.NextPaycheck()) ++m_counts.deletedPaychecks;
}

bool CPayrollDataRequestSummary::CollectEmployees() {
    if (m_directDepositTransfer) return true; // sends paychecks only
    DQEWrapper query;
    for (const std::uint32_t column : {0x4D01EB, 0x4D0400, 0xE70095}) query.SetSelect(ColumnId(column));
    query.SetStatement(ColumnId(0x4D01EB), SelectOp::Equal, ColumnId(0xE701EB));
    query.SetStatement(ColumnId(0x4D02D5), SelectOp::Equal, 0);
    query.SetStatement(ColumnId(0x4D02D3), SelectOp::Equal, 0);
    query.SetStatement(ColumnId(0xE70364), SelectOp::Equal, 1);
    if (!Divide(query, GetPPayrollDynPrefs()->GetServerNextEmployeeID(), m_newEmployees, m_modifiedEmployees))
        return false;
    m_counts.newEmployees = CountOf(m_newEmployees);
    m_counts.modifiedEmployees = CountOf(m_modifiedEmployees);
    return true;
}

bool CPayrollDataRequestSummary::CollectPayrollItems() {
    if (m_directDepositTransfer) return true;
    DQEWrapper query;
    for (const std::uint32_t column : {0x1000483, 0x1000400, 0x1000095}) query.SetSelect(ColumnId(column));
    query.SetStatement(ColumnId(0x10002D5), SelectOp::Equal, 0);
    query.SetStatement(ColumnId(0x10002D3), SelectOp::Equal, 0);
    query.SetStatement(ColumnId(0x1000364), SelectOp::Equal, 1);
    if (!Divide(query, GetPPayrollDynPrefs()->GetServerNextPayrollItemID(), m_newPayrollItems, m_modifiedPayrollItems))
        return false;
    m_counts.newPayrollItems = CountOf(m_newPayrollItems);
    m_counts.modifiedPayrollItems = CountOf(m_modifiedPayrollItems);
    return true;
}
