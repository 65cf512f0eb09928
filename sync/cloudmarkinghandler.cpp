#include "sync/cloudmarkinghandler.h"

#include "foundation/payrolltracking.h"
#include "host/corekit/log.h"
#include "sync/nonddhelper.h"
#include "sync/paycheckmarking.h"

#include <string>
#include <utility>

namespace EmployeeManagement {

using Util::Status;

namespace {

constexpr MarkingPurpose purpose{"cloud upload", "cloud upload"};

Status CreateNoActionRequiredResult(Log::Place place = {}) {
    return LoggedStatus(
        Status::NoActionRequired, "Current feature status does not demand that paychecks be sent.", place);
}

// These lines let support find out why a paycheck was never uploaded to the cloud.
void TrackNotMarked(const char* eventType) {
    const std::string event = std::string("Event=Payroll_OTS_Fix, EventType=") + eventType;
    TrackPayrollEvent(payrollCategory, event + "_Mark_For_Cloud, Status=NotMarked");
}

Status WrongDate(const char* eventType, Log::Place place = {}) {
    TrackNotMarked(eventType);
    return LoggedStatus(
        Status::NothingToDo,
        "Paycheck being marked has date that does not conform to business rules; it does not need to be "
        "marked.",
        place);
}

} // namespace

using Handler = CloudMarkingHandler;

Handler::CloudMarkingHandler(std::unique_ptr<ISubscriptionDrivenBehaviors> behaviors,
                             std::unique_ptr<IPayrollServerPreferences> preferences,
                             std::unique_ptr<IDeletedItemsLog> deletedItems,
                             std::unique_ptr<IPreferencesDrivenBehaviors> preferenceBehaviors, bool markAlways)
    : m_subscriptionBehaviors(std::move(behaviors)),
      m_serverPreferences(std::move(preferences)),
      m_deletedItemsLog(std::move(deletedItems)),
      m_preferencesBehaviors(std::move(preferenceBehaviors)),
      m_markAlways(markAlways || !NonDDHelper::GetInstance().GetNonDDEligibilityStatus()) {}

std::unique_ptr<Handler> CreateCloudMarkingHandler(bool markAlways) {
    return std::make_unique<Handler>(
        std::make_unique<SubscriptionDrivenBehaviors>(),
        std::unique_ptr<IPayrollServerPreferences>(PreferencesFactory::GetPayrollServerPreferences()),
        std::make_unique<CWendraDeletedItemsLog>(), std::make_unique<PreferencesDrivenBehaviors>(), markAlways);
}

bool Handler::MustTrack() const { return m_markAlways || m_subscriptionBehaviors->MustTrackPaychecksForCloudUpload(); }

// --- saved

Status Handler::ProcessSavedPaycheck(IPayrollTransaction& paycheck) {
    if (const auto refused = WhyNotMarkable(paycheck)) return *refused;
    if (IsVoidOrBeingVoided(paycheck)) {
        if (paycheck.GetRecNum() != 0) return ProcessVoidedPaycheck(paycheck);
        return StatusWithReason(
            Status::NothingToDo, "This transaction is new and void. It does not need to be marked for cloud upload.");
    }
    if (m_preferencesBehaviors->IsOnlinePayrollServiceInfoReset()) ProcessPaycheckAsMod(paycheck);
    if (paycheck.GetOnlineState() == ONLINE_TO_SEND) {
        return StatusWithReason(Status::NothingToDo, "Paycheck is already marked to be sent.");
    }
    return IsNewPaycheck(paycheck) ? ProcessNewPaycheck(paycheck) : ProcessExistingPaycheck(paycheck);
}

Status Handler::ProcessNewPaycheck(IPayrollTransaction& paycheck) {
    if (!MustTrack()) return CreateNoActionRequiredResult();
    if (!IsWithinUploadedYears(paycheck.GetDate())) return WrongDate("NewPC");
    return PaycheckMarking(paycheck, *m_serverPreferences, purpose)
        .Mark(
            " --> New paycheck for %s on %s marked to be sent for %s.", " --> New paycheck for %s on %s has PSID %lu.");
}

Status Handler::ProcessExistingPaycheck(IPayrollTransaction& paycheck) {
    if (!MustTrack()) return CreateNoActionRequiredResult();
    PaycheckMarking marking(paycheck, *m_serverPreferences, purpose);
    marking.LogPaycheck(Util::LogDetail, "Checking if existing paycheck for %s on %s should be marked for %s...");
    if (!IsWithinUploadedYears(paycheck.GetDate())) return WrongDate("EditPC");
    return marking.Mark(" --> Existing paycheck for %s on %s marked to be sent for %s.",
                        " --> Existing paycheck for %s on %s has PSID %lu.");
}

// After a support reset the service may still have the paycheck.
Status Handler::ProcessPaycheckAsMod(IPayrollTransaction& paycheck) {
    if (!MustTrack()) return CreateNoActionRequiredResult();
    paycheck.SetSendAsModification(true);
    PaycheckMarking(paycheck, *m_serverPreferences, purpose)
        .LogPaycheck(Util::LogInformation, " --> New paycheck for %s on %s marked to be sent for %s.");
    return Status::Done;
}

Status Handler::ProcessVoidedPaycheck(IPayrollTransaction& paycheck) {
    if (!MustTrack()) return CreateNoActionRequiredResult();
    return PaycheckMarking(paycheck, *m_serverPreferences, purpose).MarkVoided([&] {
        const bool conforms = IsWithinUploadedYears(paycheck.GetDate());
        if (!conforms) TrackNotMarked("VoidedPC");
        return conforms;
    });
}

Status Handler::UnmarkSavedPaycheck(IPayrollTransaction& paycheck) {
    if (const auto refused = WhyNotMarkable(paycheck)) return *refused;
    if (IsVoidOrBeingVoided(paycheck)) {
        if (!paycheck.HasOldTransactionData() || paycheck.GetOldOnlineState() != ONLINE_TO_SEND ||
            paycheck.WasOldEverSent()) {
            return StatusWithReason(
                Status::NothingToDo, "Old data not available for voided transaction. We don't need to do anything.");
        }
        paycheck.SetOnlineState(ONLINE_NOT_TO_SEND);
        return Status::Done;
    }
    if (paycheck.GetOnlineState() != ONLINE_TO_SEND) {
        return StatusWithReason(Status::NothingToDo, "Paycheck is already not marked to be sent.");
    }
    if (paycheck.IsSentUnanswered()) {
        return StatusWithReason(
            Status::NothingToDo, "Paycheck was sent without an answer; it stays marked to be sent.");
    }
    paycheck.SetOnlineState(paycheck.IsEverAccepted() ? ONLINE_SENT : ONLINE_NOT_TO_SEND);
    PaycheckMarking(paycheck, *m_serverPreferences, purpose)
        .LogPaycheck(
            Util::LogInformation, " --> Existing paycheck for %s on %s un-marked and will not be sent for %s.");
    return Status::Done;
}

// --- deleted

Status Handler::ProcessDeletedPaycheck(IPayrollTransaction& paycheck) {
    if (!MustTrack()) return CreateNoActionRequiredResult();
    if (paycheck.GetViewType() != TVIEW_PAYCHECK) return NoDeletedPaycheck(paycheck);
    if (!paycheck.IsEverAccepted()) {
        return LoggedStatus(
            Status::NothingToDo, "No cloud tracking required; paycheck was never accepted by the payroll server.");
    }
    const PaycheckMarking marking(paycheck, *m_serverPreferences, purpose);
    Status recorded = marking.RecordDeleted(*m_deletedItemsLog, Util::LogError);
    if (recorded.Succeeded()) {
        recorded.SetMessage("Deleted paycheck with WendraTxnId=%psid% was successfully tracked for cloud upload.");
        recorded.SetAttribute("psid", paycheck.GetPayrollServiceID());
    }
    return recorded;
}

} // namespace EmployeeManagement
