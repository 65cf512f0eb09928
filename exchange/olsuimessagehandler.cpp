#include "exchange/olsuimessagehandler.h"

#include "efile/vendordatarequestsummary.h"
#include "exchange/onlinepayroll.h"
#include "exchange/payrolldatarequestsummary.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/table.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/delivery.h"
#include "host/ledgerentries/account.h"
#include "host/small/editioninfo.h"
#include "host/small/remotesession.h"
#include "host/wageassets/resources.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "rules/latepayments.h"
#include "service/psverify.h"
#include "service/sessionpin.h"
#include "updates/updatechannels.h"

#include <string.h>
#include <algorithm>
#include <memory>
#include <vector>

namespace {

Util::TString TextOf(const COLSMessage& message, std::int32_t number) {
    return ValueOf<Util::TString>(message, number);
}

// --- payments that are too old to be sent

struct RestrictedPaymentList {
    std::vector<SummaryLine> lines; // by date
    DateType32 cutoff;
};

RestrictedPaymentList RestrictedPayments(const CPayrollDataRequestSummary& summary) {
    RestrictedPaymentList list{.cutoff = summary.GetDirectDepositCutoffDate()};
    summary.GetVendorRequestSummary().GetExpiredDD4VPayments(list.lines);
    const std::vector<SummaryLine> paychecks = summary.GetLateDirectDepositLines();
    list.lines.insert(list.lines.end(), paychecks.begin(), paychecks.end());
    std::ranges::stable_sort(list.lines, {}, &SummaryLine::sortDate);
    return list;
}

std::int64_t RestrictedPaymentsFormProc(const RestrictedPaymentList& list, FormWinTag* form, FormEventType event) {
    if (event == FormEvent::Build)
        FormWinSetObjTitle(form, form::PaymentsTooOld::Title,
                           ParamString(ResourceText(text::PaymentsTooOld), DateToString(list.cutoff, FourDigitYear)));
    if (event == FormEvent::Center) FormWinCenterWindow(form);
    return 0;
}

std::int64_t RestrictedPaymentsTableProc(const RestrictedPaymentList& list, TableTag* table, std::int16_t message,
                                         std::int64_t value, void* buffer) {
    const Column columns[] = {
        Column(&SummaryLine::date, Column::ReadOnly), Column(&SummaryLine::kind, Column::ReadOnly),
        Column(&SummaryLine::name, Column::ReadOnly), Column(&SummaryLine::amount, Column::ReadOnly)};
    auto* const row = static_cast<SummaryLine*>(buffer);
    switch (message) {
    case TableMessage::RowCount: return std::ssize(list.lines);
    case TableMessage::ReadRow:
        if (value >= 0 && value < std::ssize(list.lines)) *row = list.lines[static_cast<std::size_t>(value)];
        return 0;
    case TableMessage::Columns: return TableSetOffsets(table, columns);
    case TableMessage::MakeBuffer: return reinterpret_cast<std::int64_t>(new SummaryLine);
    case TableMessage::ClearBuffer: *row = {}; return 1;
    case TableMessage::FreeBuffer: delete reinterpret_cast<SummaryLine*>(value); return 1;
    default: return 0;
    }
}

} // namespace

void* COLSUIMessageHandler::DispatchToHandler(COLSMessage* message, COLSMessageHandler* handler,
                                              COnlinePayroll* owner) {
    return handler ? handler->HandleMessage(message) : COLSUIMessageHandler(owner).HandleMessage(message);
}

// --- before a send

void* COLSUIMessageHandler::HandleWarnInsufficientFunds(COLSMessage* message) {
    WarnMsgO({HERE}, textlist::Restrictions,
             ParamString(ResourceText(text::InsufficientFunds), TextOf(*message, OLSParam::AmountNeeded),
                         TextOf(*message, OLSParam::Balance), TextOf(*message, OLSParam::AccountName)));
    return nullptr;
}

void* COLSUIMessageHandler::HandleWarnRestrictedPayments(COLSMessage* message) {
    const auto* const summary = message->GetParam<const CPayrollDataRequestSummary>(OLSParam::RequestSummary);
    if (!summary) return nullptr;
    const RestrictedPaymentList list = RestrictedPayments(*summary);
    const TableProc rows = [&list](auto... arguments) { return RestrictedPaymentsTableProc(list, arguments...); };
    const FormProc procedure = [&list](FormWinTag* window, FormEventType event, auto...) {
        return RestrictedPaymentsFormProc(list, window, event);
    };
    FormWinCreate(GetVXPInstance(), form::PaymentsTooOld::Id, procedure, nullptr, 0, nullptr, true, nullptr,
                  {{form::PaymentsTooOld::Table, rows, sizeof(SummaryLine)}});
    return nullptr;
}

void* COLSUIMessageHandler::HandleWarnPrevQtrPayments(COLSMessage*) {
    WarnMsgO({HERE}, text::PaychecksOfEarlierQuarter);
    return nullptr;
}

void* COLSUIMessageHandler::HandleWarnLateVendorPayment(COLSMessage* message) {
    return WarnAboutLateVendorPayment(
               message->GetParam<const DateType32>(OLSParam::CutoffDate), text::LateVendorPayment.entry) >= 0
               ? message
               : nullptr;
}

void* COLSUIMessageHandler::HandleWarnLateVendorDDPayment(COLSMessage* message) {
    return WarnAboutLateVendorPayment(
               message->GetParam<const DateType32>(OLSParam::CutoffDate), text::LateVendorDeposit.entry) >= 0
               ? message
               : nullptr;
}

void* COLSUIMessageHandler::HandleWarnLatePayroll(COLSMessage* message) {
    const std::int32_t result = WarnAboutLatePayroll(
        ValueOf<std::uint8_t>(*message, OLSParam::TaxesLate),
        ValueOf<std::uint8_t>(*message, OLSParam::DirectDepositLate),
        message->GetParam<const DateType32>(OLSParam::EarliestLateDate));
    return result >= 0 ? message : nullptr;
}

void* COLSUIMessageHandler::HandleCantCreatePayrollQueue(COLSMessage*) {
    Log::Fatal("Cannot Continue -- Creation of COfxPayrollQueue failed.");
    return nullptr;
}

void* COLSUIMessageHandler::HandlePromptForLiability(COLSMessage* message) {
    auto* const account = message->GetParam<CAccnt>(OLSParam::LiabilityAccount);
    return account && PSPromptForLiability(account) ? account : nullptr;
}

// --- during a send

void* COLSUIMessageHandler::HandleGetPin(COLSMessage* message) {
    auto* const out = message->GetParam<char>(OLSParam::PinBuffer);
    const std::uint32_t limit = ValueOf<std::uint32_t>(*message, OLSParam::PinLimit);
    if (!out) return nullptr;
    memset(out, 0, std::size_t{limit} + 1);
    constexpr std::int32_t pinPromptOption = 851; // the host layer ignores it
    char pin[maxPinLength + 1] = {};
    const bool given = OLPayrollGetPin(pin, pinPromptOption) && pin[0] != '\0';
    if (given) memcpy(out, pin, strnlen(pin, std::min(limit, maxPinLength)));
    explicit_bzero(pin, sizeof pin);
    SetOutParam<std::uint8_t>(*message, OLSParam::PinGiven, given);
    return nullptr;
}

void* COLSUIMessageHandler::HandleGetProgressDialogSettings(COLSMessage* message) {
    SetOutParam<std::uint8_t>(*message, OLSParam::ProgressHidden, 0);
    SetOutParam<std::int64_t>(*message, OLSParam::HiddenSeconds, 0);
    return nullptr;
}

void* COLSUIMessageHandler::HandleTimeMismatch(COLSMessage* message) { return DisplayTimeMisMatchDialogs(message); }

void* COLSUIMessageHandler::HandleForceCloseSendCenter(COLSMessage* message) {
    if (m_owner) m_owner->SetForcefullyCloseSendCenter(ValueOf<std::uint8_t>(*message, OLSParam::MustClose) == 1);
    return nullptr;
}

void* COLSUIMessageHandler::HandleRecordVendorResponse(COLSMessage* message) {
    if (m_owner)
        m_owner->OnVendorResponse(TextOf(*message, OLSParam::VendorTitle), TextOf(*message, OLSParam::VendorReport));
    return nullptr;
}

void* COLSUIMessageHandler::HandleResponseDataChanged(COLSMessage* message) {
    using ItemType = COnlineSendManager::ItemType;
    if (!m_owner) return nullptr;
    const bool more = m_owner->OnResponseDataChanged(
        static_cast<ItemType>(ValueOf<std::uint32_t>(*message, OLSParam::ResponseGroup)),
        static_cast<ItemType>(ValueOf<std::uint32_t>(*message, OLSParam::ResponseDetail)),
        ValueOf<std::int16_t>(*message, OLSParam::ResponseIndex));
    SetOutParam<std::uint8_t>(*message, OLSParam::WantsNextIndex, more);
    return nullptr;
}

// --- after a send

void* COLSUIMessageHandler::HandleLaunchForegroundDownload(COLSMessage* message) {
    const Util::TString channels = DeliverySystemChannelMap::Instance().MapPatchNameInChannelList("Patch~Payroll");
    SetOutParam<std::int32_t>(*message, OLSParam::DownloadResult, DownloadChannelInForeground(channels));
    return nullptr;
}

void* COLSUIMessageHandler::HandleUpdatePayrollInstructMsg(COLSMessage* message) {
    const bool simple = CActiveSKU().GetDetails().HasFeature("NUN_Corvane");
    const Util::TString edition = ResourceText(simple ? text::SimpleEditionName : text::EditionName);
    WarnMsgO({HERE}, textlist::Service,
             Util::FormatText(ResourceText(text::PayrollUpdateFailed).c_str(), edition,
                              ValueOf<std::int16_t>(*message, OLSParam::DownloadError)));
    return nullptr;
}
