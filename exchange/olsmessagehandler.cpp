#include "exchange/olsmessagehandler.h"

#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/texts.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"

#include <array>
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

std::string Listed(const COLSMessage& message) {
    std::string text = Util::FormatText("Message ID: %d\n", message.GetID());
    for (const auto& [number, value] : message.GetParams())
        text += Util::FormatText("Parameter[%d] = %llx\n", number, value);
    return text;
}

std::string Described(const COLSMessage& message) {
    const auto format = [](const char* pattern, const auto&... values) { return Util::FormatText(pattern, values...); };
    switch (message.GetID()) {
    case 1:
        return format("Insufficient Funds: Account: %s; Ending Balance: %s; Amount Required: %s", TextOf(message, 2),
                      TextOf(message, 1), TextOf(message, 3));
    case 2: return "Warn of restricted payments";
    case 4: return "Warn of previous quarter payments";
    case 5: return "Vendor payment submitted too late: " + DateOf(message, 1);
    case 6: return "Vendor DD payment submitted too late: " + DateOf(message, 1);
    case 7:
        return format("Payroll submitted too late: %s; Tax: %s; DD: %s", DateOf(message, 3), YesNo(message, 1),
                      YesNo(message, 2));
    case 8: return "FATAL: Cannot create payroll queue!";
    case 9: return "Show update payroll instructions";
    case 10: return "No payroll liability account; prompt user for it";
    case 11: return format("Force Close send center: %s", YesNo(message, 1));
    case 12:
        return format(
            "Record vendor response: Summary: %s; Detail: %s", TextOf(message, 1, "NULL"), TextOf(message, 2, "NULL"));
    case 13: return "Do foreground download";
    case 14:
        return format(
            "Response data changed: Item type: %d; Item subtype: %d, Item index: %d",
            ValueOf<std::uint32_t>(message, 1), ValueOf<std::uint32_t>(message, 2), ValueOf<std::int16_t>(message, 3));
    case 15: return "Prompt for PIN";
    case 16: return "Get progress dialog settings";
    default: return Listed(message);
    }
}

} // namespace

void* COLSMessage::GetParam(std::int32_t number) const {
    const auto found = m_params.find(number);
    return found == m_params.end() ? nullptr : reinterpret_cast<void*>(found->second);
}

void* COLSMessageHandler::HandleMessage(COLSMessage* message) {
    using Operation = void* (COLSMessageHandler::*)(COLSMessage*);
    static constexpr std::array<Operation, 18> operations = {
        nullptr,
        &COLSMessageHandler::HandleWarnInsufficientFunds,
        &COLSMessageHandler::HandleWarnRestrictedPayments,
        nullptr,
        &COLSMessageHandler::HandleWarnPrevQtrPayments,
        &COLSMessageHandler::HandleWarnLateVendorPayment,
        &COLSMessageHandler::HandleWarnLateVendorDDPayment,
        &COLSMessageHandler::HandleWarnLatePayroll,
        &COLSMessageHandler::HandleCantCreatePayrollQueue,
        &COLSMessageHandler::HandleUpdatePayrollInstructMsg,
        &COLSMessageHandler::HandlePromptForLiability,
        &COLSMessageHandler::HandleForceCloseSendCenter,
        &COLSMessageHandler::HandleRecordVendorResponse,
        &COLSMessageHandler::HandleLaunchForegroundDownload,
        &COLSMessageHandler::HandleResponseDataChanged,
        &COLSMessageHandler::HandleGetPin,
        &COLSMessageHandler::HandleGetProgressDialogSettings,
        &COLSMessageHandler::HandleTimeMismatch,
    };
    if (!message || message->GetID() >= operations.size()) return nullptr;
    const Operation operation = operations[message->GetID()];
    return operation ? (this->*operation)(message) : nullptr;
}

void COLSMessageHandler::LogMessage(const COLSMessage* message) const {
    Util::Ops::Message(Util::LogTrace, 6, {HERE}).Plain(message ? Described(*message) : "NULL message");
}

void* COLSMessageHandler::DisplayTimeMisMatchDialogs(COLSMessage* message) const {
    constexpr std::size_t limit = 1024;
    const std::string text = ParamString(ResourceText(text::ClockQuestion), TextOf(*message, 1), TextOf(*message, 2));
    if (text.size() >= limit) {
        Util::Ops::Verify("_tcslen(message) < sizeof(message)", HERE);
        return nullptr;
    }
    return ConfirmMsgO({HERE}, text::ServiceCaption, text) ? message : nullptr;
}
