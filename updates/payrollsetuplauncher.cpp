#include "updates/payrollsetuplauncher.h"

#include "host/commandhub/desktop.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/corekit/log.h"
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/messages.h"
#include "host/filingbridge/filingrules.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/small/onboarder.h"
#include "host/small/remotesession.h"
#include "host/small/statereset.h"
#include "host/wagecalc/taxtable.h"
#include "host/windows/screen.h"
#include "resources/texts/rights.h"
#include "resources/texts/service.h"
#include "rules/editchecks.h"
#include "service/cloudbridge.h"
#include "service/identityuserrole.h"
#include "service/payrollstatus.h"
#include "service/psmsg.h"
#include "service/putils.h"
#include "service/servicestates.h"
#include "service/validate.h"
#include "service/waitingpaychecks.h"
#include "updates/payrollsetupshared.h"
#include "updates/updatesteps.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace {

constexpr char setupCaption[] = "Payroll Setup";
constexpr std::string_view efileMaintenanceEntry = "EFPMTCE"; // the one entry that is not for the administrator alone

PayrollSetupState setupState;
const StateReset stateReset([] { setupState = {}; });

void ClosePayrollHelpWindow() { ExecuteCommand(CCommandAndArgs("vxw:vxhelp", "action=close")); }

// After a success the caller restores the desktop.
bool CloseWindowsForPayrollSetup() {
    constexpr std::int32_t windowTypeToClose = 17;
    const std::set<std::int32_t> types{windowTypeToClose};
    SaveTemporaryDesktop();
    if (CloseAllWindows(true, false, &types)) return true;
    RestoreTemporaryDesktop();
    return false;
}

// --- preparations

bool WantsToSendFirst() {
    if (!TaxServiceIsPending() || !PSTestServiceStatus(PSDirectDeposit, PSServiceActiveOrVerified) ||
        !ExistPaychecksToSend()) {
        return false;
    }
    const TextId question = IsSimplePayrollEdition() ? text::SendPayrollFirst : text::SendPaychecksFirst;
    return MessageContextContainer({HERE}).YesNoMsgO(text::PayrollSetupCaption, question, true) == 1;
}

bool MayRunSetup(bool adminMode) {
    constexpr std::int32_t setupFeatures[] = {93, 110, 112, 160, 156};
    if (!adminMode) {
        return std::ranges::all_of(
            setupFeatures, [](std::int32_t feature) { return FeaturePermissionAvailable(feature, 0, true); });
    }
    if (CurrentUserIsAdminUser()) return true;
    MessageContextContainer({HERE}).InfoMsgO(text::AdministratorOnly);
    return false;
}

bool TurnPayrollOn() {
    if (PayrollIsIntegrated()) return true;
    if (PrefsTag* const preferences = PrefGetPrefHandle()) {
        const auto before = preferences->GetPayrollSetting();
        preferences->SetPayrollSetting(PayrollOn);
        VXPaySetMenuState();
        if (VXPayChangePreference(PayrollIsIntegrated(), nullptr, false)) return true;
        preferences->SetPayrollSetting(before);
        VXPaySetMenuState();
    }
    ShowInterviewError("Payroll could not be turned on in the company's preferences.");
    return false;
}

// --- the cloud bridge

// Returns the entry point's result; Result() if it is missing or throws.
template <class Result>
Result CallSetupBridge(const char* name) {
    try {
        const LoadedLibrary bridge(cloudBridge);
        if (const auto entry = bridge ? bridge.Entry<Result()>(name) : nullptr) return entry();
    } catch (...) {
        Log::EncounteredException(name);
    }
    return Result();
}

// Runs the server through which the interview reaches the application, for a scope.
class BridgeServer {
public:
    BridgeServer() : m_started(PayrollStatus::IsWCFServiceAvailable() && CallSetupBridge<bool>("InitWCFServer")) {}
    ~BridgeServer() {
        if (m_started) CallSetupBridge<void>("StopWCFServer");
    }
    BridgeServer(const BridgeServer&) = delete;
    BridgeServer& operator=(const BridgeServer&) = delete;

private:
    bool m_started;
};

// --- the interview

Util::TString BuildPayrollSetupLaunchOptions(const char* entryPoint) {
    return Util::FormatText(
        "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\t\t\t\t\t\t\t\t<LaunchOptions><LaunchMode>%s"
        "</LaunchMode><ParentWindowHandle>%X</ParentWindowHandle><UserName>%s</UserName><Psid>%s"
        "</Psid></LaunchOptions>",
        Util::XMLEncode(entryPoint ? entryPoint : "DefaultMode"), GetVXFrameWind(),
        Util::XMLEncode(IdentityUserRole::GetInstance().GetIAMUserId()), Util::XMLEncode(GetPsid()));
}

// Returns the interview's result text; nullopt if there is no interview.
std::optional<std::string> Launch(const Util::TString& options) {
    const BridgeServer server;
    const ScopedValue<bool> modal(setupState.modal, true);
    std::optional<std::string> text;
    CallLibrary<onboarder::LaunchManagedApp>(onboarder::library, "LaunchManagedApp", [&](const auto& launch) {
        setupState.launched = true;
        InterviewText result;
        launch("PayrollSetup", options, result.Address());
        text = result.Text();
    });
    return text;
}

struct ResultParts {
    std::string message;
    std::string tracking;
};

ResultParts SplitPayrollSetupResult(const std::string& result, bool firstUse) {
    constexpr std::string_view marker = "PAYROLLTRACK:";
    const std::int64_t found = firstUse ? Util::FindString(result, marker, 0, Util::CaseIgnored) : -1;
    if (found < 0) return {result, ""};
    const auto at = static_cast<std::size_t>(found);
    return {result.substr(0, at == 0 ? 0 : at - 1), result.substr(at + marker.size())}; // a separator precedes it
}

// What is left to do once the desktop is restored.
struct FollowUp {
    std::string command;
    std::string tracking;
};

FollowUp TakeResult(const std::string& result) {
    if (result.empty()) return {};
    const bool firstUse = PayrollStatus::IsFirstUseEnabled();
    const ResultParts parts = SplitPayrollSetupResult(result, firstUse);
    FTUPayrollTrackingHelper::logArgumentsDiagnostics(firstUse, result, parts.message, parts.tracking);
    const auto after = [&](std::string_view prefix) {
        return parts.message.substr(std::min(prefix.size(), parts.message.size()));
    };
    if (HasResultPrefix(result, errorPrefix)) ShowInterviewError(after(errorPrefix));
    return {HasResultPrefix(result, commandPrefix) ? after(commandPrefix) : "", parts.tracking};
}

FollowUp RunInterview(const char* entryPoint, bool authorize) {
    const InterviewDesktop desktop;
    if (!desktop.IsReady() || (authorize && !CallSetupBridge<bool>("AuthorizeUser"))) return {};
    InstallNewEFileComponent();
    if (const auto result = Launch(BuildPayrollSetupLaunchOptions(entryPoint))) return TakeResult(*result);
    MessageBoxA(unableToLoadSetup, setupCaption, MessageBoxFlag::None);
    return {};
}

// Returns the names and values in their order.
std::vector<std::pair<Util::TString, Util::TString>> ParseTrackingArguments(const std::string& tracking) {
    const CArguments arguments(tracking);
    std::vector<std::pair<Util::TString, Util::TString>> pairs;
    Util::TString name, value;
    for (std::int32_t index = 0; arguments.GetArgument(index, &name, &value); ++index) pairs.emplace_back(name, value);
    return pairs;
}

} // namespace

// --- shared with the proxy

PayrollSetupState& GetPayrollSetupState() { return setupState; }

InterviewDesktop::InterviewDesktop() {
    if (IsSimplePayrollEdition()) return;
    ClosePayrollHelpWindow();
    m_ready = m_saved = CloseWindowsForPayrollSetup();
}

InterviewDesktop::~InterviewDesktop() {
    if (m_saved) RestoreTemporaryDesktop();
}

bool HasResultPrefix(const std::string& result, std::string_view prefix) {
    return Util::CompareStrings(result.substr(0, prefix.size()), prefix, Util::CaseIgnored) == 0;
}

void ShowInterviewError(const std::string& detail) {
    const std::string text =
        "An internal error occurred. Please contact Technical Support with the following information:\n\n" + detail;
    MessageBoxA(text.c_str(), setupCaption, MessageBoxFlag::None);
}

void PostInterviewCommand(const std::string& command) {
    if (!command.empty()) ExecuteCommandDelayed(CCommandAndArgs(command));
}

// --- entry points

void DoPayrollSetup(const char* entryPoint, bool authorize) {
    Log::Trace("Payroll Setup: DoPayrollSetup Entered");
    if (WantsToSendFirst()) return OLPayrollService(false, true);
    if (!PrePayrollSetup(!entryPoint || entryPoint != efileMaintenanceEntry)) return;
    const FollowUp followUp = RunInterview(entryPoint, authorize);
    for (const auto& [name, value] : ParseTrackingArguments(followUp.tracking))
        FTUPayrollTrackingHelper::logArgumentsCloud(name, value);
    PostInterviewCommand(followUp.command);
    Log::Trace("Payroll Setup: DoPayrollSetup Exited");
}

bool PrePayrollSetup(bool adminMode) {
    const PrepCMessageList noMessageChecks;
    if (!MayRunSetup(adminMode) || !ApproveLaunchFeature(ProgramFeature::Payroll, 0, true).ApproveAll().Succeeded())
        return false;
    if (!TurnPayrollOn() || PSRestrictTokenOutOfSynch(/*countDirectDeposit=*/false)) return false;
    UpdateCPS(setupState.launched ? ComponentStart : FirstComponentStart);
    CheckForNewTaxes();
    FileAndPayRulesDataSync::GetInstance().Sync();
    FileAndPayComFacade::GetInstance().InitializeAllComObjects();
    return true;
}

bool UpdateCPS(PayComponentStartType start) {
    VexleyValidator validator;
    const bool installed = validator.InstallCpsTaxFiles(start);
    ShowUpdateResult(validator, false);
    return installed;
}

void ClosePayrollSetup() { CloseOwnedWindow("Vexley Payroll Setup"); }

bool IsModalUPSOpen() { return setupState.modal; }

bool IsCPSOpen() { return false; }

void FTUPayrollTrackingHelper::logArgumentsDiagnostics(bool firstUse, const Util::TString& result,
                                                       const Util::TString& message, const Util::TString& tracking) {
    Log::Trace("Payroll FTU: FTUEnabled: %s, Input String:%s, Original String:%s, Tracking String:%s",
               firstUse ? "true" : "false", result, message, tracking);
}

void FTUPayrollTrackingHelper::logArgumentsCloud(const Util::TString& name, const Util::TString& value) {
    Log::Error("%s=%s", name, value);
}
