#include "exchange/payprogd.h"

#include "foundation/supportmodes.h"
#include "host/corekit/folders.h"
#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/texts.h"
#include "host/ofxmodel/network.h"
#include "host/small/animctl.h"
#include "host/wageassets/resources.h"
#include "host/windows/clock.h"
#include "host/windows/paths.h"
#include "resources/texts/progress.h"
#include "service/psdebug.h"

#include <string>
#include <utility>

PSSessionBase* PSSessionBase::_pSessionBase = nullptr;

namespace {

constexpr char agentName[] = "payrollwebexchange.dll";
constexpr std::size_t maxAgentNameLength = 255;
constexpr std::size_t pathLimit = 260;
constexpr std::size_t phaseTextSize = 100;
constexpr std::int32_t exchangeMode = 1; // of the network request

void OFXConnLogCallback(const char* message, std::int32_t severity, const char* area) {
    Log::Trace("[%s] %s [SEV%d %s]\n", DateAndTimeToString(GetVXSystemTime(), FourDigitYear),
               message ? message : "(no message)", severity, area ? area : "(no area)");
}

// In QA test mode, a developer setting can override the agent name.
std::string AgentName() {
    if (!GetSupportModes().qaTest) return agentName;
    return DeveloperSetting("DebugServerAgent", agentName).substr(0, maxAgentNameLength);
}

std::string TemporaryFolder() {
    using Util::ReDirectFile;
    const Util::TString folder = ReDirectFile::GetReDirectFileInstance().GetDirectoryFromId(ReDirectFile::Temporary);
    if (!folder.IsEmpty()) return folder.str();
    const std::string common = TempFolder();
    return common.empty() || common.size() >= pathLimit ? "C:\\" : common;
}

bool CopyPhaseText(TextId phase, char* buffer, std::int32_t size) {
    if (size > 0) CopyText(buffer, static_cast<std::uint32_t>(size), ResourceText(phase).str());
    return true;
}

} // namespace

PSSessionBase::PSSessionBase() : m_startTime(Clock::Seconds()) { _pSessionBase = this; }

PSSessionBase::PSSessionBase(const PSSessionBase& other) : m_startTime(other.m_startTime) { *this = other; }

PSSessionBase& PSSessionBase::operator=(const PSSessionBase& other) {
    m_startTime = other.m_startTime;
    m_delayWaitTime = other.m_delayWaitTime;
    m_formData = other.m_formData;
    m_description = other.m_description;
    m_bytesSoFar = other.m_bytesSoFar;
    m_bytesTotal = other.m_bytesTotal;
    m_animationState = other.m_animationState;
    m_form = other.m_form;
    m_animation = other.m_animation;
    m_connection = other.m_connection;
    m_request = other.m_request;
    m_cancelled = other.m_cancelled;
    m_hidden = other.m_hidden;
    m_statusLog = other.m_statusLog;
    return *this;
}

PSSessionBase::~PSSessionBase() {
    if (m_ownConnection && m_ownConnection.get() == m_connection && m_request)
        m_connection->DeleteNetRequest(m_request);
    if (_pSessionBase == this) _pSessionBase = nullptr;
}

// --- connection

OENetAccess* PSSessionBase::InitConnection() {
    if (m_cancelled) return nullptr;
    if (m_connection) return m_connection;
    auto connection = std::make_unique<ZNXNetAccess>();
    connection->SetLogCallback(OFXConnLogCallback);
    connection->SetSessionCallback(SessionCallback);
    connection->SetAgentName(AgentName().c_str());
    connection->SetTempFilePath(TemporaryFolder().c_str());
    const PSStatErrCode code = MapOENetToPSStat(connection->InitConnection());
    SetStatus(PSStepConnect, PSKindNetwork, code);
    if (!PSStatusLog::IsStatusOK(code)) return nullptr;
    m_ownConnection = std::move(connection);
    return m_connection = m_ownConnection.get();
}

OENetRequest* PSSessionBase::NewNetRequest() {
    if (m_cancelled) return nullptr;
    m_bytesSoFar = 0;
    m_bytesTotal = 0;
    if (m_request || !m_connection) return m_request;
    OENetRequest* request = m_connection->NewNetRequest();
    // Nothing is sent over a connection that is unencrypted or does not verify the server.
    if (request && !(request->IsSecure() && request->VerifiesServer())) {
        m_connection->DeleteNetRequest(request);
        request = nullptr;
    }
    SetStatus(PSStepConnect, PSKindNetwork, request ? PSStatSuccess : PSStatStarted);
    if (request) request->SetMode(exchangeMode);
    return m_request = request;
}

bool PSSessionBase::EndConnection() { return !m_connection || m_connection->EndConnection() == OENetGood; }

void PSSessionBase::SessionCallback(OEOpCode op, void* a, void* b) {
    if (_pSessionBase) _pSessionBase->UpdateSessionStatus(op, a, b);
}

// --- what the network reports

void PSSessionBase::UpdateSessionStatus(OEOpCode op, void* a, void* b) {
    if (op < OEOpOpening || op > OEOpEnded) return;
    const auto soFar = static_cast<std::int64_t>(reinterpret_cast<std::intptr_t>(a));
    const auto total = static_cast<std::int64_t>(reinterpret_cast<std::intptr_t>(b));
    const std::int32_t before = m_animationState;
    char text[phaseTextSize] = {};
    switch (op) {
    case OEOpSending:
        if (soFar == total && soFar >= 1) {
            GetProcessingString(text, sizeof text);
            ShowPhase(text, AnimationBusy);
            HideProgressPercent();
        } else {
            GetSendingString(text, sizeof text);
            ShowPhase(text, AnimationSending);
            SetBytesSoFar(soFar, total, before != AnimationSending);
        }
        return;
    case OEOpReceiving:
        ShowPhase(ResourceText(text::ProgressReceiving), AnimationReceiving);
        if (total != 0) SetBytesSoFar(soFar, total, before != AnimationReceiving);
        else HideProgressPercent();
        return;
    case OEOpOpening: return ShowPhase(ResourceText(text::ProgressConnecting), AnimationBusy);
    case OEOpConnecting: return ShowPhase(ResourceText(text::ProgressConnected), AnimationBusy);
    case OEOpWaiting: return ShowPhase(ResourceText(text::ProgressProcessing), AnimationBusy);
    case OEOpEnded: return ShowPhase(ResourceText(text::ProgressClosing), AnimationEnded);
    }
}

void PSSessionBase::ShowPhase(const std::string& text, std::int32_t state) {
    SetTransactionDesc(text.c_str());
    m_animationState = state;
    CA_SetAnimationState(m_animation, state);
}

bool PSSessionBase::GetSendingString(char* buffer, std::int32_t size) {
    return CopyPhaseText(text::ProgressSending, buffer, size);
}

bool PSSessionBase::GetProcessingString(char* buffer, std::int32_t size) {
    return CopyPhaseText(text::ProgressProcessing, buffer, size);
}

// --- cancel

bool PSSessionBase::AbortRequest() {
    m_cancelled = true;
    if (m_formData && m_formData->running && m_request) {
        m_request->Abort();
        return true;
    }
    SetStatus(PSStepAbort, PSKindNetwork, PSStatAborted);
    return false;
}
