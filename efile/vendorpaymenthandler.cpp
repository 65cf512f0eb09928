#include "efile/vendorpaymenthandler.h"

#include "efile/dd4vfeemanager.h"
#include "efile/vendorpaymentinfo.h"
#include "exchange/payprogd.h"
#include "foundation/addresses.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/money.h"
#include "host/hostbase/texts.h"
#include "host/hostbase/transactions.h"
#include "host/hostbase/writelockguard.h"
#include "host/journalengine/marks.h"
#include "host/postings/check.h"
#include "host/postings/transaction.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "resources/texts/productnames.h"
#include "resources/texts/progress.h"
#include "service/derozurirav.h"
#include "service/psdates.h"
#include "service/servicesguide.h"
#include "service/sessionpin.h"

#include <algorithm>
#include <set>

namespace {

constexpr char defaultPath[] = "/vxdtws/services/BillPaymentWebServices";
constexpr char openCheck[] = "SUCCEEDED ( hRet ) && pTrans != NULL";

enum Percent : std::int32_t { collecting = 10, sending = 30, received = 40, booking = 60, booked = 80 };

void ShowProgress(TextId text, Percent percent) {
    if (PSSessionBase* const session = PSSessionBase::_pSessionBase)
        session->ShowProcessingPercent(ResourceText(text).c_str(), percent);
}

// Returns null, and logs `check`, if the payment cannot be read.
std::unique_ptr<CTransaction> OpenPayment(std::uint32_t record, const char* check) {
    std::unique_ptr<CTransaction> payment;
    if (CTransaction::Create(record, std::make_unique<TXNConfirm>(), payment) < 0) Log::CheckFailed(check);
    return payment;
}

// Makes one call of the service. Returns false if it failed.
template <class Call>
bool CallService(const std::string& url, Call call) {
    ShowProgress(text::ProgressSending, sending);
    IVendorTransactionProcessorAdapter processor;
    processor.SetDD4VUrl(url);
    const bool called = IsSecureAddress(url) && call(processor) >= 0;
    ShowProgress(text::ProgressReceiving, received);
    return called;
}

HRESULT ResultOfRefusal(const IProcessingErrorListAdapter& errors) {
    constexpr std::int32_t error292 = 292, error293 = 293;
    for (std::int32_t i = 0; i < errors.GetCount(); ++i) {
        IProcessingErrorAdapter error;
        if (errors.Item(i, error) < 0) continue;
        if (error.code == error292) return VendorError292;
        if (error.code == error293) return VendorError293;
    }
    return VendorNotAccepted;
}

// --- the payments of a send

// They stay locked until they are marked, so that nobody voids or changes one in between.
class Batch {
public:
    // Leaves the payment out if it no longer waits or another user has locked it. Returns false if it is unreadable or
    // incomplete.
    bool Add(std::uint32_t record) {
        const ReadWatch reads;
        auto payment = OpenPayment(record, "SUCCEEDED ( ret ) && pTrans != NULL");
        if (!payment) return false;
        if (!payment->AcquireWriteLock()) {
            m_anyLocked = true;
            return !reads.Failed();
        }
        // Since the list was made, the payment may have been sent, voided, or turned into a paper check.
        if (!payment->GetVendorDirectDeposit() || payment->GetDirectDepositStatus() != VendorDepositToSend) return true;
        const std::optional<IPaymentInfoAdapter> info = PaymentInfoOf(*payment);
        if (!info) return false;
        request.Add(*info);
        records.push_back(record);
        total = BalAdd(total, BalAbs(payment->GetAmount()));
        if (payment->GetPayrollEverSent() == NeverSent) m_neverPosted.push_back(record);
        m_locked.push_back(std::move(payment));
        return true;
    }
    // The result of a send for which no payment is left.
    HRESULT ResultIfEmpty() const { return m_anyLocked ? E_FAIL : S_OK; }

    // Marks all or none: a payment that was posted without its mark could become too old and then be paid twice.
    bool MarkPosted() {
        RollbackOnExit marks;
        const bool marked = marks && StoreTransMarks(m_neverPosted, SentUnanswered) == m_neverPosted.size();
        if (!marked || !marks.Commit()) return false;
        m_locked.clear();
        return true;
    }
    // The service refused the request, so it has only what an earlier post may have delivered. A mark that cannot be
    // removed does no harm: the payment is sent again.
    void RemoveMarks() const {
        for (const std::uint32_t record : m_neverPosted) {
            const auto payment = OpenPayment(record, openCheck);
            if (!payment) continue;
            const WriteLockGuard lock(*payment);
            if (lock && payment->SetPayrollEverSent(NeverSent) >= 0) payment->Save();
        }
    }

    IPaymentInfoListAdapter request;
    VendorPaymentHandler::Records records;
    BalType total = refBalEmptyDollar;

private:
    std::vector<std::unique_ptr<CTransaction>> m_locked;
    VendorPaymentHandler::Records m_neverPosted;
    bool m_anyLocked = false;
};

// --- booking a response

using Guids = std::set<std::string>;

bool Collect(const ITransactionGuidListAdapter& list, Guids& guids) {
    for (std::int32_t i = 0; i < list.GetCount(); ++i) {
        std::string guid;
        if (list.Item(i, guid) < 0) return false;
        guids.insert(guid);
    }
    return true;
}

struct FeeTotals {
    BalType& fees;
    BalType& salesTax;
    BalType withoutCheck = refBalEmptyDollar; // the part of both for which no check was written
};

// Asks for the account that a new fee check needs. Other users wait during the booking, so this comes before it.
// Returns false if a read or a write failed.
bool PrepareFees(const IFeeTransactionListAdapter& entries) {
    const ReadWatch reads;
    bool isNew = false;
    for (std::int32_t i = 0; i < entries.GetCount(); ++i) {
        IFeeTransactionAdapter fee;
        if (entries.Item(i, fee) >= 0 && !fee.fundsNotRecovered)
            isNew = isNew || !DD4VFeeManager::FindMatchingFeeTxn(fee.reference);
    }
    return !reads.Failed() && (!isNew || DD4VFeeManager::AskForMissingAccount());
}

bool BookFees(const IFeeTransactionListAdapter& entries, Guids& notRecovered, FeeTotals& totals) {
    for (std::int32_t i = 0; i < entries.GetCount(); ++i) {
        IFeeTransactionAdapter fee;
        if (entries.Item(i, fee) < 0) return false;
        if (fee.fundsNotRecovered) {
            if (!Collect(fee.guids, notRecovered)) return false;
            continue;
        }
        totals.fees = BalAdd(totals.fees, fee.amount);
        totals.salesTax = BalAdd(totals.salesTax, fee.salesTax);
        const auto deposits = static_cast<std::int16_t>(fee.depositCount);
        const HRESULT result =
            DD4VFeeManager::RecordFeeTxn(fee.reference, fee.date, fee.amount, fee.salesTax, fee.type, deposits);
        if (result < 0) return false;
        if (result == S_FALSE) totals.withoutCheck = BalAdd(totals.withoutCheck, BalAdd(fee.amount, fee.salesTax));
    }
    return true;
}

void WarnOfFeeWithoutCheck(BalType amount) {
    const std::string warning = ParamString(
        "The payroll service charges a fee of %1 for your vendor payments. No check was written for it, "
        "because an account or the payee is missing. Make sure that the fee is entered once.",
        Money2Str(amount));
    VXWarnMsgO({HERE}, warning);
}

// A payment that another user has locked keeps waiting, and so does a void that was made during the send.
bool MarkSent(CTransaction& payment, VendorDepositStatus waiting, Guids& notRecovered) {
    const WriteLockGuard lock(payment);
    if (!lock || payment.GetDirectDepositStatus() != waiting) return true;
    const bool lost = notRecovered.erase(payment.GetDirectDepositGuid().str()) != 0;
    if (lost && payment.SetMemo("VOID: Direct Deposit funds not recovered") < 0) return false;
    return payment.SetDirectDepositStatus(VendorDepositSent) >= 0 && payment.Save() >= 0;
}

HRESULT Book(const VendorPaymentHandler::Records& payments, VendorDepositStatus waiting,
             const IFeeTransactionListAdapter& entries, FeeTotals& totals) {
    if (!PrepareFees(entries)) return VendorBookingFailed;
    RollbackOnExit transaction;
    const WithoutLockAssertions unasserted;
    Guids notRecovered;
    if (!transaction || !BookFees(entries, notRecovered, totals)) return VendorBookingFailed;
    for (const std::uint32_t record : payments) {
        const auto payment = OpenPayment(record, openCheck);
        if (!payment) return VendorNotCommitted;
        if (!MarkSent(*payment, waiting, notRecovered)) return VendorBookingFailed;
    }
    return transaction.Commit() ? S_OK : VendorNotCommitted;
}

} // namespace

VendorPaymentHandler::VendorPaymentHandler() : m_url(EmployeeManagement::ServicesGuide::GetDDeposit4VendorUrl()) {
    if (!m_url.empty()) return;
    if (const std::string host = AddressSetting("BillPaymentHost"); !host.empty())
        m_url = "https://" + host + defaultPath;
}

HRESULT VendorPaymentHandler::FillSenderInfo(ISenderInfoAdapter& sender) const {
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    if (!record) return E_FAIL;
    Util::TString version;
    PSGetAppVerString(version, true);
    sender.userId = record->GetEsWendraUserID();
    sender.pin = GetSessionPin().c_str();
    sender.legalName = Util::TString(PrefGetPrefHandle()->GetLegalName()).str();
    sender.productName = ResourceText(text::ProductName).str();
    sender.applicationVersion = version.str();
    return S_OK;
}

HRESULT VendorPaymentHandler::SendVendorPaymentsToPSP(const ISenderInfoAdapter& sender, const Records& payments,
                                                      BalType& fees, BalType& salesTax) {
    m_accepted = {};
    if (payments.empty()) return S_OK;
    ShowProgress(text::ProgressSending, collecting);
    Batch batch;
    if (!std::ranges::all_of(payments, [&](std::uint32_t record) { return batch.Add(record); })) return E_FAIL;
    if (batch.records.empty()) return batch.ResultIfEmpty();
    if (!batch.MarkPosted()) return E_FAIL;

    IVendorPaymentTransactionResponseAdapter response;
    const auto send = [&](const auto& service) { return service.SendPaymentToVendor(sender, batch.request, response); };
    if (!CallService(m_url, send) || !response.GetIVendorPaymentTransactionResponsePtr()) return VendorNoResponse;
    if (response.success == 0) {
        batch.RemoveMarks();
        return ResultOfRefusal(response.errors);
    }
    m_accepted = {batch.records.size(), batch.total};
    return HandleResponse(batch.records, VendorDepositToSend, response.fees, fees, salesTax);
}

HRESULT VendorPaymentHandler::VoidVendorPayments(const ISenderInfoAdapter& sender, const Records& payments) const {
    if (payments.empty()) return S_OK;
    ShowProgress(text::ProgressSending, collecting);
    ITransactionGuidListAdapter guids;
    Records sent;
    for (const std::uint32_t record : payments) {
        const auto payment = OpenPayment(record, openCheck);
        if (!payment) return E_FAIL;
        if (payment->GetDirectDepositStatus() != VendorDepositVoidToSend) continue; // another user has reported it
        guids.Add(payment->GetDirectDepositGuid().str());
        sent.push_back(record);
    }
    if (sent.empty()) return S_OK;

    IVoidVendorPaymentTransactionResponseAdapter response;
    const auto send = [&](const auto& service) { return service.VoidVendorPayment(sender, guids, response); };
    if (!CallService(m_url, send) || !response.GetIVoidVendorPaymentTransactionResponsePtr()) return VendorNoResponse;
    if (response.success == 0) return VendorNotAccepted;
    BalType fees = refBalEmptyDollar, salesTax = refBalEmptyDollar;
    return HandleResponse(sent, VendorDepositVoidToSend, response.fees, fees, salesTax);
}

HRESULT VendorPaymentHandler::HandleResponse(const Records& payments, VendorDepositStatus waiting,
                                             const IFeeTransactionListAdapter& entries, BalType& fees,
                                             BalType& salesTax) {
    ShowProgress(text::ProgressProcessing, booking);
    FeeTotals totals{fees, salesTax};
    const HRESULT result = Book(payments, waiting, entries, totals);
    ShowProgress(text::ProgressProcessing, booked);
    if (result >= 0 && totals.withoutCheck.IsNonZero()) WarnOfFeeWithoutCheck(totals.withoutCheck);
    return result;
}
