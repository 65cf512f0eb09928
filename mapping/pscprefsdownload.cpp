// Compares downloaded company information with the company file, and stores it.
#include "foundation/checkedreads.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/hostbase/states.h"
#include "host/hostbase/switches.h"
#include "host/hostbase/texts.h"
#include "host/ledgerentries/account.h"
#include "host/ofxmodel/objects.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscprefs.h"
#include "mapping/pscutil.h"
#include "service/servicerecordchange.h"
#include "updates/upgraderpagemsg.h"

#include <algorithm>
#include <optional>
#include <string>

namespace {

using Info = OECompanyInfo;
using Util::FieldText;

// --- the elements that map to one preference each

template <class Value, class Getter, class Setter>
struct Element {
    OETagID tag;
    Value (Info::*read)() const;
    Getter get;
    Setter set;
};

using CompanyText = Element<OEString, Util::TString (PrefsTag::*)() const, void (PrefsTag::*)(Util::TextView)>;
using CompanyState =
    Element<OEString, PrefsTag::StateType (PrefsTag::*)() const, void (PrefsTag::*)(PrefsTag::StateType)>;
using CompanyAmount = Element<OEPayrollAmount, BalType (PrefsTag::*)() const, void (PrefsTag::*)(BalType)>;
using PayrollText =
    Element<OEString, Util::TString (CPayrollDynPrefs::*)() const, bool (CPayrollDynPrefs::*)(Util::TextView)>;

const CompanyText companyTexts[] = {
    {OE_ID_HALVPS_LEGALNAME, &Info::GetLegalName, &PrefsTag::GetLegalName, &PrefsTag::SetLegalName},
    {OE_ID_HALVPS_FEIN, &Info::GetFein, &PrefsTag::GetEmpID, &PrefsTag::SetEmpID},
    {OE_ID_HALVPS_ADDR1, &Info::GetAddr1, &PrefsTag::GetLegalAddr1, &PrefsTag::SetLegalAddr1},
    {OE_ID_HALVPS_ADDR2, &Info::GetAddr2, &PrefsTag::GetLegalAddr2, &PrefsTag::SetLegalAddr2},
    {OE_ID_HALVPS_CITY, &Info::GetCity, &PrefsTag::GetLegalCity, &PrefsTag::SetLegalCity},
    {OE_ID_HALVPS_POSTALCODE, &Info::GetPostalCode, &PrefsTag::GetLegalZip, &PrefsTag::SetLegalZip},
    {OE_ID_HALVPS_MAILADDR1, &Info::GetMailAddr1, &PrefsTag::GetMailAddr1, &PrefsTag::SetMailAddr1},
    {OE_ID_HALVPS_MAILADDR2, &Info::GetMailAddr2, &PrefsTag::GetMailAddr2, &PrefsTag::SetMailAddr2},
    {OE_ID_HALVPS_MAILCITY, &Info::GetMailCity, &PrefsTag::GetMailCity, &PrefsTag::SetMailCity},
    {OE_ID_HALVPS_MAILPOSTALCODE, &Info::GetMailPostalCode, &PrefsTag::GetMailZip, &PrefsTag::SetMailZip},
    {OE_ID_HALVPS_STRTADDR1, &Info::GetStrtAddr1, &PrefsTag::GetStrtAddr1, &PrefsTag::SetStrtAddr1},
    {OE_ID_HALVPS_STRTADDR2, &Info::GetStrtAddr2, &PrefsTag::GetStrtAddr2, &PrefsTag::SetStrtAddr2},
    {OE_ID_HALVPS_STRTCITY, &Info::GetStrtCity, &PrefsTag::GetStrtCity, &PrefsTag::SetStrtCity},
    {OE_ID_HALVPS_STRTPOSTALCODE, &Info::GetStrtPostalCode, &PrefsTag::GetStrtZip, &PrefsTag::SetStrtZip},
};
const CompanyState companyStates[] = {
    {OE_ID_HALVPS_STATE, &Info::GetState, &PrefsTag::GetLegalState, &PrefsTag::SetLegalState},
    {OE_ID_HALVPS_MAILSTATE, &Info::GetMailState, &PrefsTag::GetMailState, &PrefsTag::SetMailState},
    {OE_ID_HALVPS_STRTSTATE, &Info::GetStrtState, &PrefsTag::GetStrtState, &PrefsTag::SetStrtState},
};
const CompanyAmount taxLiabilities[] = {
    {OE_ID_HALVPS_Q3TLA, &Info::GetQ3tla, &PrefsTag::GetTaxAmtLiabQ3, &PrefsTag::SetTaxAmtLiabQ3},
    {OE_ID_HALVPS_Q4TLA, &Info::GetQ4tla, &PrefsTag::GetTaxAmtLiabQ4, &PrefsTag::SetTaxAmtLiabQ4},
};
const PayrollText principalTexts[] = {
    {OE_ID_HALVPS_PRINCIPALFIRSTNAME, &Info::GetPrincipalFirstName, &CPayrollDynPrefs::GetPrincipalFirstName,
     &CPayrollDynPrefs::SetPrincipalFirstName},
    {OE_ID_HALVPS_PRINCIPALLASTNAME, &Info::GetPrincipalLastName, &CPayrollDynPrefs::GetPrincipalLastName,
     &CPayrollDynPrefs::SetPrincipalLastName},
    {OE_ID_HALVPS_PRINCIPALMIDINI, &Info::GetPrincipalMidIni, &CPayrollDynPrefs::GetPrincipalMidIni,
     &CPayrollDynPrefs::SetPrincipalMidIni},
    {OE_ID_HALVPS_PRINCIPALTITLE, &Info::GetPrincipalTitle, &CPayrollDynPrefs::GetPrincipalTitle,
     &CPayrollDynPrefs::SetPrincipalTitle},
};

// Calls `visit(tag, element's text, field)` for each field of a contact.
template <class Contact, class Visit>
void ForEachContactField(const OEContact& from, Contact& contact, Visit visit) {
    visit(OE_ID_HALVPS_CONTACTFIRSTNAME, from.GetFirstName(), contact.firstName);
    visit(OE_ID_HALVPS_CONTACTLASTNAME, from.GetLastName(), contact.lastName);
    visit(OE_ID_HALVPS_CONTACTMIDINI, from.GetMidIni(), contact.midIni);
    visit(OE_ID_HALVPS_CONTACTTITLE, from.GetTitle(), contact.title);
    visit(OE_ID_HALVPS_PHONE, from.GetPhone(), contact.phone);
    visit(OE_ID_HALVPS_EMAIL, from.GetEMail(), contact.eMail);
    visit(OE_ID_HALVPS_FAXPHONE, from.GetFaxPhoneNumber(), contact.fax);
}

std::optional<std::int16_t> AccountTypeOf(const OEBankAccount& bank) {
    if (bank.GetAccountType() == DepositToChecking) return CompanyChecking;
    if (bank.GetAccountType() == DepositToSavings) return CompanySavings;
    return std::nullopt;
}

// --- comparing

bool TextDiffers(const OEDataObj& object, OETagID tag, const OEString& received, std::string_view stored) {
    return object.ValidateTag(tag) && ReadOfxText(received).View() != stored;
}

bool CompanyPrefsDiffer(const Info& info, const PrefsTag& prefs) {
    const auto textDiffers = [&](const CompanyText& text) {
        return TextDiffers(info, text.tag, (info.*text.read)(), (prefs.*text.get)().str());
    };
    const auto stateDiffers = [&](const CompanyState& state) {
        return TextDiffers(info, state.tag, (info.*state.read)(), GetStateStringInfo((prefs.*state.get)()).str());
    };
    const auto amountDiffers = [&](const CompanyAmount& amount) {
        return info.ValidateTag(amount.tag) &&
               OfxPayrollAmountToVXBalType((info.*amount.read)()) != (prefs.*amount.get)();
    };
    return std::ranges::any_of(companyTexts, textDiffers) || std::ranges::any_of(companyStates, stateDiffers) ||
           std::ranges::any_of(taxLiabilities, amountDiffers);
}

bool BankAccountDiffers(const Info& info, const CoPayAcct& account) {
    if (TextDiffers(info, OE_ID_HALVPS_BANKNAME, info.GetBankName(), FieldText(account.bankName))) return true;
    const OEBankAccount* const bank = info.GetBankAccountFrom();
    return bank && (TextDiffers(*bank, OE_ID_BANKID, bank->GetBankID(), FieldText(account.routingNumber)) ||
                    TextDiffers(*bank, OE_ID_ACCTID, bank->GetAccountID(), FieldText(account.accountNumber)) ||
                    (bank->ValidateTag(OE_ID_ACCTTYPE) && AccountTypeOf(*bank) != account.accountType));
}

bool TakesContact() {
    const Util::TString allowed =
        KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE("PAYROLLSERVICE", "OFXCONTACT");
    return !allowed.IsEmpty() && allowed != "0";
}

bool ContactDiffers(const Info& info, const AContact& contact) {
    const OEContact* const from = info.GetContact();
    if (!from) return false;
    bool differs = false;
    ForEachContactField(*from, contact, [&](OETagID tag, const OEString& text, const auto& field) {
        differs = differs || TextDiffers(*from, tag, text, FieldText(field));
    });
    return differs;
}

bool PayrollPrefsDiffer(const Info& info, const CPayrollDynPrefs& payroll) {
    const auto textDiffers = [&](const PayrollText& text) {
        return TextDiffers(info, text.tag, (info.*text.read)(), (payroll.*text.get)().str());
    };
    CAccnt account;
    payroll.GetServiceLiabAccnt(account);
    return std::ranges::any_of(principalTexts, textDiffers) ||
           BankAccountDiffers(info, payroll.GetServiceBankAccount()) ||
           TextDiffers(info, OE_ID_HALVPS_ACCTNAME, info.GetPayrollAccountName(), VXAccountToOfxName(account).View()) ||
           (info.ValidateTag(OE_ID_HALVPS_FEDTAXPMTFREQ) &&
            OfxFederalTaxPaymentFrequencyToVX(info.GetFederalTaxPaymentFrequency()) !=
                payroll.GetTaxPaymentFrequency()) ||
           ContactDiffers(info, payroll.GetContact());
}

bool ServiceRecordDiffers(const Info& info) {
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    return !record ||
           TextDiffers(info, OE_ID_HALVPS_SERVICEKEY, info.GetServiceKey(), FieldText(record->GetEsServiceKey())) ||
           TextDiffers(info, OE_ID_HALVPS_SUBTYPE, info.GetSubtype(), std::to_string(record->GetEsAgreementSubType()));
}

// --- storing

template <std::size_t Size>
void SetField(char (&field)[Size], const OEString& received) {
    std::ranges::fill(field, '\0');
    CopyText(field, Size, ReadOfxText(received).View());
}

// A number is never truncated, because it would then identify another account.
template <std::size_t Size>
bool SetNumber(char (&field)[Size], const OEString& received) {
    if (ReadOfxText(received).GetLength() >= Size) {
        Log::Error("PS_ERROR: A number of the company's bank account is too long.\n");
        return false;
    }
    SetField(field, received);
    return true;
}

bool StoreBankAccount(const Info& info, CPayrollDynPrefs& payroll) {
    CoPayAcct account = payroll.GetServiceBankAccount();
    if (info.ValidateTag(OE_ID_HALVPS_BANKNAME)) SetField(account.bankName, info.GetBankName());
    if (const OEBankAccount* const bank = info.GetBankAccountFrom()) {
        if (bank->ValidateTag(OE_ID_BANKID) && !SetNumber(account.routingNumber, bank->GetBankID())) return false;
        if (bank->ValidateTag(OE_ID_ACCTID) && !SetNumber(account.accountNumber, bank->GetAccountID())) return false;
        if (bank->ValidateTag(OE_ID_ACCTTYPE)) account.accountType = AccountTypeOf(*bank).value_or(CompanyChecking);
    }
    return payroll.SetServiceBankAccount(account);
}

bool StoreLiabilityAccount(const Info& info, CPayrollDynPrefs& payroll) {
    if (!info.ValidateTag(OE_ID_HALVPS_ACCTNAME)) return true;
    CAccnt account;
    OfxNameToVXAccnt(account, info.GetPayrollAccountName());
    return !ReplacesRecord(account, info.GetPayrollAccountName()) || payroll.SetServiceLiabAccnt(account, nullptr);
}

bool StoreContact(const Info& info, CPayrollDynPrefs& payroll) {
    if (!info.GetContact() || !TakesContact()) return true;
    AContact contact = payroll.GetContact();
    OfxContactToVXContact(contact, info.GetContact());
    return payroll.SetContact(contact);
}

bool StorePayrollPrefs(const Info& info, CPayrollDynPrefs& payroll) {
    for (const PayrollText& text : principalTexts)
        if (info.ValidateTag(text.tag) && !(payroll.*text.set)(ReadOfxText((info.*text.read)()).View())) return false;
    if (info.ValidateTag(OE_ID_HALVPS_FEDTAXPMTFREQ) &&
        !payroll.SetTaxPaymentFrequency(OfxFederalTaxPaymentFrequencyToVX(info.GetFederalTaxPaymentFrequency())))
        return false;
    return StoreBankAccount(info, payroll) && StoreLiabilityAccount(info, payroll) && StoreContact(info, payroll);
}

bool StoreCompanyPrefs(const Info& info, PrefsTag& prefs) {
    for (const CompanyText& text : companyTexts)
        if (info.ValidateTag(text.tag)) (prefs.*text.set)(ReadOfxText((info.*text.read)()).View());
    for (const CompanyState& state : companyStates) {
        if (info.ValidateTag(state.tag))
            (prefs.*state.set)(GetStateTypeFromString(ReadOfxText((info.*state.read)()).View()));
    }
    for (const CompanyAmount& amount : taxLiabilities)
        if (info.ValidateTag(amount.tag)) (prefs.*amount.set)(OfxPayrollAmountToVXBalType((info.*amount.read)()));
    return PrefsWriteAll(PrefGroupCompany);
}

// The company preferences come last: values that are set but not written would survive a rollback in memory.
bool StorePreferences(const Info& info, PrefsTag& prefs, CPayrollDynPrefs& payroll) {
    return AllOrNothing([&] { return StorePayrollPrefs(info, payroll) && StoreCompanyPrefs(info, prefs); });
}

bool StoreServiceRecord(const Info& info) {
    std::int32_t oldSubtype = 0;
    const bool written = ChangeServiceRecord([&](ClassicPayrollService& record) -> std::int32_t {
        oldSubtype = record.GetEsAgreementSubType();
        if (info.ValidateTag(OE_ID_HALVPS_SERVICEKEY)) {
            char key[sizeof record.GetEsServiceKey()];
            SetField(key, info.GetServiceKey());
            if (const std::int32_t error = record.SetEsServiceKey(key)) return error;
        }
        if (!info.ValidateTag(OE_ID_HALVPS_SUBTYPE)) return 0;
        return record.SetEsAgreementSubType(OfxStringToLong(ReadOfxText(info.GetSubtype())));
    });
    if (!written) {
        Log::CheckFailed("FALSE");
        return false;
    }
    FollowPlanChange(oldSubtype);
    return true;
}

void RebuildAddressLines(PrefsTag& prefs) {
    PrefsTag::AddressLines lines{prefs.GetAddr1(), prefs.GetAddr2()};
    const std::string city = prefs.GetCity().str();
    lines[lines[1].IsEmpty() ? 1 : 2] =
        (city.empty() ? "" : city + ", ") + GetStateStringInfo(prefs.GetState()).str() + ' ' + prefs.GetZip().str();
    prefs.SetAddressLines(lines);
}

} // namespace

bool DifferentOfxCompanyInfoModToVXPrefs(const OECompanyInfoMod* change) {
    const PrefsTag* const prefs = PrefGetPrefHandle();
    const CPayrollDynPrefs* const payroll = GetPPayrollDynPrefs();
    if (!change || !prefs || !payroll) return true;
    return !UnlessReadFails([&] {
        return !CompanyPrefsDiffer(*change, *prefs) && !PayrollPrefsDiffer(*change, *payroll) &&
               !ServiceRecordDiffers(*change);
    });
}

bool OfxCompanyInfoModToVXPrefs(const OECompanyInfoMod* change) {
    if (!change) return true;
    PrefsTag* const prefs = PrefGetPrefHandle();
    CPayrollDynPrefs* const payroll = GetPPayrollDynPrefs();
    return prefs && payroll && StorePreferences(*change, *prefs, *payroll) && StoreServiceRecord(*change);
}

std::int16_t OfxFederalTaxPaymentFrequencyToVX(OEFederalTaxPaymentFrequency frequency) {
    constexpr std::uint16_t byDefault = 1;
    return OfxCodeToVX(ofxFederalTaxPaymentFrequencies, frequency, byDefault,
                       "PS_ERROR: Could not convert OFX federal tax payment frequency to VX.\n");
}

void OfxContactToVXContact(AContact& to, const OEContact* from) {
    if (!from) return;
    ForEachContactField(*from, to, [&](OETagID tag, const OEString& text, auto& field) {
        if (from->ValidateTag(tag)) SetField(field, text);
    });
}

void SetCompanyPrefsAddress(const char* line1, const char* line2, const char* city, const char* state, const char* zip,
                            bool legal) {
    PrefsTag* const prefs = PrefGetPrefHandle();
    if (!prefs) return;
    if (line1) (prefs->*(legal ? &PrefsTag::SetLegalAddr1 : &PrefsTag::SetAddr1))(line1);
    if (line2) (prefs->*(legal ? &PrefsTag::SetLegalAddr2 : &PrefsTag::SetAddr2))(line2);
    if (city) (prefs->*(legal ? &PrefsTag::SetLegalCity : &PrefsTag::SetCity))(city);
    if (state) (prefs->*(legal ? &PrefsTag::SetLegalState : &PrefsTag::SetState))(GetStateTypeFromString(state));
    if (zip) (prefs->*(legal ? &PrefsTag::SetLegalZip : &PrefsTag::SetZip))(zip);
    if (!legal) RebuildAddressLines(*prefs);
}
