#include "updates/payrollsetupproxy.h"

#include "host/corekit/scopedvalue.h"
#include "host/corekit/text.h"
#include "host/windows/libraries.h"
#include "host/windows/screen.h"
#include "updates/payrollsetuplauncher.h"
#include "updates/payrollsetupshared.h"

#include <utility>

namespace {

constexpr std::int32_t success = 0, failure = 1;

void ShowLaunchFailure(bool showMessages, const char* detail) {
    if (!showMessages) return;
    MessageBoxA(PayrollSetupVX::GetErrorMsgBody(detail).c_str(), PayrollSetupVX::GetErrorMsgTitle().c_str(),
                MessageBoxFlag::None);
}

} // namespace

PayrollSetupVX::PayrollSetupVX(const PayrollSetupVX& other) : PayrollSetupIface() { *this = other; }

PayrollSetupVX& PayrollSetupVX::operator=(const PayrollSetupVX& other) {
    if (this == &other) return *this;
    Deactivate(true);
    m_initialised = other.m_initialised;
    m_panelList = other.m_panelList;
    m_adminMode = other.m_adminMode;
    return *this;
}

PayrollSetupVX::~PayrollSetupVX() { Deactivate(true); }

// --- the library and its object

Library* PayrollSetupVX::GetOnboarderDLL(bool showMessages) {
    if (!m_library) m_library = LoadLibraryA(onboarder::library);
    if (!m_library) ShowLaunchFailure(showMessages, unableToLoadSetup);
    return m_library;
}

PayrollSetupIface* PayrollSetupVX::GetPSProxy(bool showMessages) {
    if (m_interview || !GetOnboarderDLL(showMessages)) return m_interview;
    const auto create = GetProcAddress<onboarder::GetNewPayrollSetup>(m_library, "GetNewPayrollSetup");
    PayrollSetupIface* created = nullptr;
    if (!create) ShowLaunchFailure(showMessages, "Unable to call payroll setup.");
    else if (create(&created) != success) ShowLaunchFailure(showMessages, "Payroll Setup call failed.");
    else m_interview = created;
    return m_interview;
}

void PayrollSetupVX::Deactivate(bool showMessages) {
    if (PayrollSetupIface* const interview = std::exchange(m_interview, nullptr)) {
        const auto release = GetProcAddress<onboarder::ReleasePayrollSetup>(m_library, "ReleasePayrollSetup");
        if (!release) ShowLaunchFailure(showMessages, "Unable to call Release Payroll Setup.");
        else if (release(interview) != success) ShowLaunchFailure(showMessages, "Release Payroll Setup call failed.");
    }
    if (m_library) FreeLibrary(std::exchange(m_library, nullptr));
}

// --- sessions

bool PayrollSetupVX::IsSessionSupported(eSessionType kind) {
    return GetPSProxy(false) && m_interview->IsSessionSupported(kind);
}

std::int32_t PayrollSetupVX::GetCurrentSessionType(eSessionType* kind) {
    return GetPSProxy(false) && m_initialised ? m_interview->GetCurrentSessionType(kind) : failure;
}

std::int32_t PayrollSetupVX::Initialize(eSessionType kind) {
    if (m_initialised) return success;
    if (!GetPSProxy(true) || !PrePayrollSetup(m_adminMode)) return failure;
    const std::int32_t status = m_interview->Initialize(kind);
    m_initialised = status == success;
    GetPayrollSetupState().launched = m_initialised;
    return status;
}

std::int32_t PayrollSetupVX::ForceSessionType(eSessionType kind, std::int32_t value) {
    return GetPSProxy(true) ? m_interview->ForceSessionType(kind, value) : failure;
}

bool PayrollSetupVX::IsSessionForced() { return GetPSProxy(true) && m_interview->IsSessionForced(); }

// --- flows

std::int32_t PayrollSetupVX::GetAvailablePanelFlows(BSTR* flows) {
    if (!m_initialised || !GetPSProxy(true)) return failure;
    InterviewText list;
    const std::int32_t status = m_interview->GetAvailablePanelFlows(list.Address());
    m_panelList = list.Text();
    if (flows) *flows = list.Copy();
    return status;
}

std::string PayrollSetupVX::GetPanelList() {
    if (m_panelList.empty()) GetAvailablePanelFlows(nullptr);
    return m_panelList;
}

std::int32_t PayrollSetupVX::RunFlowModally(BSTR flow, BSTR* result) {
    const ScopedValue<bool> modal(GetPayrollSetupState().modal, true);
    return GetPSProxy(true) ? m_interview->RunPanelFlow(flow, result) : failure;
}

std::int32_t PayrollSetupVX::RunPanelFlow(BSTR flow, BSTR* result) {
    if (!m_initialised || GetPanelList().find(InterviewText::Narrow(flow)) == std::string::npos) return failure;
    InterviewText returned;
    std::string text;
    PayrollSetupReturnState state = PSReturnNone;
    {
        const InterviewDesktop desktop;
        if (!desktop.IsReady()) return failure;
        if (const std::int32_t status = RunFlowModally(flow, returned.Address()); status != success) return status;
        state = GetPSReturnInfo(returned.Copy(), text);
        if (state == PSReturnError) ShowPSError(text);
    }
    if (state != PSReturnCommand) return state == PSReturnNone ? success : failure;
    Deactivate(true);
    PostInterviewCommand(text);
    if (result) *result = returned.Copy();
    return success;
}

std::int32_t PayrollSetupVX::RunPanelFlow(const Util::TString& flow) {
    return RunPanelFlow(InterviewText(Util::AllocBSTRFromString(flow)).Get(), nullptr);
}

// --- results and messages

PayrollSetupReturnState PayrollSetupVX::GetPSReturnInfo(BSTR result, std::string& text) {
    const std::string whole = InterviewText(result).Text();
    if (whole.empty()) return PSReturnNone;
    const bool isCommand = HasResultPrefix(whole, commandPrefix);
    if (!isCommand && !HasResultPrefix(whole, errorPrefix)) return PSReturnOther;
    text = whole.substr((isCommand ? commandPrefix : errorPrefix).size());
    return isCommand ? PSReturnCommand : PSReturnError;
}

void PayrollSetupVX::ShowPSError(const std::string& text) { ShowInterviewError(text); }

std::string PayrollSetupVX::GetErrorMsgTitle() { return "Unable to launch Payroll Setup"; }

std::string PayrollSetupVX::GetErrorMsgBody(const std::string& detail) {
    return "Vexley is unable to launch Payroll Setup\n because there is a problem starting the interview.\n"
           " Please make sure you have downloaded the latest\n Payroll Update. If this doesn't fix the problem,\n"
           " call Technical Support.  From the Help index,\n"
           " go to \"Phone Numbers, Halvern.\"  Click Phone Directory,\n then Vexley Support.\n\n (" +
           detail + ")";
}
