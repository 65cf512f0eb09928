#include "exchange/olsnonuimessagehandler.h"

#include "host/corekit/log.h"
#include "host/windows/results.h"

namespace {

void* SetProgressForm(const COLSMessage& message, bool hidden, std::int64_t seconds) {
    SetAnswer<std::uint8_t>(message, OLSParam::ProgressHidden, hidden);
    SetAnswer<std::int64_t>(message, OLSParam::HiddenSeconds, seconds);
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
    SetAnswer<std::int32_t>(*message, OLSParam::DownloadResult, S_OK);
    return LogOnly(message);
}

void* BackgroundMessageHandler::HandleResponseDataChanged(COLSMessage* message) {
    SetAnswer<std::uint8_t>(*message, OLSParam::WantsNextIndex, false);
    return LogOnly(message);
}

void* BackgroundMessageHandler::HandleGetPin(COLSMessage* message) {
    if (auto* const pin = message->GetParam<char>(OLSParam::PinBuffer)) *pin = '\0';
    SetAnswer<std::uint8_t>(*message, OLSParam::PinGiven, true);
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
    return SetProgressForm(*message, true, 5);
}
