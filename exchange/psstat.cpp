#include "exchange/psstat.h"

#include "exchange/psqueue.h"
#include "exchange/statustexts.h"
#include "foundation/payrollstatus.h"
#include "host/commandhub/runner.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/texts.h"
#include "host/recordstore/element.h"
#include "host/wageassets/resources.h"
#include "resources/texts/status.h"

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

// Null empties a text, "" keeps it.
void Replace(std::string& text, const char* other, std::int32_t limit) {
    if (!other) text.clear();
    else if (*other) text = CutToWidth(other, limit);
}

bool IsInformation(PSStatErrCode code) {
    return PSStatusLog::IsStatusOK(code) || code == PSStatAborted || code == PSStatCancelled;
}

bool IsGatewayError(PSStatErrCode code) { return code >= 34 && code <= PSStatGatewayError; }

void ShowConnectError() {
    constexpr MessageReturnTag helpButton = 0;
    const std::int32_t answer = MessageContextContainer({HERE}).VXMSG_MessageO(
        {.icon = IconWarning,
         .buttonSet = ButtonSet::Labelled,
         .caption = text::CannotConnectCaption,
         .buttons = {text::CannotConnectHelpButton, text::CannotConnectCloseButton},
         .text = text::CannotConnect});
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
    constexpr std::int32_t serverLimit = 3000;
    const Util::Ops::Message trace = Util::GetOps().MessageFunctor(Util::LogTrace, 6, HERE);
    if (m_logging && m_code == PSStatNothing)
        trace("\n\nOnline Payroll Session: [%s]\n", DateAndTimeToString(GetVXSystemTime(), 0));
    if (m_code == PSStatSuccessWithText || m_code == PSStatAborted) return true;

    m_desc = desc;
    m_kind = kind;
    m_code = code;
    Replace(m_info, info, 1000);
    Replace(m_param, param, 5000);
    const bool hasRoom = CutToWidth(m_server, serverLimit - 4) == m_server; // for a line end and a few characters
    if (detail && *detail && m_server != detail && hasRoom)
        m_server = CutToWidth(m_server + (m_server.empty() ? "" : "\n") + detail, serverLimit);

    if (m_logging) {
        if (const std::string line = LogLine(detail); !line.empty()) trace("%s", line + "\n");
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
    if (IsGatewayError(m_code)) return TextOf(text::CannotConnect);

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
    if (IsGatewayError(m_code)) return ShowConnectError();
    const std::string message = GetMessage();
    if (message.empty()) return;

    if (!IsInformation(m_code)) return VXWarnMsgO({HERE}, message);
    if (m_display < PSShowAll) return;
    // Whoever signs in with several factors is told by the sign-in page.
    if (m_code == PSStatSuccess && PayrollStatus::CheckIfPayrollKYBMFAIsEnabled()) return;
    VXInfoMsgO({HERE}, message);
}

void PSStatusLog::ShowDD4VStatusMessage() const {
    constexpr PSStatErrCode paymentsSent = 93;
    const std::string message = TextOf(TextsOfCode(m_vendorCode).shown);
    if (m_display == PSShowNothing || message.empty()) return;
    if (m_vendorCode != paymentsSent) VXWarnMsgO({HERE}, message);
    else if (m_display == PSShowAll) VXInfoMsgO({HERE}, message);
}

PSStatErrCode PSStatusLog::MapOEBuildToPSStat(OEBuildStatus status) {
    constexpr std::array<std::int16_t, 4> codes = {1, 45, 46, 47};
    const std::int32_t code = EntryOf(codes, status);
    return code ? code : 48;
}

PSStatErrCode PSStatusLog::MapOENetToPSStat(OENetStatus status) {
    constexpr std::array<std::int16_t, 30> codes = {1,  12, 10, 4,  15, 11, 21, 18, 9,  17, 13, 6,  5,  14, 19,
                                                    20, 8,  16, 26, 25, 27, 23, 28, 24, 31, 7,  32, 29, 22, 30};
    const std::int32_t code = EntryOf(codes, status);
    return code ? code : 33;
}

PSStatErrCode PSStatusLog::MapOEParseToPSStat(OEParseStatus status) {
    constexpr std::array<std::int16_t, 8> codes = {1, 37, 38, 39, 40, 41, 43, 1};
    const std::int32_t code = EntryOf(codes, status);
    return code ? code : 44;
}

PSStatErrCode PSStatusLog::MapOFXStatusToPSStat(std::int32_t code) {
    constexpr std::int32_t codes[][2] = {
        {0, 1},     {101, 59},  {2001, 61}, {2002, 62},  {2003, 63},  {2004, 64},  {2005, 65}, {2014, 66},
        {2015, 67}, {2016, 68}, {2017, 69}, {2018, 70},  {2020, 71},  {2021, 72},  {3001, 78}, {3002, 74},
        {3003, 75}, {3004, 76}, {3005, 77}, {15500, 59}, {15501, 57}, {15502, 58},
    };
    const auto* found = std::ranges::find(codes, code, [](const auto& row) { return row[0]; });
    return found != std::end(codes) ? (*found)[1] : 60;
}

PSStatErrCode PSStatusLog::MapVOZStatusToPSStat(std::int64_t number) {
    if (number == 0) return PSStatSuccess;
    if (number >= 900000 && number <= 999999) return 34;
    if (number >= 400000 && number <= 499999) return 35;
    return PSStatGatewayError;
}
