// The sign-up's panes about the company: what they check, and what they store.
#include "foundation/fieldchecks.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/table.h"
#include "host/hostbase/codes.h"
#include "host/storehost/transactionguards.h"
#include "mapping/pscprefs.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "rules/editchecks.h"
#include "service/psverify.h"
#include "wizards/setupchecks.h"
#include "wizards/signuphelpers.h"
#include "wizards/wizapply.h"

#include <cstring>

using namespace form::SignUp;
using namespace SignUp;
namespace checkup = form::Checkup;

namespace {

struct Requirement {
    bool met;
    TextId warning;
    std::int16_t field;
};

// Warns of the first that is not met.
bool Require(FormMgrTag* form, std::initializer_list<Requirement> requirements) {
    for (const Requirement& one : requirements) {
        if (!one.met) return Refuse(one.warning, {form, one.field});
    }
    return true;
}

bool IsFilled(const char* text) { return !IsStringBlank(text); }

bool IsSameBank(const CoPayAcct& a, const CoPayAcct& b) {
    return std::strncmp(a.bankName, b.bankName, sizeof a.bankName) == 0 &&
           std::strncmp(a.routingNumber, b.routingNumber, sizeof a.routingNumber) == 0 &&
           std::strncmp(a.accountNumber, b.accountNumber, sizeof a.accountNumber) == 0;
}

void SetStreetAddress(PrefsTag& company, const applyWizardData& data) {
    company.SetStrtAddr1(data.streetAddress.line1);
    company.SetStrtAddr2(data.streetAddress.line2);
    company.SetStrtCity(data.streetAddress.city);
    company.SetStrtState(data.streetState);
    company.SetStrtZip(data.streetZip);
}

bool StoreContact(const AContact& contact) {
    CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    RollbackOnExit transaction;
    return transaction && payroll.SetContact(contact) && payroll.SetPSMSfieldChangeFormat(1) && transaction.Commit();
}

} // namespace

bool CheckPayrollAccount(const CAccnt& account, bool save) {
    if (!account.IsValid()) return Refuse(text::ChooseServiceAccount);
    CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    CAccnt stored;
    payroll.GetServiceLiabAccnt(stored);
    return !save || stored.GetRecNum() == account.GetRecNum() || CheckSaved(StoreWithdrawalAccount(account));
}

bool CheckPayrollBankInfo(const CoPayAcct& bank, FormMgrTag* form, std::int16_t nameField, std::int16_t routingField,
                          std::int16_t accountField) {
    if (!IsFilled(bank.bankName)) return Refuse(text::EnterBankName, {form, nameField});
    if (!ACHCheckDigitOK(bank.routingNumber)) {
        Refuse(text::EnterRoutingNumber, {form, routingField});
        ShowHelp();
        return false;
    }
    const bool fits = strnlen(bank.accountNumber, sizeof bank.accountNumber) <= longestAccountNumber;
    return (fits && IsValidBankNumberFormat(bank.accountNumber)) ||
           Refuse(text::EnterBankAccountNumber, {form, accountField});
}

// --- the frame's checks

bool CWizApply::OnValidatePane(std::int16_t pane) {
    switch (pane) {
    case WelcomePane:
    case DepositWelcomePane: return ValidateEmployerID();
    case checkup::NamesPane: return ValidateEmployeeNames();
    case checkup::MergePane: return ValidateMerges();
    case checkup::RatesPane:
        for (std::int32_t row = 0; row < std::ssize(m_rates); ++row) {
            if (ValidTaxRate(row, m_rates[static_cast<std::size_t>(row)].rate)) continue;
            TableSelect(ObjTable({m_form, checkup::RatesTable}), row, 1);
            return false;
        }
        return true;
    default: return true;
    }
}

bool CWizApply::ValidateEmployerID() {
    const ObjectPlace field(m_form, checkup::FederalEmployerID);
    if (!IsFilled(m_federalEmployerID)) return Refuse(text::SignUpNeedsEmployerID, field);
    Util::TString id = m_federalEmployerID;
    if (!FederalIDType(id).IsValid()) {
        ObjRefresh(field);
        return Refuse(text::EmployerIDNotValid, field);
    }
    if (id.str() == GetPreferences()->GetEmpID().str() || !PSRestrictCompanyInfoEmployerID(m_federalEmployerID, true))
        return true;
    ObjSelect(field);
    return false;
}

bool CWizApply::ValidateMerges() {
    for (std::int32_t row = 0; HasMergeTarget() && row < std::ssize(m_mergeItems); ++row) {
        const CVfyMergeItem& candidate = m_mergeItems[static_cast<std::size_t>(row)];
        if (!candidate.selected || candidate.item.CanMerge(m_otherTaxes[static_cast<std::size_t>(m_mergePos)]) == 0)
            continue;
        WarnMsgO({HERE}, textlist::Service, Filled(text::ItemCannotBeMerged, std::string(candidate.name)));
        TableSelect(ObjTable({m_form, checkup::MergeTable}), row, 0);
        return false;
    }
    return true;
}

bool CWizApply::OnValidateField(std::int16_t, std::int16_t field, FormObjTag*, char* text, bool, bool) {
    constexpr std::uint32_t maxPhoneLength = 100;
    if (field == Phone || field == Fax) FormatUSPhoneNumber(text, maxPhoneLength + 1);
    return true;
}

bool CWizApply::OnBeforeKey(FormMgrTag* form, std::int16_t pane, std::int16_t field, KeyEvent& key) {
    if (pane == StepsPane || pane == WelcomePane) return OnBeforeWizardKey(form, pane, key.code, key);
    const bool isAddress = field == LegalLine1 || field == LegalLine2 || field == LegalCity;
    if (pane != LegalAddressPane || (field != LegalName && !isAddress)) return false;
    if (!(isAddress ? LegalAddrCharsKey(key) : LegalNameCharsKey(key))) {
        key.code = 0; // drops the key
        ObjSelect({form, field});
    }
    if (key.code >= 'a' && key.code <= 'z') key.code = static_cast<std::int16_t>(key.code - 'a' + 'A');
    return false;
}

// --- Next

bool CWizApply::LeaveWelcomePane() {
    if (GetPreferences()->GetPayrollSetting() != PayrollOn) return Refuse(text::PayrollIsOffForSignUp);
    if (m_type != ApplySignUp) return true;
    GetPreferences()->SetEmpID(m_federalEmployerID);
    return WritePreferences();
}

bool CWizApply::LeaveLegalAddressPane() {
    const applyWizardData& data = *m_applyData;
    const applyWizardData::Address& address = data.legalAddress;
    if (!Require(m_form, {{IsFilled(data.legalName), text::SignUpNeedsLegalName, LegalName},
                          {IsLegalNameString(data.legalName), text::IllegalNameCharacter, LegalName},
                          {IsFilled(address.line1), text::SignUpNeedsLegalLine, LegalLine1},
                          {IsLegalAddrString(address.line1), text::IllegalAddressCharacter, LegalLine1},
                          {IsLegalAddrString(address.line2), text::IllegalAddressCharacter, LegalLine2},
                          {IsFilled(address.city), text::SignUpNeedsLegalCity, LegalCity},
                          {IsLegalAddrString(address.city), text::IllegalAddressCharacter, LegalCity},
                          {data.legalState != 0, text::SignUpNeedsLegalState, LegalState},
                          {IsValidZipUS(data.legalZip), text::SignUpNeedsLegalZip, LegalZip}})) {
        return false;
    }
    PrefsTag& company = *GetPreferences();
    company.SetLegalName(data.legalName);
    company.SetLegalAddr1(address.line1);
    company.SetLegalAddr2(address.line2);
    company.SetLegalCity(address.city);
    company.SetLegalState(data.legalState);
    company.SetLegalZip(data.legalZip);
    return WritePreferences();
}

bool CWizApply::LeaveMailAddressPane() {
    const applyWizardData& data = *m_applyData;
    PrefsTag& company = *GetPreferences();
    company.SetMailAddr1(data.mailAddress.line1);
    company.SetMailAddr2(data.mailAddress.line2);
    company.SetMailCity(data.mailAddress.city);
    company.SetMailState(data.mailState);
    company.SetMailZip(data.mailZip);
    company.SetStrtAddrEnabled(static_cast<std::uint8_t>(data.streetChoice));
    // Its pane is left out, but later uploads take the street address from the preferences.
    if (data.streetChoice == StreetSameAsMailing) SetStreetAddress(company, data);
    return WritePreferences();
}

bool CWizApply::LeaveStreetAddressPane() {
    SetStreetAddress(*GetPreferences(), *m_applyData);
    return WritePreferences();
}

bool CWizApply::LeavePrincipalPane() {
    const applyWizardData& data = *m_applyData;
    if (!Require(m_form, {{IsFilled(data.principalFirstName), text::EnterPrincipalFirstName, PrincipalFirst},
                          {IsFilled(data.principalLastName), text::EnterPrincipalLastName, PrincipalLast}})) {
        return false;
    }
    return CheckSaved([&] {
        CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
        RollbackOnExit transaction;
        return transaction && payroll.SetPrincipalFirstName(data.principalFirstName) &&
               payroll.SetPrincipalLastName(data.principalLastName) &&
               payroll.SetPrincipalMidIni(data.principalMidIni) && payroll.SetPrincipalTitle(data.principalTitle) &&
               payroll.SetPSMSfieldChangeFormat(1) && transaction.Commit();
    }());
}

bool CWizApply::LeaveBankPane() {
    if (!CheckPayrollAccount(m_liabilityAccount, true)) {
        ObjSelect({m_form, LiabilityAccount});
        return false;
    }
    if (!CheckPayrollBankInfo(m_bank, m_form, BankName, RoutingNumber, AccountNumber)) return false;
    m_bankConfirmed = m_bankConfirmed || Ask(text::BankDetailsQuestion, DefaultNo);
    CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    const CoPayAcct stored = payroll.GetServiceBankAccount();
    if (!m_bankConfirmed) {
        if (IsFilled(stored.accountNumber)) MessageContextContainer({HERE}).InfoMsgO(text::StoredBankStays);
        else Refuse(text::BankDetailsNeeded); // the application is not sent without one
        return true;
    }
    if (IsSameBank(m_bank, stored)) return true;
    m_bankChanged = true;
    return CheckSaved(payroll.SetServiceBankAccount(m_bank));
}

bool CWizApply::LeaveFrequencyPane() {
    enum : std::int16_t { PaysMonthly = 1, PaysSemiweekly, PaysOtherwise, DoesNotKnow };
    const std::int16_t frequency = m_applyData->taxPaymentFrequency;
    if (!CheckSaved(GetPPayrollDynPrefs()->SetTaxPaymentFrequency(frequency))) return false;
    if (frequency < PaysMonthly || frequency > DoesNotKnow) return Refuse(text::ChooseAnAnswer);
    if (frequency >= PaysOtherwise && !IsDepositOnly()) {
        MessageContextContainer({HERE}).InfoMsgO(
            frequency == DoesNotKnow ? text::FrequencyWillBeFound : text::FrequencyWillBeChecked);
    }
    return true;
}

bool CWizApply::LeaveFilingPane() {
    enum : std::int16_t { Paper = 1, Media, Electronic, None };
    applyWizardData& data = *m_applyData;
    const std::int16_t method = data.filingMethod;
    if (method < Paper || method > None) return Refuse(text::ChooseAnAnswer);
    data.filingFlag1 = method == Paper;
    data.filingFlag2 = method == Electronic;
    data.filingFlag3 = method == Media;
    return method > Media || !Ask(text::OtherFilingMethodQuestion, DefaultNo) || Refuse(text::UseAgencyFilingMethod);
}

bool CWizApply::LeaveContactPane() {
    constexpr std::size_t phoneDigits = 10;
    const AContact& contact = m_applyData->contact;
    return Require(m_form,
                   {{IsFilled(contact.firstName), text::EnterContactFirstName, ContactFirst},
                    {IsFilled(contact.lastName), text::EnterContactLastName, ContactLast},
                    {strnlen(contact.phone, sizeof contact.phone) >= phoneDigits, text::EnterContactPhone, Phone},
                    {IsFilled(contact.eMail), text::EnterContactEMail, EMail}}) &&
           CheckSaved(StoreContact(contact));
}
