#include "exchange/olsmessagehandler.h"

#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/texts.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"

#include <string>

namespace {

std::string TextOf(const COLSMessage& message, std::int32_t number, const char* none = "") {
    const auto text = ValueOf<Util::TString>(message, number);
    return text.IsEmpty() ? none : text.str();
}

const char* YesNo(const COLSMessage& message, std::int32_t number) {
    return ValueOf<std::uint8_t>(message, number) ? "yes" : "no";
}

std::string DateOf(const COLSMessage& message, std::int32_t number) {
    const auto date = ValueOf<DateType32>(message, number);
    return Util::FormatText("%d/%d/%d", date.GetMonth(), date.GetDay(), date.GetYear());
}

std::string ListParams(const COLSMessage& message) {
    std::string text = Util::FormatText("Message ID: %d\n", message.GetID());
    for (const auto& [number, value] : message.GetParams())
        text += Util::FormatText("Parameter[%d] = %llx\n", number, value);
    return text;
}

std::string Describe(const COLSMessage& message) {
    const auto format = [](const char* pattern, const auto&... values) { return Util::FormatText(pattern, values...); };
    switch (message.GetID()) {
    case OLSMessage::WarnInsufficientFunds:
        return format("Insufficient Funds: Account: %s; Ending Balance: %s; Amount Required: %s",
                      TextOf(message, OLSParam::AccountName), TextOf(message, OLSParam::Balance),
                      TextOf(message, OLSParam::AmountNeeded));
    case OLSMessage::WarnRestrictedPayments: return "Warn of restricted payments";
    case OLSMessage::WarnPrevQtrPayments: return "Warn of previous quarter payments";
    case OLSMessage::WarnLateVendorPayment:
        return "Vendor payment submitted too late: " + DateOf(message, OLSParam::CutoffDate);
    case OLSMessage::WarnLateVendorDDPayment:
        return "Vendor DD payment submitted too late: " + DateOf(message, OLSParam::CutoffDate);
    case OLSMessage::WarnLatePayroll:
        return format("Payroll submitted too late: %s; Tax: %s; DD: %s", DateOf(message, OLSParam::EarliestLateDate),
                      YesNo(message, OLSParam::TaxesLate), YesNo(message, OLSParam::DirectDepositLate));
    case OLSMessage::CantCreatePayrollQueue: return "FATAL: Cannot create payroll queue!";
    case OLSMessage::UpdatePayrollInstructMsg: return "Show update payroll instructions";
    case OLSMessage::PromptForLiability: return "No payroll liability account; prompt user for it";
    case OLSMessage::ForceCloseSendCenter:
        return format("Force Close send center: %s", YesNo(message, OLSParam::MustClose));
    case OLSMessage::RecordVendorResponse:
        return format("Record vendor response: Summary: %s; Detail: %s", TextOf(message, OLSParam::VendorTitle, "NULL"),
                      TextOf(message, OLSParam::VendorReport, "NULL"));
    case OLSMessage::LaunchForegroundDownload: return "Do foreground download";
    case OLSMessage::ResponseDataChanged:
        return format("Response data changed: Item type: %d; Item subtype: %d, Item index: %d",
                      ValueOf<std::uint32_t>(message, OLSParam::ResponseGroup),
                      ValueOf<std::uint32_t>(message, OLSParam::ResponseDetail),
                      ValueOf<std::int16_t>(message, OLSParam::ResponseIndex));
    case OLSMessage::GetPin: return "Prompt for PIN";
    case OLSMessage::GetProgressDialogSettings: return "Get progress dialog settings";
    default: return ListParams(message);
    }
}

} // namespace

void* COLSMessage::GetParam(std::int32_t number) const {
    const auto found = m_params.find(number);
    return found == m_params.end() ? nullptr : reinterpret_cast<void*>(found->second);
}

void* COLSMessageHandler::HandleMessage(COLSMessage* message) {
    if (!message) return nullptr;
    switch (message->GetID()) {
    case OLSMessage::WarnInsufficientFunds: return HandleWarnInsufficientFunds(message);
    case OLSMessage::WarnRestrictedPayments: return HandleWarnRestrictedPayments(message);
    case OLSMessage::WarnPrevQtrPayments: return HandleWarnPrevQtrPayments(message);
    case OLSMessage::WarnLateVendorPayment: return HandleWarnLateVendorPayment(message);
    case OLSMessage::WarnLateVendorDDPayment: return HandleWarnLateVendorDDPayment(message);
    case OLSMessage::WarnLatePayroll: return HandleWarnLatePayroll(message);
    case OLSMessage::CantCreatePayrollQueue: return HandleCantCreatePayrollQueue(message);
    case OLSMessage::UpdatePayrollInstructMsg: return HandleUpdatePayrollInstructMsg(message);
    case OLSMessage::PromptForLiability: return HandlePromptForLiability(message);
    case OLSMessage::ForceCloseSendCenter: return HandleForceCloseSendCenter(message);
    case OLSMessage::RecordVendorResponse: return HandleRecordVendorResponse(message);
    case OLSMessage::LaunchForegroundDownload: return HandleLaunchForegroundDownload(message);
    case OLSMessage::ResponseDataChanged: return HandleResponseDataChanged(message);
    case OLSMessage::GetPin: return HandleGetPin(message);
    case OLSMessage::GetProgressDialogSettings: return HandleGetProgressDialogSettings(message);
    case OLSMessage::TimeMismatch: return HandleTimeMismatch(message);
    default: return nullptr;
    }
}

void COLSMessageHandler::LogMessage(const COLSMessage* message) const {
    Log::Plain(Util::LogTrace, message ? Describe(*message) : "NULL message");
}

void* COLSMessageHandler::DisplayTimeMisMatchDialogs(COLSMessage* message) const {
    constexpr std::size_t limit = 1024;
    const std::string text = ParamString(ResourceText(text::ClockQuestion), TextOf(*message, OLSParam::ServerTime),
                                         TextOf(*message, OLSParam::LocalTime));
    if (text.size() >= limit) {
        Log::CheckFailed("_tcslen(message) < sizeof(message)");
        return nullptr;
    }
    return ConfirmMsgO({HERE}, text::ServiceCaption, text) ? message : nullptr;
}
