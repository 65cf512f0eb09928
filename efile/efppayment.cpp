#include "efile/efppayment.h"

#include "efile/efpshared.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/epayrules.h"
#include "host/storehost/failedreads.h"
#include "resources/texts/warnings.h"

#include <string>

namespace EFP {
namespace {

constexpr const char* georgiaRules = "GA-GAV-PAYMENT"; // payments under these rules need the third code

bool IsComplete(const CAccnt& account) {
    return !account.GetAccountNumber().IsEmpty() && !account.GetRoutingNumber().IsEmpty() &&
           account.GetPayrollEFPBankAccountType() != EPayAccountNone;
}

void FillBankAccount(IEFPBankAccountAdapter& bank, const CAccnt& account) {
    bank.checking = account.GetPayrollEFPBankAccountType() == EPayAccountChecking;
    bank.accountNumber = account.GetAccountNumber();
    bank.routingNumber = account.GetRoutingNumber();
    bank.companyName = GetPreferences()->GetCompanyName();
    bank.flag = true;
    bank.accountName = account.GetName();
}

IEFPContactInformationAdapter ContactAtLegalAddress(const Util::TString& name, const Util::TString& phone) {
    const PrefsTag& prefs = *GetPreferences();
    IEFPContactInformationAdapter contact;
    contact.name = name;
    contact.address = prefs.GetLegalAddr1() + " " + prefs.GetLegalAddr2();
    contact.city = prefs.GetLegalCity();
    contact.state = StateNameFromStateType(prefs.GetLegalState());
    contact.zip = prefs.GetLegalZip();
    contact.phone = phone;
    contact.email = GetPDynPrefs()->GetEmailAddress();
    return contact;
}

} // namespace

HRESULT EFPPayment::Initialize() {
    const auto check = OpenLiabilityCheck(m_check);
    // No response could be matched to a check without an ID: it would be paid, and later deleted as unanswered.
    if (!check || check->GetEfpServerId() == 0) return E_FAIL;
    SetLocalTransactionId(check->GetEfpServerId());
    if (check->IsVoid()) return E_FAIL; // its e-pay amount is still set
    return EFPTransaction::Initialize();
}

HRESULT EFPPayment::Preprocess() {
    bool warned = false;
    HRESULT result = GetTransactionProcessor()->CreatePayment(m_request);
    if (SUCCEEDED(result)) result = SetPaymentData(m_request, warned);
    return FAILED(result) ? result : EFPTransaction::Preprocess();
}

HRESULT EFPPayment::SetPaymentData(IEFPPaymentAdapter& request, bool& warned) {
    const ReadWatch reads; // a payment must not go out with a field that is empty only because it was unreadable
    const auto warn = [&](TextId warning) {
        if (reads.Failed()) return E_FAIL;
        WarnMsgO({HERE}, warning);
        warned = true;
        return E_FAIL;
    };
    const auto check = OpenLiabilityCheck(m_check);
    if (!check || !m_upcoming) return E_FAIL;

    FillPayment(request, *check);
    if (request.rulesId == georgiaRules && request.rulesCode3.IsEmpty()) return warn(text::GeorgiaPaymentCodeMissing);
    if (const HRESULT result = FillSubcategories(request, *check); FAILED(result)) return result;
    const CAccnt account = check->GetAccount();
    if (!IsComplete(account)) return warn(text::EPayBankAccountIncomplete);
    FillBankAccount(request.bankAccount, account);

    request.paymentInformation.amount = -check->GetAmount();
    request.paymentInformation.total = BalAdd(check->GetEPayOtherAmount(), check->GetEPayAmount());
    request.companyContact = ContactAtLegalAddress(request.legalName, GetPreferences()->GetPhoneNum());
    request.taxFormContact =
        ContactAtLegalAddress(GetPDynPrefs()->GetPsTaxFormContact(), GetPDynPrefs()->GetPsTaxFormPhone());
    return reads.Failed() ? E_FAIL : S_OK;
}

void EFPPayment::FillPayment(IEFPPaymentAdapter& request, const CLiabilityCheck& check) const {
    const EPayRules& rules = check.GetEPayRules();
    char taxId[128] = {};
    GetPreferences()->GetCompanyTaxID(taxId);

    request.jurisdiction = m_upcoming->GetJurisdictionID();
    request.recordName = m_upcoming->recordName;
    request.paymentText = m_upcoming->text;
    request.rulesId = rules.GetCode(0);
    request.rulesCode2 = rules.GetCode(1);
    request.transactionNumber = std::to_string(check.GetEfpServerId());
    request.checkDate = check.GetDate();
    request.companyTaxId = taxId;
    request.rulesCode3 = rules.GetCode(2);
    request.legalName = GetPreferences()->GetLegalName();
    request.period = {true, m_upcoming->periodStart, m_upcoming->periodEnd};
    request.checkReference = check.GetDocument();
    request.amount = check.GetEPayAmount();
    request.reasonCode = check.GetPaymentReasonCode();
    request.reasonKey = GetPaymentReasonCodeValueString(request.reasonCode);
    request.paymentNumber = m_upcoming->number;
}

HRESULT EFPPayment::FillSubcategories(IEFPPaymentAdapter& request, CLiabilityCheck& check) const {
    request.subcategories = IEFPSubcategoryListAdapter();
    for (std::int32_t i = 0; i < check.GetNumLines(); ++i) {
        const TargType* line = check.GetPaymentLine(i);
        if (!line) continue;
        IEFPSubcategoryAdapter entry;
        if (const HRESULT result = request.CreateSubcategory(entry); FAILED(result)) return result;
        const CCPayItem item = line->GetPayItem();
        entry.taxLaw = std::to_string(item.GetTaxLaw());
        entry.amount = line->GetAmount();
        entry.wageBase = FindWagebaseForPayItem(item);
        entry.itemName = item.GetName();
        if (const HRESULT result = request.subcategories.Add(entry); FAILED(result)) return result;
    }
    return S_OK;
}

BalType EFPPayment::FindWagebaseForPayItem(const CCPayItem& item) const {
    const auto found = m_upcoming->wageBases.find(item.GetRecNum());
    return m_combined || found == m_upcoming->wageBases.end() ? BalFromCents(0) : found->second;
}

Util::TString EFPPayment::GetPaymentReasonCodeValueString(const Util::TString& code) const {
    const ISubmitMethodAdapter method = m_upcoming->GetSubmitMethod(EPaySubmitMethod);
    for (const Util::TString& key : method.GetActivePaymentReasonCodeList()) {
        if (method.GetPaymentReason(key).code == code) return key;
    }
    return {};
}

HRESULT EFPPayment::SubmitRequest() {
    Log::Information(
        "Syncing and submitting payment to EFE, token=%d, VX filing id=%d", GetEFPToken(), GetTransactionID());
    if (!FileAndPayVersionManager::GetInstance().IsCredentialStorageAvailable()) {
        return GetTransactionProcessor()->SyncSubmitPayment(
            GetServiceCredentials(), m_request, GetEFPToken(), GetTransactionResponseList());
    }
    const auto submit = [this](const auto& credentials, bool remember, auto& out) {
        return GetTransactionProcessor3()->SyncSubmitPaymentWithCredential(
            GetServiceCredentials(), m_request, credentials, remember, GetEFPToken(), out);
    };
    const ISubmitMethodAdapter method = m_upcoming->GetSubmitMethod(EPaySubmitMethod);
    return SubmitWithStoredSignIn(method.key, submit, GetTransactionResponseList());
}

} // namespace EFP
