#include "exchange/payrolldatarequestsummary.h"

#include "efile/vendordatarequestsummary.h"
#include "exchange/psqueue.h"
#include "foundation/deletedlogs.h"
#include "foundation/depositcutoff.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/money.h"
#include "host/hostbase/select.h"
#include "host/hostbase/working.h"
#include "host/journalengine/amounts.h"
#include "host/journalengine/records.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/storehost/failedreads.h"
#include "service/behaviours.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"
#include "service/uploadwindow.h"

#include <algorithm>
#include <map>
#include <span>
#include <unordered_map>
#include <utility>

struct CPayrollDataRequestSummary::MarkedTx {
    std::uint32_t record;
    TViewType view;
    std::uint32_t serviceID;
    std::uint8_t everSent;
    bool onService;
    DateType32 paycheckDate;
    DateType32 date;
};

struct CPayrollDataRequestSummary::Amounts {
    BalType gross;
    BalType directDeposit;
    BalType taxes;
};

// What the transactions have in common, each of which is read once, and the amounts of the current batch.
class CPayrollDataRequestSummary::Records {
public:
    void ReadAmounts(const std::vector<MarkedTx>& batch) {
        std::vector<std::uint32_t> transactions;
        for (const MarkedTx& tx : batch) transactions.push_back(tx.record);
        m_amounts = ReadTransAmounts(transactions);
    }
    // Returns null if the transaction is missing or could not be read.
    const TransAmounts* AmountsOf(const MarkedTx& tx) const {
        const auto found = m_amounts.find(tx.record);
        return found == m_amounts.end() ? nullptr : &found->second;
    }
    const CCPayItem& Item(std::uint32_t record) {
        return m_items.try_emplace(record, static_cast<std::int32_t>(record)).first->second;
    }
    const std::string& Name(std::uint32_t record) {
        const auto [name, isNew] = m_names.try_emplace(record);
        if (isNew) name->second = CName(static_cast<std::int32_t>(record)).GetName();
        return name->second;
    }
    bool IsInServiceQuarter(DateType32 date) {
        const auto [inQuarter, isNew] = m_inServiceQuarter.try_emplace(date);
        if (isNew) inQuarter->second = PSIsInOnServiceQtr(date);
        return inQuarter->second;
    }

private:
    std::map<std::uint32_t, TransAmounts> m_amounts;
    std::unordered_map<std::uint32_t, CCPayItem> m_items;
    std::unordered_map<std::uint32_t, std::string> m_names;
    std::map<DateType32, bool> m_inServiceQuarter; // reading the start of the service is slow
};

namespace {

constexpr std::size_t ownLine = 0, firstDetailLine = 1; // positions in a transaction

bool IsPositive(BalType amount) { return amount.HasValue() && amount.value > 0; }

void AddTo(BalType& total, BalType amount) { total = BalAdd(total, amount); }

// The result columns of MarkedTransactions, in the order in which it selects them.
enum TxColumn : std::int32_t { txRecord, txView, txServiceID, txEverSent, txOnService, txDate, txEffectiveDate };

// The paychecks, adjustments and liability payments that are marked to be sent, ordered by service ID.
DQEWrapper MarkedTransactions() {
    DQEWrapper query = DQE::Select(
        {RowKind::Adjustments, RowKind::Paychecks, RowKind::LiabilityPayments},
        {Col::Transaction, Col::View, Col::ServiceId, Col::EverSent, Col::OnService, Col::Date, Col::EffectiveDate});
    SelectForUpload(query);
    query.SetSorting(Col::ServiceId, DQE::Ascending);
    return query;
}

using Entities = std::vector<CWendraSummaryData::Entity>;

// The result columns of MarkedRecords, in the order in which it selects them.
enum RecordColumn : std::int32_t { recordNumber, recordName, recordServiceID };

// The employees or payroll items that are marked to be sent.
DQEWrapper MarkedRecords(std::int32_t rowKind, ColumnId record) {
    DQEWrapper query = DQE::Select({rowKind}, {record, Col::Name, Col::ServiceId});
    query.SetStatement(Col::IsDeleted, SelectOp::Equal, false);
    query.SetStatement(Col::UnusedListFlag, SelectOp::Equal, false);
    query.SetStatement(Col::ToSend, SelectOp::Equal, true);
    return query;
}

// Runs a query of MarkedRecords and divides its rows by whether the service already knows their IDs.
bool SplitNewFromModified(DQEWrapper& query, std::int16_t serverNextID, Entities& added, Entities& modified) {
    if (!query.DoQuery().Succeeded()) return false;
    for (bool row = query.First(); row; row = query.Next()) {
        const std::int16_t id = query.GetSmallInt(recordServiceID);
        Entities& list = id < serverNextID ? modified : added;
        list.push_back({query.GetUnsignedLong(recordNumber), id, query.GetText(recordName).str()});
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
    if ((queue && queue->MaySend()) || COnlineFeatureSendStatus::GetShowCloudInSendCenter())
        CollectMarkedTransactions();
    if (!queue || !queue->GetShowDD4VInSendCenter()) return;
    VendorDataRequestSummary& vendors = GetVendorRequestSummary();
    vendors.CalculateVendorRequestTotals();
    if (vendors.HasTooOldPayments()) vendors.HoldBackPayments();
}

void CPayrollDataRequestSummary::CollectMarkedTransactions() {
    DQEWrapper query = MarkedTransactions();
    if (!query.DoQuery().Succeeded()) return;
    constexpr std::size_t batchSize = 256; // a query for each transaction would take twice as long
    Records records;
    for (bool row = query.First(); row;) {
        std::vector<MarkedTx> batch;
        for (; row && batch.size() < batchSize; row = query.Next()) {
            batch.push_back({query.GetTransPtrType(txRecord), query.GetInt(txView), query.GetUnsignedLong(txServiceID),
                             static_cast<std::uint8_t>(query.GetInt(txEverSent)), query.GetInt(txOnService) != 0,
                             query.GetDateType(txDate), query.GetDateType(txEffectiveDate)});
        }
        records.ReadAmounts(batch);
        for (const MarkedTx& tx : batch) {
            const bool isPaycheck = tx.view == TVIEW_PAYCHECK || tx.view == TVIEW_BEGINBALCHECK;
            if (!(isPaycheck ? AddPaycheck(tx, records) : AddLiabilityTx(tx, records))) return;
            Percent(1, false);
        }
    }
}

bool CPayrollDataRequestSummary::AddLiabilityTx(const MarkedTx& tx, Records& records) {
    if (tx.everSent && tx.serviceID != 0 && tx.serviceID < GetPPayrollDynPrefs()->GetServerNextPayrollTxID()) {
        ++m_counts.modifiedLiabilityTxs;
        return true;
    }
    ++m_counts.addedLiabilityTxs;
    const bool isPayment = tx.view != TVIEW_LIABADJUST; // of the company's own; the service withdraws nothing for it
    if (isPayment || !TaxServiceIsActive() || !records.IsInServiceQuarter(tx.date)) return true;
    const TransAmounts* const adjustment = records.AmountsOf(tx);
    if (adjustment) AddTaxAdjustments(*adjustment, records);
    return adjustment != nullptr;
}

bool CPayrollDataRequestSummary::AddPaycheck(const MarkedTx& tx, Records& records) {
    const TransAmounts* const paycheck = records.AmountsOf(tx);
    if (!paycheck) return false;
    const auto isDeposit = [&](const TransAmounts::Line& line) {
        return line.payItem != 0 && records.Item(line.payItem).IsDirDep();
    };
    if (m_directDepositTransfer && std::ranges::none_of(paycheck->lines, isDeposit) &&
        EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadUsageData())
        return true;
    // After a first upload without a reply the year's paychecks wait. They were paid before, so no date is too late.
    const bool servicePays = m_directDepositTransfer || COfxPayrollQueue::GetTransferType() == OstrelTransfer;
    const bool isHistory = servicePays && !tx.onService && tx.everSent == SentUnanswered;
    if (isHistory || WendraEverAcked(tx.view, tx.serviceID, tx.everSent))
        ++(paycheck->isVoid ? m_counts.voidedPaychecks : m_counts.modifiedPaychecks);
    else AddNewPaycheck(*paycheck, tx.paycheckDate, records);
    return true;
}

void CPayrollDataRequestSummary::AddNewPaycheck(const TransAmounts& paycheck, DateType32 date, Records& records) {
    ++m_counts.newPaychecks;
    Amounts amounts;
    const bool taxService = records.IsInServiceQuarter(date);
    for (const TransAmounts::Line& line : std::span(paycheck.lines).subspan(firstDetailLine)) {
        if (!line.hasPayItem) continue;
        const CCPayItem& item = records.Item(line.payItem);
        const BalType amount = line.amount;
        if (item.GetW2Tracking() == wagesTracking) AddTo(amounts.gross, amount);
        if (item.IsDirDep()) AddTo(amounts.directDeposit, BalAbs(amount));
        // A tax that corrects earlier payroll can have either sign, as can a credit.
        if (taxService && item.GetOnPayrollService()) AddTo(amounts.taxes, item.GetIsEmployeeRec() ? -amount : amount);
    }
    AddTo(m_gross, amounts.gross);
    AddTo(m_directDeposit, amounts.directDeposit);
    AddTo(m_taxes, amounts.taxes);
    if (amounts.directDeposit.IsNonZero()) ++m_counts.directDepositPaychecks;

    const std::string& payee = records.Name(paycheck.payee);
    CheckDate(payee, date, amounts, paycheck.payrollEverSent != NeverSent);
    if (!m_lateDirectDeposit) {
        AddPaycheckToRun(date, {paycheck.document, payee, amounts.gross, BalAbs(paycheck.lines[ownLine].amount),
                                amounts.directDeposit, paycheck.payee});
    }
    Percent(1, false);
}

void CPayrollDataRequestSummary::CheckDate(const std::string& payee, DateType32 date, const Amounts& amounts,
                                           bool wasSent) {
    const bool late = date < m_warningCutoff;
    if (!IsPositive(amounts.directDeposit)) {
        m_nonDirectDepositDates.insert(date);
    } else {
        // A deposit that was sent is never too old: it cannot be deleted, so it would block every later send. It still
        // counts as new if it has no response, or if the response's next IDs could not be stored.
        if (wasSent || date >= m_directDepositCutoff) {
            m_directDepositDates.insert(date);
        } else {
            m_lateDirectDeposits.push_back({date.AsTaxDate(), DateToString(date, FourDigitYear).str(), payee,
                                            "Employee", Money2Str(BalAbs(amounts.directDeposit)).str()});
            m_lateDirectDeposit = true;
            COnlineFeatureSendStatus::SetShowDDInSendCenter(false);
        }
        m_directDepositBeforeWarning |= late;
    }
    m_taxesBeforeWarning |= late && IsPositive(amounts.taxes);
    m_priorQuarterPaycheck |= DateToQuarter(date) < DateToQuarter(GetSystemDate());
}

void CPayrollDataRequestSummary::AddTaxAdjustments(const TransAmounts& adjustment, Records& records) {
    for (const TransAmounts::Line& line : adjustment.lines) {
        if (!line.hasPayItem) continue;
        const CCPayItem& item = records.Item(line.payItem);
        if (!item.GetOnPayrollService() || !line.amount.IsNonZero()) continue;
        const BalType amount = item.GetIsEmployeeRec() ? -line.amount : line.amount;
        AddTo(m_taxAdjustment, amount);
        AddTo(m_taxAdjustments[item.GetName()], amount);
    }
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
    if (m_directDepositTransfer) return true; // a direct deposit transfer lists none
    DQEWrapper query = MarkedRecords(RowKind::Employees, Col::Employee);
    if (!SplitNewFromModified(
            query, GetPPayrollDynPrefs()->GetServerNextEmployeeID(), m_newEmployees, m_modifiedEmployees))
        return false;
    m_counts.newEmployees = CountOf(m_newEmployees);
    m_counts.modifiedEmployees = CountOf(m_modifiedEmployees);
    return true;
}

bool CPayrollDataRequestSummary::CollectPayrollItems() {
    if (m_directDepositTransfer) return true;
    DQEWrapper query = MarkedRecords(RowKind::PayItems, Col::PayItem);
    if (!SplitNewFromModified(
            query, GetPPayrollDynPrefs()->GetServerNextPayrollItemID(), m_newPayrollItems, m_modifiedPayrollItems))
        return false;
    m_counts.newPayrollItems = CountOf(m_newPayrollItems);
    m_counts.modifiedPayrollItems = CountOf(m_modifiedPayrollItems);
    return true;
}
