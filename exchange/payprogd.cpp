#include "exchange/payprogd.h"

#include "host/corekit/folders.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/hostbase/product.h"
#include "host/hostbase/texts.h"
#include "host/ofxmodel/network.h"
#include "host/small/animctl.h"
#include "host/wageassets/resources.h"
#include "host/windows/clock.h"
#include "host/windows/paths.h"
#include "foundation/putils.h"
#include "rules/restrictiongate.h"

#include <string>
#include <utility>

PSSessionBase* PSSessionBase::_pSessionBase = nullptr;

namespace {

constexpr std::int32_t phaseTexts = 10193;
constexpr std::int32_t sendingText = 6;
constexpr std::int32_t processingText = 8;
constexpr char agentName[] = "payrollwebexchange.dll";

void OFXConnLogCallback(const char* message, std::int32_t severity, const char* area) {
    Util::GetOps().MessageFunctor(Util::LogTrace, 6, HERE)(
        "[%s] %s [SEV%d %s]\n", GetDateTimeStamp(), message ? message : "(no message)", severity,
        area ? area : "(no area)");
}

// Developers may try another name.
std::string AgentName() {
    if (!PSRestrictionsPasswordManager::IsQATest()) return agentName;
    return ReadSetting(GetVXDataIniFileName().str(), "PayrollService", "DebugServerAgent")
        .value_or(agentName)
        .substr(0, 255);
}

std::string TemporaryFolder() {
    using Util::ReDirectFile;
    const Util::TString folder =
        ReDirectFile::GetReDirectFileInstance().GetDirectoryFromId(ReDirectFile::Temporary);
    if (!folder.IsEmpty()) return folder.str();
    const std::string common = TempFolder();
    return common.empty() || common.size() >= 260 ? "C:\\" : common;
}

std::string PhaseText(std::int32_t entry) {
    return GetIndStringC(GetVXPInstance(), phaseTexts, entry).str();
}

bool CopyPhaseText(std::int32_t entry, char* buffer, std::int32_t size) {
    if (size > 0) CopyText(buffer, static_cast<std::uint32_t>(size), PhaseText(entry));
    return true;
}

} // namespace

PSSessionBase::PSSessionBase() : startTime_(Clock::Seconds()) {
    _pSessionBase = this;
}

PSSessionBase::PSSessionBase(const PSSessionBase& other) : startTime_(other.startTime_) {
    *this = other;
}

PSSessionBase& PSSessionBase::operator=(const PSSessionBase& other) {
    startTime_ = other.startTime_;
    delayWaitTime_ = other.delayWaitTime_;
    formData_ = other.formData_;
    description_ = other.description_;
    bytesSoFar_ = other.bytesSoFar_;
    bytesTotal_ = other.bytesTotal_;
    animationState_ = other.animationState_;
    form_ = other.form_;
    animation_ = other.animation_;
    connection_ = other.connection_;
    request_ = other.request_;
    cancelled_ = other.cancelled_;
    hidden_ = other.hidden_;
    statusLog_ = other.statusLog_;
    return *this;
}

PSSessionBase::~PSSessionBase() {
    if (ownConnection_ && ownConnection_.get() == connection_ && request_) connection_->DeleteNetRequest(request_);
    if (_pSessionBase == this) _pSessionBase = nullptr;
}

// --- connection

OENetAccess* PSSessionBase::InitConnection() {
    if (cancelled_) return nullptr;
    if (connection_) return connection_;
    auto connection = std::make_unique<ZNXNetAccess>();
    connection->SetLogCallback(OFXConnLogCallback);
    connection->SetSessionCallback(SessionCallback);
    connection->SetAgentName(AgentName().c_str());
    connection->SetTempFilePath(TemporaryFolder().c_str());
    const PSStatErrCode code = MapOENetToPSStat(connection->InitConnection());
    SetStatus(1, 1, code);
    if (!PSStatusLog::IsStatusOK(code)) return nullptr;
    ownConnection_ = std::move(connection);
    return connection_ = ownConnection_.get();
}

OENetRequest* PSSessionBase::NewNetRequest() {
    if (cancelled_) return nullptr;
    bytesSoFar_ = 0;
    bytesTotal_ = 0;
    if (request_ || !connection_) return request_;
    OENetRequest* request = connection_->NewNetRequest();
    // What cannot be kept secret is not sent at all.
    if (request && !(request->IsSecure() && request->VerifiesServer())) {
        connection_->DeleteNetRequest(request);
        request = nullptr;
    }
    SetStatus(1, 1, request ? PSStatSuccess : PSStatStarted);
    if (request) request->SetMode(1);
    return request_ = request;
}

bool PSSessionBase::EndConnection() {
    return !connection_ || connection_->EndConnection() == OENetGood;
}

void PSSessionBase::SessionCallback(OEOpCode op, void* a, void* b) {
    if (_pSessionBase) _pSessionBase->UpdateSessionStatus(op, a, b);
}

// --- what the network reports

void PSSessionBase::UpdateSessionStatus(OEOpCode op, void* a, void* b) {
    if (op < OEOpOpening || op > OEOpEnded) return;
    const auto soFar = static_cast<std::int64_t>(reinterpret_cast<std::intptr_t>(a));
    const auto total = static_cast<std::int64_t>(reinterpret_cast<std::intptr_t>(b));
    const std::int32_t before = animationState_;
    char text[100] = {};
    switch (op) {
    case OEOpSending:
        if (soFar == total && soFar >= 1) {
            GetProcessingString(text, sizeof text);
            ShowPhase(text, 3);
            HideProgressPercent();
        } else {
            GetSendingString(text, sizeof text);
            ShowPhase(text, 2);
            SetBytesSoFar(soFar, total, before != 2);
        }
        return;
    case OEOpReceiving:
        ShowPhase(PhaseText(7), 4);
        if (total != 0) SetBytesSoFar(soFar, total, before != 4);
        else HideProgressPercent();
        return;
    case OEOpOpening: return ShowPhase(PhaseText(4), 3);
    case OEOpConnecting: return ShowPhase(PhaseText(5), 3);
    case OEOpWaiting: return ShowPhase(PhaseText(8), 3);
    case OEOpEnded: return ShowPhase(PhaseText(9), 5);
    }
}

void PSSessionBase::ShowPhase(const std::string& text, std::int32_t state) {
    SetTransactionDesc(text.c_str());
    animationState_ = state;
    CA_SetAnimationState(animation_, state);
}

bool PSSessionBase::GetSendingString(char* buffer, std::int32_t size) {
    return CopyPhaseText(sendingText, buffer, size);
}

bool PSSessionBase::GetProcessingString(char* buffer, std::int32_t size) {
    return CopyPhaseText(processingText, buffer, size);
}

// --- cancel

bool PSSessionBase::AbortRequest() {
    cancelled_ = true;
    if (formData_ && formData_->running && request_) {
        request_->Abort();
        return true;
    }
    SetStatus(8, 1, PSStatAborted);
    return false;
}
