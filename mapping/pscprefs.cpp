// Converts the company information for the upload.
#include "mapping/pscprefs.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/account.h"
#include "host/small/hostinfo.h"
#include "mapping/fieldwriter.h"
#include "service/derozurirav.h"
#include "service/payrollstatus.h"
#include "service/servicestates.h"
#include "wizards/applywizarddata.h"

#include <cstdint>
#include <string>

namespace {

using Util::FieldText;
using Writer = FieldWriter<OECompanyInfo>;

// --- the bank account and the contact, the same from both sources

constexpr std::size_t longestRoutingNumber = 9;
constexpr std::size_t loggedDigits = 4;

bool IsTooLong(Util::TextView number, std::size_t most, Log::Format error) {
    if (number.size() <= most) return false;
    Log::Error(error, std::string(number.substr(number.size() - loggedDigits)));
    return true;
}

std::unique_ptr<OEBankAccount> CompanyBankAccountToOfxBankAccount(const CoPayAcct& account) {
    auto result = NEW_OFX(BankAccount);
    if (!result) return nullptr;
    const Util::TextView routingNumber = FieldText(account.routingNumber);
    const Util::TextView accountNumber = FieldText(account.accountNumber);
    if (IsTooLong(routingNumber, longestRoutingNumber, "PS_ERROR: Bank routing number %s is too long\n") ||
        IsTooLong(accountNumber, longestAccountNumber, "PS_ERROR: Bank account number %s is too long\n"))
        return nullptr;
    result->SetType(OE_ID_BANKACCTFROM);
    const FieldWriter write(*result);
    write.Text<&OEBankAccount::SetBankID>(routingNumber);
    write.Text<&OEBankAccount::SetAccountID>(accountNumber);
    if (account.accountType == CompanyChecking) write.Number<&OEBankAccount::SetAccountType>(DepositToChecking);
    if (account.accountType == CompanySavings) write.Number<&OEBankAccount::SetAccountType>(DepositToSavings);
    return result;
}

std::unique_ptr<OEContact> CreateOfxContact(const AContact& contact) {
    auto result = NEW_OFX(Contact);
    if (!result) return nullptr;
    const FieldWriter write(*result);
    write.Text<&OEContact::SetFirstName>(FieldText(contact.firstName));
    write.Text<&OEContact::SetLastName>(FieldText(contact.lastName));
    write.Text<&OEContact::SetMidIni>(FieldText(contact.midIni));
    write.Text<&OEContact::SetTitle>(FieldText(contact.title));
    write.Text<&OEContact::SetPhone>(FieldText(contact.phone));
    write.Text<&OEContact::SetEMail>(FieldText(contact.eMail));
    write.Text<&OEContact::SetFaxPhoneNumber>(FieldText(contact.fax));
    return result;
}

// --- elements that both sources have

struct Address {
    Util::TString line1, line2, city;
    VxEnumerations::StateType state = 0;
    Util::TString zip;
};

struct Principal {
    Util::TString first, last, middle, title;
};

void WriteLegalAddress(const Address& address, const Writer& write) {
    write.Text<&OECompanyInfo::SetAddr1>(address.line1);
    write.Text<&OECompanyInfo::SetAddr2>(address.line2);
    write.Text<&OECompanyInfo::SetCity>(address.city);
    write.Text<&OECompanyInfo::SetState>(GetStateStringInfo(address.state));
    write.Text<&OECompanyInfo::SetPostalCode>(address.zip);
}

void WriteMailAddress(const Address& address, const Writer& write) {
    write.Text<&OECompanyInfo::SetMailAddr1>(address.line1);
    write.Text<&OECompanyInfo::SetMailAddr2>(address.line2);
    write.Text<&OECompanyInfo::SetMailCity>(address.city);
    write.Text<&OECompanyInfo::SetMailState>(GetStateStringInfo(address.state));
    write.Text<&OECompanyInfo::SetMailPostalCode>(address.zip);
}

void WriteStreetAddress(const Address& address, const Writer& write) {
    write.Text<&OECompanyInfo::SetStrtAddr1>(address.line1);
    write.Text<&OECompanyInfo::SetStrtAddr2>(address.line2);
    write.Text<&OECompanyInfo::SetStrtCity>(address.city);
    write.Text<&OECompanyInfo::SetStrtState>(GetStateStringInfo(address.state));
    write.Text<&OECompanyInfo::SetStrtPostalCode>(address.zip);
}

void WritePrincipal(const Principal& principal, const Writer& write) {
    write.Text<&OECompanyInfo::SetPrincipalFirstName>(principal.first);
    write.Text<&OECompanyInfo::SetPrincipalLastName>(principal.last);
    write.Text<&OECompanyInfo::SetPrincipalMidIni>(principal.middle);
    write.Text<&OECompanyInfo::SetPrincipalTitle>(principal.title);
}

void WriteTaxLiabilities(const BalType& thirdQuarter, const BalType& fourthQuarter, const Writer& write) {
    using SetAmount = void (OECompanyInfo::*)(const OEPayrollAmount&);
    write.Amount<SetAmount(&OECompanyInfo::SetQ3tla)>(thirdQuarter);
    write.Amount<SetAmount(&OECompanyInfo::SetQ4tla)>(fourthQuarter);
}

// Writes the elements that always come from the preferences.
void WriteCompany(const CoPayAcct& account, const Writer& write) {
    write.Text<&OECompanyInfo::SetFein>(PrefGetPrefHandle()->GetEmpID());
    write.Text<&OECompanyInfo::SetRegistrationNumber>(LicenseUtility::GetInstallNo());
    write.Text<&OECompanyInfo::SetBankName>(FieldText(account.bankName));
    write.Name<&OECompanyInfo::SetPayrollAccountName>([] {
        CAccnt account;
        GetPPayrollDynPrefs()->GetServiceLiabAccnt(account);
        return account;
    });
}

} // namespace

std::unique_ptr<OECompanyInfoMod> VXPrefsToOfxCompanyInfoMod() {
    const PrefsTag* const prefs = PrefGetPrefHandle();
    const CPayrollDynPrefs* const payroll = GetPPayrollDynPrefs();
    auto result = prefs && payroll ? NEW_OFX(CompanyInfoMod) : nullptr;
    if (!result) return nullptr;
    const Writer write(*result);
    const CoPayAcct account = payroll->GetServiceBankAccount();
    if (auto bank = CompanyBankAccountToOfxBankAccount(account))
        write.Child<&OECompanyInfo::SetBankAccountFrom>(std::move(bank));
    else return nullptr;

    WriteCompany(account, write);
    write.Text<&OECompanyInfo::SetLegalName>(prefs->GetLegalName());
    // An active tax service files with the address that it already has.
    if (!TaxServiceIsActive())
        WriteLegalAddress({prefs->GetLegalAddr1(), prefs->GetLegalAddr2(), prefs->GetLegalCity(),
                           prefs->GetLegalState(), prefs->GetLegalZip()},
                          write);
    WritePrincipal({payroll->GetPrincipalFirstName(), payroll->GetPrincipalLastName(), payroll->GetPrincipalMidIni(),
                    payroll->GetPrincipalTitle()},
                   write);
    WriteTaxLiabilities(prefs->GetTaxAmtLiabQ3(), prefs->GetTaxAmtLiabQ4(), write);
    const ClassicPayrollService* const service = CachedClassicServiceRecord();
    write.Text<&OECompanyInfo::SetSubtype>(service ? service->GetEsAgreementSubType() : 0);
    WriteMailAddress({prefs->GetMailAddr1(), prefs->GetMailAddr2(), prefs->GetMailCity(), prefs->GetMailState(),
                      prefs->GetMailZip()},
                     write);
    WriteStreetAddress({prefs->GetStrtAddr1(), prefs->GetStrtAddr2(), prefs->GetStrtCity(), prefs->GetStrtState(),
                        prefs->GetStrtZip()},
                       write);
    write.Child<&OECompanyInfo::SetContact>([&] { return CreateOfxContact(payroll->GetContact()); });
    return result;
}

namespace {

OEFederalTaxPaymentFrequency VXApplyWizardDataToOfxFederalTaxPaymentFrequency(const applyWizardData& data) {
    constexpr OEFederalTaxPaymentFrequency unknown = 4;
    return VXCodeToOfx(ofxFederalTaxPaymentFrequencies, data.taxPaymentFrequency, unknown,
                       "PS_ERROR: Could not convert apply wizard federal tax payment frequency to OFX.\n");
}

Address AddressOf(const applyWizardData::Address& address, VxEnumerations::StateType state, Util::TextView zip) {
    return {FieldText(address.line1), FieldText(address.line2), FieldText(address.city), state, zip};
}

} // namespace

std::unique_ptr<OECompanyInfo> VXApplyWizardDataToOfxCompanyInfo(const applyWizardData* data) {
    const CPayrollDynPrefs* const payroll = GetPPayrollDynPrefs();
    auto result = data && payroll && PrefGetPrefHandle() ? NEW_OFX(CompanyInfo) : nullptr;
    if (!result) return nullptr;
    const Writer write(*result);
    const Util::TString realm = PayrollStatus::GetRealmID();
    if (!realm.IsEmpty()) write.Text<&OECompanyInfo::SetRealmId>(realm);
    write.Text<&OECompanyInfo::SetLegalName>(FieldText(data->legalName));
    WriteLegalAddress(AddressOf(data->legalAddress, data->legalState, FieldText(data->legalZip)), write);
    WritePrincipal({FieldText(data->principalFirstName), FieldText(data->principalLastName),
                    FieldText(data->principalMidIni), FieldText(data->principalTitle)},
                   write);
    WriteTaxLiabilities(BalLoad(data->thirdQuarterLiability), BalLoad(data->fourthQuarterLiability), write);
    write.Child<&OECompanyInfo::SetContact>([&] { return CreateOfxContact(data->contact); });

    const CoPayAcct account = payroll->GetServiceBankAccount();
    write.Child<&OECompanyInfo::SetBankAccountFrom>([&] { return CompanyBankAccountToOfxBankAccount(account); });
    WriteCompany(account, write);
    write.Number<&OECompanyInfo::SetPayrollType>(0);
    if (TaxServiceIsPending()) {
        write.Number<&OECompanyInfo::SetFederalTaxPaymentFrequency>([&] {
            return VXApplyWizardDataToOfxFederalTaxPaymentFrequency(*data);
        });
        write.Flag<&OECompanyInfo::SetSeasonal>(data->seasonal);
    }
    WriteMailAddress(AddressOf(data->mailAddress, data->mailState, FieldText(data->mailZip)), write);
    WriteStreetAddress(AddressOf(data->streetAddress, data->streetState, FieldText(data->streetZip)), write);
    return result;
}
