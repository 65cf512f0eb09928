#include "mapping/pscprefs.h"

#include "exchange/payrolllevelhandler.h"
#include "host/companysettings/records.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/account.h"
#include "host/ofxmodel/testhooks.h"
#include "host/small/hostinfo.h"
#include "mapping/fieldwriter.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"
#include "tests/mapping/sent.h"
#include "wizards/applywizarddata.h"

#include <cstring>
#include <memory>

namespace {

using sent::Elements;
using testing::ContainerEq;

std::string State(std::int32_t state) { return sent::Text(GetStateStringInfo(state).c_str()); }

void Fill(AContact& contact) {
    std::strcpy(contact.firstName, "Cora");
    std::strcpy(contact.lastName, "Contact");
    std::strcpy(contact.title, "Ms");
    std::strcpy(contact.midIni, "K");
    std::strcpy(contact.phone, "555-1");
    std::strcpy(contact.fax, "555-2");
    std::strcpy(contact.eMail, "cora@example.com");
}

const Elements contactSent{
    {"CONTACT", ""},
    {"CONTACT.CONTACTFIRSTNAME", "Cora"},
    {"CONTACT.CONTACTLASTNAME", "Contact"},
    {"CONTACT.CONTACTTITLE", "Ms"},
    {"CONTACT.CONTACTMIDINI", "K"},
    {"CONTACT.PHONE", "555-1"},
    {"CONTACT.FAXPHONE", "555-2"},
    {"CONTACT.EMAIL", "cora@example.com"}};
const Elements bankSent{
    {"BANKNAME", "First Mill Bank"},
    {"BANKACCTFROM", ""},
    {"BANKACCTFROM.BANKID", "123456789"},
    {"BANKACCTFROM.ACCTID", "1234567890123456789012"},
    {"BANKACCTFROM.ACCTTYPE", "2"}};
const Elements legalAddressSent{
    {"ADDR1", "L1"}, {"ADDR2", "^@~*"}, {"CITY", "L3"}, {"STATE", "CA"}, {"POSTALCODE", "L5"}};

void Remove(const Elements& these, Elements& from) {
    for (const auto& [name, text] : these) from.erase(name);
}

class CompanyInformation : public BakeryTest {
protected:
    CompanyInformation() {
        SetLicense({.installNumber = "4711"});
        PrefsTag& prefs = *PrefGetPrefHandle();
        prefs.SetLegalName(" Mill & Co");
        prefs.SetEmpID("12-3456789");
        prefs.SetLegalAddr1("L1"), prefs.SetLegalAddr2(""), prefs.SetLegalCity("L3"), prefs.SetLegalState(5);
        prefs.SetLegalZip("L5");
        prefs.SetMailAddr1("M1"), prefs.SetMailAddr2("M2"), prefs.SetMailCity("M3"), prefs.SetMailState(6);
        prefs.SetMailZip("M5");
        prefs.SetStrtAddr1("S1"), prefs.SetStrtAddr2("S2"), prefs.SetStrtCity("S3"), prefs.SetStrtState(0);
        prefs.SetStrtZip("S5");
        prefs.SetTaxAmtLiabQ3(BalFromCents(30303));
        prefs.SetTaxAmtLiabQ4(refBalEmptyDollar);
        PrefsWriteAll(PrefGroupCompany);
        CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
        payroll.SetPrincipalFirstName("P1"), payroll.SetPrincipalLastName("P2");
        payroll.SetPrincipalMidIni("P3"), payroll.SetPrincipalTitle("P4");
        payroll.SetServiceLiabAccnt(CAccnt::FindSpecial(PayrollLiabilities), nullptr);
        AContact contact;
        Fill(contact);
        payroll.SetContact(contact);
        SetBank("123456789", "1234567890123456789012", 1);
    }

    static void SetBank(const char* routingNumber, const char* accountNumber, std::int16_t type) {
        CoPayAcct account;
        std::strcpy(account.bankName, "First Mill Bank");
        std::memcpy(account.routingNumber, routingNumber, std::strlen(routingNumber)); // may fill its field
        std::strcpy(account.accountNumber, accountNumber);
        account.accountType = type;
        GetPPayrollDynPrefs()->SetServiceBankAccount(account);
    }
    static std::string LiabilityAccount() { return CAccnt::FindSpecial(PayrollLiabilities).GetName().c_str(); }
};

TEST_F(CompanyInformation, IsSentAsStoredInThePreferences) {
    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    Elements expected{
        {"LEGALNAME", "[~ Mill & Co"},
        {"FEIN", "12-3456789"},
        {"REGISTRATIONNUM", "4711"},
        {"ACCTNAME", LiabilityAccount()},
        {"PRINCIPALFIRSTNAME", "P1"},
        {"PRINCIPALLASTNAME", "P2"},
        {"PRINCIPALMIDINI", "P3"},
        {"PRINCIPALTITLE", "P4"},
        {"Q3TLA", "303.03"},
        {"Q4TLA", "^@~*"},
        {"SUBTYPE", std::to_string(CachedClassicServiceRecord()->GetEsAgreementSubType())},
        {"MAILADDR1", "M1"},
        {"MAILADDR2", "M2"},
        {"MAILCITY", "M3"},
        {"MAILSTATE", State(6)},
        {"MAILPOSTALCODE", "M5"},
        {"STRTADDR1", "S1"},
        {"STRTADDR2", "S2"},
        {"STRTCITY", "S3"},
        {"STRTSTATE", "^@~*"},
        {"STRTPOSTALCODE", "S5"}};
    for (const Elements& part : {contactSent, bankSent, legalAddressSent}) expected.insert(part.begin(), part.end());
    EXPECT_THAT(sent::Of(VXPrefsToOfxCompanyInfoMod()), ContainerEq(expected));

    SetFeatureStatus(FeatureTFP, ESG_FS_ACTIVE); // an active service files with the address it has
    Remove(legalAddressSent, expected);
    EXPECT_THAT(sent::Of(VXPrefsToOfxCompanyInfoMod()), ContainerEq(expected));
    OETestHooks::Get().required[{OE_ID_HALVPS_COINFOMOD, OE_ID_HALVPS_ADDR1}] = true;
    EXPECT_FALSE(VXPrefsToOfxCompanyInfoMod()->ValidateTag(OE_ID_HALVPS_ADDR1));
}

TEST_F(CompanyInformation, IsSentAsEnteredAtSignUp) {
    auto data = std::make_unique<applyWizardData>();
    std::strcpy(data->legalName, "Wizard Inc.");
    std::strcpy(data->legalAddress.line1, "L1"), std::strcpy(data->legalAddress.city, "L3");
    data->legalState = 5, std::strcpy(data->legalZip, "L5");
    std::strcpy(data->mailAddress.line1, "WM1"), std::strcpy(data->mailAddress.line2, "WM2");
    std::strcpy(data->mailAddress.city, "WM3"), data->mailState = 7, std::strcpy(data->mailZip, "WM5");
    std::strcpy(data->streetAddress.line1, "WS1"), std::strcpy(data->streetAddress.line2, "WS2");
    std::strcpy(data->streetAddress.city, "WS3"), data->streetState = 8, std::strcpy(data->streetZip, "WS5");
    std::strcpy(data->principalFirstName, "W1"), std::strcpy(data->principalLastName, "W2");
    std::strcpy(data->principalMidIni, "W3"), std::strcpy(data->principalTitle, "W4");
    Fill(data->contact);
    data->taxPaymentFrequency = 3;
    data->seasonal = 1;
    BalStore(BalFromCents(1), data->thirdQuarterLiability);
    BalStore(BalFromCents(-2), data->fourthQuarterLiability);

    SetFeatureStatus(FeatureTFP, ESG_FS_VERIFIED);
    Elements expected{
        {"LEGALNAME", "Wizard Inc."},
        {"FEIN", "12-3456789"},
        {"REGISTRATIONNUM", "4711"},
        {"ACCTNAME", LiabilityAccount()},
        {"PRINCIPALFIRSTNAME", "W1"},
        {"PRINCIPALLASTNAME", "W2"},
        {"PRINCIPALMIDINI", "W3"},
        {"PRINCIPALTITLE", "W4"},
        {"Q3TLA", "0.01"},
        {"Q4TLA", "-0.02"},
        {"PAYROLLTYPE", "0"},
        {"FEDTAXPMTFREQ", "0"},
        {"SEASONAL", "Y"},
        {"MAILADDR1", "WM1"},
        {"MAILADDR2", "WM2"},
        {"MAILCITY", "WM3"},
        {"MAILSTATE", State(7)},
        {"MAILPOSTALCODE", "WM5"},
        {"STRTADDR1", "WS1"},
        {"STRTADDR2", "WS2"},
        {"STRTCITY", "WS3"},
        {"STRTSTATE", State(8)},
        {"STRTPOSTALCODE", "WS5"}};
    for (const Elements& part : {contactSent, bankSent, legalAddressSent}) expected.insert(part.begin(), part.end());
    const Elements elements = sent::Of(VXApplyWizardDataToOfxCompanyInfo(data.get()));
    if (const auto realm = elements.find("REALMID"); realm != elements.end()) expected.insert(*realm);
    EXPECT_THAT(elements, ContainerEq(expected));

    data->taxPaymentFrequency = 5;
    EXPECT_EQ(VXApplyWizardDataToOfxCompanyInfo(data.get())->GetFederalTaxPaymentFrequency(), 4);
    EXPECT_TRUE(log.Has("PS_ERROR: Could not convert apply wizard federal tax payment frequency to OFX.\n"));
    SetFeatureStatus(FeatureTFP, ESG_FS_ACTIVE);
    const auto active = VXApplyWizardDataToOfxCompanyInfo(data.get());
    EXPECT_FALSE(active->ValidateTag(OE_ID_HALVPS_SEASONAL) || active->ValidateTag(OE_ID_HALVPS_FEDTAXPMTFREQ));
    EXPECT_TRUE(active->ValidateTag(OE_ID_HALVPS_ADDR1));
}

// A number that is too long is invalid: it must not be sent, and the log must not show it in full.
TEST_F(CompanyInformation, BankNumbersAreNeverTruncated) {
    const applyWizardData data{};
    const std::pair<const char*, const char*> cases[] = {{"1234567890", "1"}, {"1", "12345678901234567890123"}};
    for (const auto& [routingNumber, accountNumber] : cases) {
        SetBank(routingNumber, accountNumber, 0);
        EXPECT_EQ(VXPrefsToOfxCompanyInfoMod(), nullptr);
        const auto atSignUp = VXApplyWizardDataToOfxCompanyInfo(&data);
        ASSERT_TRUE(atSignUp);
        EXPECT_EQ(atSignUp->GetBankAccountFrom(), nullptr);
    }
    EXPECT_TRUE(log.Has("PS_ERROR: Bank routing number 7890 is too long\n"));
    EXPECT_TRUE(log.Has("PS_ERROR: Bank account number 0123 is too long\n"));
    EXPECT_FALSE(log.Has("34567890"));

    // The lengths are checked even where the level sends no account.
    const UploadLevel little{CPayrollLevelHandler(CPayrollLevelHandler::UsageDataLevel)};
    EXPECT_EQ(VXPrefsToOfxCompanyInfoMod(), nullptr);
    SetBank("1", "1", 5);
    const auto withoutAccount = VXPrefsToOfxCompanyInfoMod();
    ASSERT_TRUE(withoutAccount);
    EXPECT_EQ(withoutAccount->GetBankAccountFrom(), nullptr);
}

TEST_F(CompanyInformation, UnknownAccountTypesAreLeftOut) {
    SetBank("1", "1", 5);
    const auto company = VXPrefsToOfxCompanyInfoMod();
    EXPECT_FALSE(company->GetBankAccountFrom()->ValidateTag(OE_ID_ACCTTYPE));
}

} // namespace
