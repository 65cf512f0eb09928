// The accessors that every transaction object has, for the header and for line 0.
#include "host/corekit/tstring.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/postings/epayrules.h"
#include "host/postings/setter.h"
#include "host/recordstore/element.h"

namespace {
constexpr std::int32_t statusWidth = 32;
constexpr std::int32_t reasonWidth = 32;

std::string Cut(const char* text, std::int32_t width) { return CutToWidth(text ? text : "", width); }
} // namespace

std::int32_t CTransaction::SetDate(DateType32 date) { return Set("SetDate", &TransRecord::date, date); }
std::int32_t CTransaction::SetThruDate(DateType32 date) { return Set("SetThruDate", &TransRecord::thruDate, date); }
Util::TString CTransaction::GetDocument() const { return Head().document; }
std::int32_t CTransaction::SetDocument(const char* number) {
    return Set("SetDocument", [&] { Own().SetDocument(number); });
}
std::int32_t CTransaction::SetToBePrinted(bool print) {
    return Set("SetToBePrinted", &TransRecord::toBePrinted, print);
}
std::int32_t CTransaction::SetPayrollServiceID(std::uint32_t id) {
    return Set("SetPayrollServiceID", &TransRecord::payrollServiceID, id);
}
std::int32_t CTransaction::SetOnService(bool on) { return Set("SetOnService", &TransRecord::onService, on); }
std::int32_t CTransaction::SetOnlineState(OnlineStateType state) {
    return Set("SetOnlineState", &TransRecord::onlineState, state);
}
std::int32_t CTransaction::SetPayrollEverSent(std::uint8_t sent) {
    return Set("SetPayrollEverSent", &TransRecord::payrollEverSent, sent);
}
std::int32_t CTransaction::SetDraft(bool draft) { return Set("SetDraft", &TransRecord::isDraft, draft); }

std::int32_t CTransaction::SetVendorDirectDeposit(bool by) {
    return Set("SetVendorDirectDeposit", &TransRecord::vendorDirectDeposit, by);
}
std::int32_t CTransaction::SetDirectDepositStatus(std::int32_t status) {
    return Set("SetDirectDepositStatus", &TransRecord::directDepositStatus, status);
}
Util::TString CTransaction::GetDirectDepositGuid() const { return Head().directDepositGuid; }
std::int32_t CTransaction::SetDirectDepositGuid(const char* guid) {
    return Set("SetDirectDepositGuid", &TransRecord::directDepositGuid, guid ? guid : "");
}
std::int32_t CTransaction::SetBankAccountId(std::int32_t id) {
    return Set("SetBankAccountId", &TransRecord::bankAccountId, id);
}

std::int32_t CTransaction::SetEfpServerId(std::uint32_t id) {
    return Set("SetEfpServerId", &TransRecord::efpServerId, id);
}
Util::TString CTransaction::GetEPayStatus() const { return Head().ePayStatus; }
std::int32_t CTransaction::SetEPayStatus(const char* status) {
    return Set("SetEPayStatus", &TransRecord::ePayStatus, Cut(status, statusWidth));
}
std::int32_t CTransaction::SetEPayAmount(const BalType& amount) {
    return Set("SetEPayAmount", &TransRecord::ePayAmount, amount);
}
std::int32_t CTransaction::SetEPayOtherAmount(const BalType& amount) {
    return Set("SetEPayOtherAmount", &TransRecord::ePayOtherAmount, amount);
}
Util::TString CTransaction::GetPaymentReasonCode() const { return Head().paymentReasonCode; }
std::int32_t CTransaction::SetPaymentReasonCode(const char* code) {
    return Set("SetPaymentReasonCode", &TransRecord::paymentReasonCode, Cut(code, reasonWidth));
}
std::int32_t CTransaction::SetEPaySubmit(bool submit) { return Set("SetEPaySubmit", &TransRecord::ePaySubmit, submit); }
const EPayRules& CTransaction::GetEPayRules() const {
    if (!m_rules || m_rules->GetRecNum() != Head().ePayRules) m_rules = std::make_unique<EPayRules>(Head().ePayRules);
    return *m_rules;
}
std::int32_t CTransaction::SetEPayRules(const EPayRules& rules) {
    return Set("SetEPayRules", &TransRecord::ePayRules, rules.GetRecNum());
}

BalType CTransaction::GetAmount() { return m_edit->GetTrans()->GetTarget(0)->GetAmount(); }
std::int32_t CTransaction::SetAmount(const BalType& amount) {
    return Set("SetAmount", [&] { Own().SetAllAmounts(amount); });
}
CName CTransaction::GetPayee() const { return Own().GetName(); }
std::int32_t CTransaction::SetPayee(const CName& payee) {
    return Set("SetPayee", [&] { Own().SetName(payee); });
}
CAccnt CTransaction::GetAccount() const { return Own().GetAccount(); }
std::int32_t CTransaction::SetAccount(const CAccnt& account) {
    return Set("SetAccount", [&] { Own().SetAccount(account); });
}
CClass CTransaction::GetClass() const { return Own().GetClass(); }
std::int32_t CTransaction::SetClass(const CClass& payClass) {
    return Set("SetClass", [&] { Own().SetClass(payClass); });
}
const char* CTransaction::GetMemo() const {
    const std::string& memo = Own().Fields().memo;
    return memo.empty() ? nullptr : memo.c_str();
}
std::int32_t CTransaction::SetMemo(const char* memo) {
    return Set("SetMemo", [&] { Own().SetStrMemo(memo); });
}
