#include "exchange/pssessionsend.h"

#include "exchange/olsmessagehandler.h"
#include "exchange/onlinesendmanager.h"
#include "exchange/pspalvosession.h"
#include "exchange/psqueue.h"
#include "foundation/addresses.h"
#include "foundation/payrolltracking.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/corekit/remoteconfig.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/switches.h"
#include "host/small/remotesession.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"
#include "resources/texts/status.h"
#include "service/behaviours.h"
#include "service/cloudbridge.h"
#include "service/payrollstatus.h"
#include "service/sessionpin.h"
#include "service/validate.h"
#include "service/waitingpaychecks.h"
#include "sync/nonddhelper.h"
#include "sync/psmanage.h"

#include <string.h>
#include <utility>

namespace {

constexpr std::uint32_t stepUpCategory = 242;
constexpr char stepUpFlow[] = "RUNPAYROLL";
constexpr char stepUpFeature[] = "PAYROLLKYBMFA";

bool showStepUp = false; // set before the send, cleared after it

// Clears the session PIN at the end of a scope, because a PIN is valid for one send only.
class PinForThisSend {
public:
    PinForThisSend() = default;
    ~PinForThisSend() { SetSessionPin(""); }
    PinForThisSend(const PinForThisSend&) = delete;
    PinForThisSend& operator=(const PinForThisSend&) = delete;
};

// Returns false if the user gave no PIN.
bool AskForPin(COLSMessageHandler* handler) {
    char pin[maxPinLength + 1] = {};
    const bool given = COnlineSendManager::GetPinFromHandler(handler, pin, maxPinLength);
    pin[maxPinLength] = '\0';
    if (given) SetSessionPin(pin);
    explicit_bzero(pin, sizeof pin);
    return given;
}

void SetUpProgressForm(COLSMessageHandler& handler, PSSessionBase& session) {
    std::uint8_t hidden = 0;
    std::int64_t delay = 0;
    COLSMessage message(OLSMessage::GetProgressDialogSettings);
    message.AddParam(OLSParam::ProgressHidden, &hidden);
    message.AddParam(OLSParam::HiddenSeconds, &delay);
    handler.HandleMessage(&message);
    session.SetProgressDialogHidden(hidden);
    session.SetDelayWaitTime(delay);
    if (hidden) session.DisableMsgDisplay();
}

// Shows the host's page about moving to another product. Returns false if the user took up the offer.
bool OfferPlatformMove() {
    const auto& switches = KillSwitchHelper::getInstance();
    if (switches.GetKeyValueFromIniOrDCE("PayrollLegacyToOrvanta", "EnabledInSendCenter") == "0") return true;
    CArguments arguments;
    arguments.PutString("trackingcode", "L2OMSendAll");
    arguments.PutString("src", "PayrollRun");
    return ExecuteCommand({"vxw:ltooplugin", arguments}) == 1;
}

bool TakesPartInNonDDSync() { return NonDDHelper::GetInstance().GetNonDDEligibilityStatus(); }

bool IsStepUpValueOn(const char* key) {
    std::string value;
    FileSystem::DCE::GetValue(stepUpFeature, stepUpFlow, key, value);
    return value == "1";
}

std::string StepUpPage() { // "" when no host is set
    const std::string host = AddressSetting("StepUpHost");
    return host.empty() ? "" : "https://" + host + "/http.halvern/KYBMFA/RunPayrollKYBMFA.html?";
}

} // namespace

// --- one session

bool COfxPayrollQueue::PSSessionSendRequest(PSStatusLog& log) {
    const PinForThisSend pin;
    // Its rollback would also undo the record of what the service has paid. A recovery pays nothing.
    if (IsInTransaction() && !m_serviceManager->m_bDisasterRecovery) {
        log.SetStatus(PSStepBuildRequest, PSKindExchange, PSStatNotPrepared);
        return Log::CheckFailed("!IsInTransaction()");
    }
    if (!OLPayrollCheckICConnection(ConnectIfOffline)) return false;
    PayrollKYBMFA::InitializeShowMFAForTrxType(m_type);
    COLSMessageHandler* const handler = GetMessageHandler();
    if (GetSessionPin().IsEmpty() && !AskForPin(handler)) return false;

    m_accessDate = GetSystemDate();
    GetPPayrollDynPrefs()->SetPayrollAccessDate(m_accessDate);
    PrefsWriteAll(PrefGroupOnline);

    PSPalvoSession session(this);
    if (handler) SetUpProgressForm(*handler, session);
    const bool good = session.StartStatusDialog(!TakesPartInNonDDSync());
    log = session.GetPayStatusObj();

    if (!OfferPlatformMove()) showStepUp = false;
    OpenPluginForKYBMFAAfterPayrollRun(&log);
    return good;
}

bool COfxPayrollQueue::IsEmptyForSend() const {
    if (GetItems().empty()) return true;
    return Log::CheckFailed("this->GetQueueItemCount() == 0");
}

bool COfxPayrollQueue::PSSendEnrollRequest(applyWizardData* data) {
    if (!IsEmptyForSend() || AddPayrollEnrollQueueItem(data) == noIndex) return false;
    PSStatusLog log;
    return PSSessionSendRequest(log);
}

bool COfxPayrollQueue::PSSendUpdateAndDataRequests(bool warnDates, bool warnTotals, bool updateFlag1, bool updateFlag2,
                                                   bool taxReady, DateType32 asOf) {
    if (!IsEmptyForSend() || AddPayrollUpdateQueueItem(NormalUpdate) == noIndex) return false;
    COfxQueueItem* const data = GetItem(AddPayrollDataQueueItem(warnDates, warnTotals, taxReady, asOf));
    if (!data) return false;
    data->SetState(REQUEST_PENDING);
    m_serviceManager->m_bUpdateFlag1 = updateFlag1;
    m_serviceManager->m_bUpdateFlag2 = updateFlag2;
    PSStatusLog log;
    return PSSessionSendRequest(log);
}

bool COfxPayrollQueue::PSSendUpdateRequestOnly(bool quiet, bool longTimeout, bool disasterRecovery) {
    if (!IsEmptyForSend()) return false;
    const ReadWatch reads;
    // To a company without an account, the service would call the PIN wrong.
    if (!disasterRecovery && !HasPSUserID() &&
        !EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadPayrollData()) {
        if (!reads.Failed()) VXInfoMsgO({HERE}, ResourceText(text::NoPayrollService));
        return false;
    }
    if (AddPayrollUpdateQueueItem(QuietUpdate) == noIndex) {
        Log::CheckFailed("item != ULISTITEMID_NULL");
        return false;
    }
    if (quiet) m_serviceManager->m_bUpdateFlag1 = 1;
    m_serviceManager->m_bDisasterRecovery = disasterRecovery;
    if (longTimeout) SetLongTimeout(true);
    PSStatusLog log;
    return PSSessionSendRequest(log);
}

// --- the second proof of identity

void COfxPayrollQueue::OpenPluginForKYBMFAAfterPayrollRun(const PSStatusLog* log) {
    bool shown = false;
    try {
        shown = OpenPluginForKYBMFAAfterPayrollRunHelper(log);
    } catch (...) {
        Log::Error("OpenPluginForKYBMFAAfterPayrollRunHelper is throwing exception.");
    }
    showStepUp = false;
    if (shown || log->GetErrorCode() != PSStatSuccess || TakesPartInNonDDSync()) return;
    // With multi-factor sign-in, ShowStatusMessage skips the success message, so it is shown here instead.
    if (log->GetMsgDisplayLevel() < PSShowAll || !PayrollStatus::CheckIfPayrollKYBMFAIsEnabled()) return;
    VXInfoMsgO({HERE}, ResourceText(text::ExchangeComplete));
    Log::Trace("Condition to show the MFA plugin didn't satisfy.");
}

bool COfxPayrollQueue::OpenPluginForKYBMFAAfterPayrollRunHelper(const PSStatusLog* log) {
    if (!showStepUp || log->GetErrorCode() != PSStatSuccess) return false;
    bool launched = false;
    try {
        TrackPayrollEvent(stepUpCategory, "PayrollKYBMFA: Launching the KYB MFA plugin after running payroll.");
        _bstr_t page, plugIn, context;
        bool flag = false;
        if (!PayrollKYBMFA::GetPlugInContextForPayroll(page, plugIn, flag, context)) return false;
        const Util::TString name = plugIn.length() ? static_cast<const char*>(plugIn) : "OnDemandOTPPlugin";
        CallBridge<bool(Util::TString, Util::TString, _bstr_t, _bstr_t, bool)>(
            "performPluginStepUp", [&](const auto& entry) { launched = entry(stepUpFlow, name, page, context, flag); });
    } catch (...) {
        Log::Error("OpenPluginForKYBMFAAfterPayrollRun: Error occured in function.");
        return false;
    }
    if (launched) {
        TrackPayrollEvent(stepUpCategory, "PayrollKYBMFA: Successfully launched the KYB MFA plugin");
        TrackPayrollEvent(stepUpCategory, "TRUE");
    } else {
        Log::Trace("OpenPluginForKYBMFAAfterPayrollRun: performPluginStepUp call returned false.");
    }
    return launched;
}

void PayrollKYBMFA::InitializeShowMFAForTrxType(PayrollServiceTransferType type) {
    showStepUp = false;
    try {
        if (!CheckIfTheRunPayrollWithKYBMFAIsEnabled() || type != DirectDepositTransfer) return;
        showStepUp = ExistPaychecksToSend() || OverridePaycheckExistence();
    } catch (...) {
        Log::Error("Exception occured in PayrollKYBMFA::InitializeShowMFAForTrxType");
    }
}

bool PayrollKYBMFA::CheckIfTheRunPayrollWithKYBMFAIsEnabled() {
    try {
        return PayrollStatus::CheckIfPayrollKYBMFAIsEnabled() && IsStepUpValueOn("ENABLED");
    } catch (...) {
        Log::Error("CheckIfTheRunPayrollWithKYBMFAIsEnabled from payrollKYBMFA failed to execute.");
        return false;
    }
}

bool PayrollKYBMFA::OverridePaycheckExistence() {
    try {
        return IsStepUpValueOn("OVERRIDEPAYCHECKEXISTENCE");
    } catch (...) {
        Log::Error("OverridePaycheckExistence from payrollKYBMFA failed to execute.");
        return false;
    }
}

bool PayrollKYBMFA::GetPlugInContextForPayroll(_bstr_t& page, _bstr_t& plugIn, bool& flag, _bstr_t& context) {
    using Text = Util::TString;
    bool found = false;
    try {
        CallBridge<bool(_bstr_t&, _bstr_t&, _bstr_t&, Text, Text, Text, Text, Text, bool&)>(
            "GetPluginContext", [&](const auto& entry) {
                found = entry(page, plugIn, context, stepUpFeature, ",\"OfferingRoles\" : \"Payroll_Manager\"",
                              stepUpFlow, "", "Halvern.dvn.vexley-win-us", flag);
            });
    } catch (...) {
        Log::Error("GetPlugInContextForPayroll: failed to execute");
        return false;
    }
    if (found && page.length() == 0) page = StepUpPage();
    if (found && page.length() != 0) return true;
    Log::Trace("No Plugin Context available for Payroll");
    return false;
}

const StateReset stateReset([] { showStepUp = false; });
