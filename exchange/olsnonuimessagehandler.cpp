#include "exchange/olsnonuimessagehandler.h"

#include "host/corekit/log.h"
#include "host/windows/results.h"

#include <cstring>

namespace {

void* SetProgressForm(const COLSMessage& message, bool hidden, std::int64_t seconds) {
    SetOutParam<std::uint8_t>(message, OLSParam::ProgressHidden, hidden);
    SetOutParam<std::int64_t>(message, OLSParam::HiddenSeconds, seconds);
    return nullptr;
}

} // namespace

void* BackgroundMessageHandler::HandleWarnLateVendorPayment(COLSMessage* message) {
    LogMessage(message);
    return message;
}

void* BackgroundMessageHandler::HandleWarnLateVendorDDPayment(COLSMessage* message) {
    LogMessage(message);
    return message;
}

void* BackgroundMessageHandler::HandleWarnLatePayroll(COLSMessage* message) {
    LogMessage(message);
    return message;
}

void* BackgroundMessageHandler::HandleLaunchForegroundDownload(COLSMessage* message) {
    SetOutParam<std::int32_t>(*message, OLSParam::DownloadResult, S_OK);
    return LogOnly(message);
}

void* BackgroundMessageHandler::HandleResponseDataChanged(COLSMessage* message) {
    SetOutParam<std::uint8_t>(*message, OLSParam::WantsNextIndex, false);
    return LogOnly(message);
}

void* BackgroundMessageHandler::HandleGetPin(COLSMessage* message) {
    const std::size_t limit = ValueOf<std::uint32_t>(*message, OLSParam::PinLimit);
    if (auto* const pin = message->GetParam<char>(OLSParam::PinBuffer)) std::memset(pin, 0, limit + 1);
    SetOutParam<std::uint8_t>(*message, OLSParam::PinGiven, true);
    return message;
}

void* COLSNonDDMessageHandler::HandleGetProgressDialogSettings(COLSMessage* message) {
    return SetProgressForm(*message, false, 0);
}

void* COLSDataUsageMessageHandler::HandleCantCreatePayrollQueue(COLSMessage* message) {
    Log::Fatal("Cannot Continue -- Creation of COfxPayrollQueue failed.");
    return LogOnly(message);
}

void* COLSDataUsageMessageHandler::HandleGetProgressDialogSettings(COLSMessage* message) {
    constexpr std::int64_t hiddenSeconds = 5;
    return SetProgressForm(*message, true, hiddenSeconds);
}
