#include "exchange/psstat.h"

#include "exchange/psqueue.h"
#include "exchange/statustexts.h"
#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/texts.h"
#include "host/recordstore/element.h"
#include "host/wageassets/resources.h"
#include "resources/texts/status.h"
#include "service/payrollstatus.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

constexpr char connectErrorHelp[] =
    "vxw:vxhelp?action=show&hapid=HAP_PAYROLL_SERVICE_CONNECT_ERROR&scope=topic&mode=default";

std::int32_t EntryOf(const auto& table, std::int32_t number) {
    return number >= 0 && number < std::ssize(table) ? table[static_cast<std::size_t>(number)] : 0;
}

std::string TextOf(TextId id) { return id ? ResourceText(id).str() : std::string(); }

// A null `other` clears the text, and an empty one keeps it.
void Replace(std::string& text, const char* other, std::int32_t limit) {
    if (!other) text.clear();
    else if (*other) text = CutToWidth(other, limit);
}

bool IsInformation(PSStatErrCode code) {
    return PSStatusLog::IsStatusOK(code) || code == PSStatAborted || code == PSStatCancelled;
}

bool IsGatewayError(PSStatErrCode code) { return code >= PSStatGatewayRefusedRequest && code <= PSStatGatewayError; }

void ShowConnectError(TextId text) {
    constexpr MessageReturnTag helpButton = 0;
    const std::int32_t answer = MessageContextContainer({HERE}).VXMSG_MessageO(
        {.icon = IconWarning,
         .buttonSet = ButtonSet::Labelled,
         .caption = text::CannotConnectCaption,
         .buttons = {text::CannotConnectHelpButton, text::CannotConnectCloseButton},
         .text = text});
    if (answer == helpButton) ExecuteCommand(CCommandAndArgs(connectErrorHelp));
}

} // namespace

void PSStatusLog::Clear() {
    const bool logging = m_logging;
    *this = PSStatusLog();
    m_logging = logging;
}

bool PSStatusLog::SetStatus(PSStatDesc desc, PSStatErrKind kind, PSStatErrCode code, const char* info,
                            const char* detail, const char* param) {
    constexpr std::int32_t infoLimit = 1000, paramLimit = 5000, serverLimit = 3000;
    constexpr std::int32_t minAppendLength = 4; // a line end and a few characters
    if (m_logging && m_code == PSStatNothing)
        Log::Trace("\n\nOnline Payroll Session: [%s]\n", DateAndTimeToString(GetVXSystemTime(), FourDigitYear));
    if (m_code == PSStatSuccessWithText || m_code == PSStatAborted) return true;

    m_desc = desc;
    m_kind = kind;
    m_code = code;
    Replace(m_info, info, infoLimit);
    Replace(m_param, param, paramLimit);
    const bool canAppend = CutToWidth(m_server, serverLimit - minAppendLength) == m_server;
    if (detail && *detail && m_server != detail && canAppend)
        m_server = CutToWidth(m_server + (m_server.empty() ? "" : "\n") + detail, serverLimit);

    if (m_logging) {
        if (const std::string line = LogLine(detail); !line.empty()) Log::Trace("%s\n", line);
    }
    return IsStatusOK(code);
}

std::string PSStatusLog::LogLine(const char* detail) const {
    const TextId parts[] = {TextsOfStep(m_desc).logged, TextsOfKind(m_kind).logged, TextsOfCode(m_code).logged};
    std::string line;
    if (!m_info.empty() || std::ranges::any_of(parts, [](TextId part) { return static_cast<bool>(part); })) {
        line = TextOf(text::LogLineStart);
        for (const TextId part : parts) line += TextOf(part);
        if (!m_info.empty()) line += ", " + m_info;
    }
    if (detail && *detail) line += std::string(",\n") + detail;
    return line;
}

void PSStatusLog::SetDD4VStatus(PSStatErrKind kind, PSStatErrCode code) {
    m_vendorKind = kind;
    m_vendorCode = code;
}

std::string PSStatusLog::GetMessage() const {
    if (m_code == PSStatSuccessWithText && m_server.empty()) return "";
    if (IsGatewayError(m_code)) return TextOf(TextsOfCode(m_code).shown);

    const bool checkedPin = m_code == PSStatSuccess && COfxPayrollQueue::GetQueue() &&
                            COfxPayrollQueue::GetTransferType() == PinCheckTransfer;
    std::string message;
    if (!IsInformation(m_code)) message = TextOf(TextsOfKind(m_kind).shown);
    message += TextOf(checkedPin ? text::PinAccepted : TextsOfCode(m_code).shown);
    if (!m_info.empty()) message += TextOf(text::ExplanationLeadIn) + m_info;
    if (!m_server.empty()) message += TextOf(text::ServerTextLeadIn) + m_server;
    if (!m_param.empty()) message += ParamString(TextOf(text::ValueLeadIn), m_param).str();
    return message;
}

void PSStatusLog::ShowStatusMessage() const {
    if (m_display == PSShowNothing) return;
    if (IsGatewayError(m_code)) return ShowConnectError(TextsOfCode(m_code).shown);
    const std::string message = GetMessage();
    if (message.empty()) return;

    if (!IsInformation(m_code)) return VXWarnMsgO({HERE}, message);
    if (m_display < PSShowAll) return;
    // With multi-factor sign-in, the sign-in page reports the success.
    if (m_code == PSStatSuccess && PayrollStatus::CheckIfPayrollKYBMFAIsEnabled()) return;
    VXInfoMsgO({HERE}, message);
}

void PSStatusLog::ShowDD4VStatusMessage() const {
    const std::string message = TextOf(TextsOfCode(m_vendorCode).shown);
    if (m_display == PSShowNothing || message.empty()) return;
    if (m_vendorCode != PSStatVendorPaymentsSent) VXWarnMsgO({HERE}, message);
    else if (m_display == PSShowAll) VXInfoMsgO({HERE}, message);
}

PSStatErrCode PSStatusLog::MapOEBuildToPSStat(OEBuildStatus status) {
    switch (status) {
    case OEBuildGood: return PSStatSuccess;
    case OEBuildNoMemory: return PSStatBuildNoMemory;
    case OEBuildUnknownTag: return PSStatBuildUnknownTag;
    case OEBuildForced: return PSStatBuildFailed;
    default: return PSStatUnknownBuildError;
    }
}

PSStatErrCode PSStatusLog::MapOENetToPSStat(OENetStatus status) {
    // Indexed by network status. Most of these codes have no name, only a text (see statustexts.cpp).
    constexpr std::array<std::int16_t, 30> codes = {1,  12, 10, 4,  15, 11, 21, 18, 9,  17, 13, 6,  5,  14, 19,
                                                    20, 8,  16, 26, 25, 27, 23, 28, 24, 31, 7,  32, 29, 22, 30};
    const std::int32_t code = EntryOf(codes, status);
    return code ? code : PSStatUnknownNetError;
}

PSStatErrCode PSStatusLog::MapOEParseToPSStat(OEParseStatus status) {
    switch (status) {
    case OEParseGood:
    case OEParseUnknownSkipped: return PSStatSuccess;
    case OEParseNoOfx: return PSStatReplyNotOfx;
    case OEParseCutOff: return PSStatReplyCutOff;
    case OEParseNoMemory: return PSStatParseNoMemory;
    case OEParseStrayEnd: return PSStatReplyStrayEndTag;
    case OEParseBadValue: return PSStatReplyBadValue;
    case OEParseForced: return PSStatIncompleteReply;
    default: return PSStatUnknownParseError;
    }
}

PSStatErrCode PSStatusLog::MapOFXStatusToPSStat(std::int32_t code) {
    switch (code) {
    case OEStatusSuccess: return PSStatSuccess;
    case OEStatusSignOnRefused: return PSStatSignOnRefused;
    case OEStatusInvalidAccount: return PSStatInvalidAccount;
    case OEStatusAccountError: return PSStatAccountError;
    case OEStatusAccountNotFound: return PSStatAccountNotFound;
    case OEStatusAccountClosed: return PSStatAccountClosed;
    case OEStatusAccountNotAuthorized: return PSStatAccountNotAuthorized;
    case OEStatusDateTooEarly: return PSStatDateTooEarly;
    case OEStatusDateTooLate: return PSStatDateTooLate;
    case OEStatusAlreadyPaid: return PSStatAlreadyPaid;
    case OEStatusAlreadyCancelled: return PSStatAlreadyCancelled;
    case OEStatusUnknownRecord: return PSStatUnknownRecord;
    case OEStatusInvalidDate: return PSStatInvalidDate;
    case OEStatusVersionTooOld: return PSStatVersionTooOld;
    case 3001: return PSStatRefusal3001;
    case 3002: return PSStatRefusal3002;
    case 3003: return PSStatRefusal3003;
    case 3004: return PSStatRefusal3004;
    case 3005: return PSStatRefusal3005;
    case OEStatusInvalidSignOn: return PSStatSignOnRefused;
    case OEStatusUserIDInUse: return PSStatUserIDInUse;
    case OEStatusPinLocked: return PSStatPinLocked;
    default: return PSStatRequestRefused;
    }
}

PSStatErrCode PSStatusLog::MapVOZStatusToPSStat(std::int64_t number) {
    constexpr std::int64_t firstRefusal = 900000, lastRefusal = 999999;
    constexpr std::int64_t firstClientError = 400000, lastClientError = 499999;
    if (number == 0) return PSStatSuccess;
    if (number >= firstRefusal && number <= lastRefusal) return PSStatGatewayRefusedRequest;
    if (number >= firstClientError && number <= lastClientError) return PSStatGatewayRejectedClient;
    return PSStatGatewayError;
}
