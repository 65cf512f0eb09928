#include "app/host/sendcenter.h"

#include "app/host/unrecordedpayroll.h"
#include "efile/vendordatarequestsummary.h"
#include "exchange/ofxqueue.h"
#include "exchange/onlinepayroll.h"
#include "exchange/payrolldatarequestsummary.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "exchange/payrollwarningmessagehandler.h"
#include "host/corekit/text.h"
#include "host/filingbridge/payrolllock.h"
#include "host/ofxmodel/objects.h"
#include "host/windows/messagequeue.h"
#include "service/behaviours.h"
#include "service/ddsendhelper.h"
#include "sync/employeemodfordobsync.h"
#include "sync/historicalpaychecksmarking.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace host {
namespace {

PaychecksAtService PaychecksIn(const CPayrollUpdateResponseSummary& update) {
    PaychecksAtService paychecks;
    const OEPayrollUpdateData* const data = update.GetUpdateData();
    for (std::uint32_t i = 0; data && i < data->GetNumPayCheckMod(); ++i) {
        const OEPayCheck& paycheck = *data->GetPayCheckMod(i);
        paychecks[std::string(paycheck.GetVXUniqueID().View())] = paycheck.GetVoid();
    }
    return paychecks;
}

class SendCenter final : public COnlinePayroll {
public:
    explicit SendCenter(std::function<void(const SendReport::Text&)> show = {}) : m_show(std::move(show)) {}

    // Does not prompt the user.
    bool HasPayroll() {
        if (!AddQueueItems(nullptr)) return true; // not known to be empty; the send reports the failure
        return SummaryHasPayroll();
    }

    SendReport Run(bool (*isCancelled)()) {
        if (!Init(0)) return {.heldBack = WhyNotOpened()};
        const bool cancelled = isCancelled && isCancelled();
        if (IsTooLate()) m_report.heldBack = HeldBack::TooLate; // vendor payments are sent without the payroll
        else if (cancelled) m_report.heldBack = HeldBack::Cancelled;
        if (cancelled || (IsTooLate() && !SendsVendorPayments())) return m_report;
        for (const ItemType type : {COnlineSendManager::PayrollUpdate, COnlineSendManager::PayrollData}) {
            if (!SummaryOf(type)) continue; // no summary to show
            const std::string summary = type == COnlineSendManager::PayrollData ? Heading() : GetRequestSummary(type);
            Add(m_report.requests, {summary, GetRequestDetail(type), SendReport::Text::Request});
        }
        const bool uploads = !HasOnlyVendorPayments(); // an empty upload would be confirmed as a payroll of 0.00
        EnableRequest(COnlineSendManager::PayrollData, uploads);
        const bool good = GoOnline(); // also false if only a vendor payment could not be booked
        // A completed request is dequeued.
        m_report.sent = uploads ? PSStatusLog::IsStatusOK(GetStatusLog().GetErrorCode()) &&
                                      !GetItemOfType(COnlineSendManager::PayrollData)
                                : good;
        return Finished();
    }

    SendReport RunUpdate() {
        // Init is left out, since it asks about the funds and dates of the payroll.
        if (!AddQueueItems(nullptr)) return {.heldBack = HeldBack::NotPrepared};
        COnlineFeatureSendStatus::Init(); // a direct deposit that is too old has switched the exchange off
        const bool applied = GoOnline() && !GetItemOfType(COnlineSendManager::PayrollUpdate);
        m_report.updated = applied && m_unrecordedIsStored;
        if (applied && !m_unrecordedIsStored) m_report.heldBack = HeldBack::NotPrepared;
        return Finished();
    }

    // The response texts are available only during this call.
    bool OnResponseDataChanged(ItemType group, ItemType detail, std::int16_t index) override {
        if (detail == COnlineSendManager::PayrollUpdate && index == 0) {
            const auto response = GetItemOfType(group)->GetResponseSummary();
            const auto& update = static_cast<const CPayrollUpdateResponseSummary&>(*response);
            m_unrecordedIsStored = StoreUnrecordedPayroll(update, m_report.lacksPayroll);
            m_report.reported = PaychecksIn(update);
        }
        const std::string summary = GetResponseSummary(group, detail, index);
        if (summary.empty()) return false;
        const std::string text = GetResponseDetail(group, detail, index);
        if (detail == COnlineSendManager::ServerWarning) {
            m_report.warnings.push_back({summary, text});
            return true;
        }
        const auto kind =
            detail == COnlineSendManager::PayrollData ? SendReport::Text::Confirmation : SendReport::Text::Other;
        // The line about tax rates comes with every update, also when no rate has changed.
        if (detail != COnlineSendManager::TaxRateUpdates || !text.empty())
            Add(m_report.responses, {summary, text, kind});
        return true;
    }
    void OnVendorResponse(const Util::TString& title, const Util::TString& report) override {
        Add(m_report.responses, {title, report, SendReport::Text::VendorConfirmation});
    }

private:
    SendReport Finished() {
        m_report.status = GetStatusLog().GetErrorCode();
        m_report.vendorsEnded = GetStatusLog().GetVendorErrorCode() == PSStatVendorRefusal292;
        m_report.message = GetStatusLog().GetMessage();
        m_report.mustClose = GetForcefullyCloseSendCenter();
        return m_report;
    }

    std::shared_ptr<CWendraSummaryData> SummaryOf(ItemType type) const {
        COfxQueueItem* const item = GetItemOfType(type);
        return item ? item->GetRequestSummary() : nullptr;
    }

    bool SummaryHasPayroll() const {
        const auto waits = SummaryOf(COnlineSendManager::PayrollData);
        return waits && (waits->GetNewPaycheckCount() != 0 || waits->GetVoidedPaycheckCount() != 0 ||
                         waits->GetModifiedPaycheckCount() != 0 || waits->GetDeletedPaycheckCount() != 0 ||
                         waits->HasOtherChanges());
    }

    // Also true if they are held back.
    bool HasOnlyVendorPayments() const {
        const auto waits = SummaryOf(COnlineSendManager::PayrollData);
        if (!waits || SummaryHasPayroll()) return false;
        const VendorDataRequestSummary& vendors = waits->GetVendorRequestSummary();
        return vendors.GetUnsentCount() != 0 || vendors.GetVoidedCount() != 0 || vendors.HasTooOldPayments();
    }

    // The library's default line ignores vendor payments, and calls every paycheck of a direct deposit transfer a
    // direct deposit, also the checks that are uploaded with it.
    std::string Heading() {
        constexpr ItemType data = COnlineSendManager::PayrollData;
        const auto line = [this](SummaryLineType type) { return std::string(GetRequestSummary(data, type)); };
        if ((HasOnlyVendorPayments() || IsTooLate()) && SendsVendorPayments())
            return line(SummaryLineVendorPayments) + "...";
        const auto waits = std::static_pointer_cast<CPayrollDataRequestSummary>(SummaryOf(data));
        if (!waits->IsDirectDepositTransfer() || !COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter() ||
            waits->GetDirectDepositPaycheckCount() == waits->GetNewPaycheckCount()) {
            return GetRequestSummary(data);
        }
        const std::string deposits = line(SummaryLineDirectDeposit);
        return line(SummaryLinePaychecks) + (deposits.empty() ? "" : "; " + deposits) + "...";
    }

    // Returns true if the user declined to send late, or a direct deposit is too old.
    bool IsTooLate() const {
        if (COnlineFeatureSendStatus::GetShowDDAndUsageDataInSendCenter()) return false;
        const auto waits =
            std::static_pointer_cast<CPayrollDataRequestSummary>(SummaryOf(COnlineSendManager::PayrollData));
        return waits && (waits->HasLateDirectDeposit() || waits->HasDirectDepositBeforeWarningCutoff() ||
                         waits->HasTaxesBeforeWarningCutoff());
    }

    bool SendsVendorPayments() const {
        const auto waits = SummaryOf(COnlineSendManager::PayrollData);
        if (!waits || !COnlineFeatureSendStatus::GetShowDD4VInSendCenter()) return false;
        const VendorDataRequestSummary& vendors = waits->GetVendorRequestSummary();
        return vendors.GetUnsentCount() != 0 || vendors.GetVoidedCount() != 0;
    }

    // When payroll and vendor payments are both late, one question covers them. If it is declined, Init fails, unless
    // the void of a vendor payment waits.
    HeldBack WhyNotOpened() const {
        const auto waits =
            std::static_pointer_cast<CPayrollDataRequestSummary>(SummaryOf(COnlineSendManager::PayrollData));
        const bool bothLate = waits && waits->GetVendorRequestSummary().HasLatePayments() &&
                              (waits->HasDirectDepositBeforeWarningCutoff() || waits->HasTaxesBeforeWarningCutoff());
        return bothLate || IsTooLate() ? HeldBack::TooLate : HeldBack::NotPrepared;
    }

    void Add(std::vector<SendReport::Text>& texts, SendReport::Text text) {
        if (m_show) m_show(text);
        texts.push_back(std::move(text));
    }

    SendReport m_report;
    bool m_unrecordedIsStored = true; // false if the update's response could not be evaluated
    std::function<void(const SendReport::Text&)> m_show;
};

// Marks other pending data so that it is sent too.
void MarkPendingData() {
    PaycheckManagement::EmployeeModForDOBSync::PrepareDataForEmployeeMod();
    DDSendHelper::ForceMarkPayrollEntities();
    PaycheckManagement::HistoricalPaychecksMarking::PrepareHistoricalPaychecksForCloudUpload();
}

// The title is plain text, the body HTML.
void ShowWarning(const SendReport::Text& warning) {
    const std::string html = "<h3>" + Util::XMLEncode(warning.summary).str() + "</h3>" + warning.detail;
    PayrollWarningMessageHandler::ShowMessage(Util::XMLEncode(html));
    MessageQueue::RunWaiting(); // the window appears before the next warning replaces its content
}

// Tells the user if the lock is refused. That also happens without another user, if the lock file is unusable.
HeldBack BeginExchange(VXPLock& lock) {
    LockReturnInfoType refusal;
    if (lock.LockFeature(&refusal, /*warnUser=*/true))
        return PrepareForUnrecordedPayroll() ? HeldBack::No : HeldBack::NotPrepared;
    return refusal.lockStatus == RECORD_IN_USE ? HeldBack::OtherUser : HeldBack::NotPrepared;
}

} // namespace

bool PayrollWaits() { return SendCenter().HasPayroll(); }

void MarkNextBatches() {
    VXPLock lock;
    if (lock.LockFeature(nullptr, false)) MarkPendingData();
}

SendReport SendPayroll(std::function<void(const SendReport::Text&)> show, bool (*isCancelled)()) {
    VXPLock lock; // blocks other users' sends until this one ends
    if (const HeldBack reason = BeginExchange(lock); reason != HeldBack::No) return {.heldBack = reason};
    MarkPendingData();
    // The destructor frees the queue and the record locks.
    const SendReport report = SendCenter(std::move(show)).Run(isCancelled);
    lock.UnlockFeature();
    std::ranges::for_each(report.warnings, ShowWarning);
    return report;
}

SendReport GetUpdate(std::function<void(const SendReport::Text&)> show) {
    VXPLock lock;
    if (const HeldBack reason = BeginExchange(lock); reason != HeldBack::No) return {.heldBack = reason};
    return SendCenter(std::move(show)).RunUpdate();
}

} // namespace host
