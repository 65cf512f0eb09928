#include "exchange/newofx.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/ledgerentries/account.h"
#include "host/storehost/refuse.h"
#include "mapping/namedictionaries.h"
#include "mapping/pscprefs.h"
#include "mapping/pscutil.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"
#include "tests/mapping/sent.h"

namespace {

using Change = std::unique_ptr<OECompanyInfoMod>;
using Info = OECompanyInfoMod;
using testing::ContainerEq;
using testing::ElementsAre;

OEBankAccount& Bank(Info& info) {
    if (!info.GetBankAccountFrom()) info.SetBankAccountFrom(NEW_OFX(BankAccount).release());
    return *info.GetBankAccountFrom();
}

OEContact& Contact(Info& info) {
    if (!info.GetContact()) info.SetContact(NEW_OFX(Contact).release());
    return *info.GetContact();
}

class CompanyDownload : public BakeryTest {
protected:
    CompanyDownload() {
        SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR); // so that the upload includes the legal address
        AllowContact("1");
        const CAccnt account = CAccnt::FindSpecial(PayrollExpenses);
        accountName = VXAccountToOfxName(account);
        GetOfxNameDictionaries().accounts.Add(accountName, account.GetRecNum());
    }

    static void AllowContact(const char* value) { FileSystem::SetRemoteValue({"PAYROLLSERVICE", "OFXCONTACT"}, value); }
    static sent::Elements Upload() { return sent::Of(VXPrefsToOfxCompanyInfoMod()); }

    // A change of each of the three stores.
    static Change WideChange() {
        Change change = NEW_OFX(CompanyInfoMod);
        change->SetLegalName("New Name");
        change->SetPrincipalTitle("Chief");
        Bank(*change).SetAccountID("42");
        change->SetSubtype("77");
        return change;
    }

    OEString accountName;
};

TEST_F(CompanyDownload, TheCompanysOwnUploadIsNoChange) {
    const Change own = VXPrefsToOfxCompanyInfoMod();
    EXPECT_FALSE(DifferentOfxCompanyInfoModToVXPrefs(own.get()));
    EXPECT_TRUE(DifferentOfxCompanyInfoModToVXPrefs(nullptr));
    EXPECT_TRUE(OfxCompanyInfoModToVXPrefs(nullptr));
}

TEST_F(CompanyDownload, EachElementIsComparedAndAppliedAlone) {
    using Edit = std::function<void(Info&)>;
    std::vector<Edit> edits{
        [](Info& info) { info.SetState("TX"); },
        [](Info& info) { info.SetMailState("OH"); },
        [](Info& info) { info.SetStrtState("WA"); },
        [](Info& info) { info.SetQ3tla(VXBalTypeToOfxPayrollAmount(BalFromCents(303))); },
        [](Info& info) { info.SetQ4tla(VXBalTypeToOfxPayrollAmount(BalFromCents(404))); },
        [](Info& info) { info.SetSubtype("77"); },
        [](Info& info) { Bank(info).SetBankID("987654321"); },
        [](Info& info) { Bank(info).SetAccountID("42"); },
        [](Info& info) { Bank(info).SetAccountType(2); },
        [&](Info& info) { info.SetPayrollAccountName(accountName); },
    };
    const auto text = [&] { return "[~ t" + std::to_string(edits.size()); };
    for (const auto set :
         {&Info::SetLegalName, &Info::SetFein, &Info::SetAddr1, &Info::SetAddr2, &Info::SetCity, &Info::SetPostalCode,
          &Info::SetMailAddr1, &Info::SetMailAddr2, &Info::SetMailCity, &Info::SetMailPostalCode, &Info::SetStrtAddr1,
          &Info::SetStrtAddr2, &Info::SetStrtCity, &Info::SetStrtPostalCode, &Info::SetPrincipalFirstName,
          &Info::SetPrincipalLastName, &Info::SetPrincipalMidIni, &Info::SetPrincipalTitle, &Info::SetBankName})
        edits.push_back([set, value = text()](Info& info) { (info.*set)(value); });
    for (const auto set :
         {&OEContact::SetFirstName, &OEContact::SetLastName, &OEContact::SetMidIni, &OEContact::SetTitle,
          &OEContact::SetPhone, &OEContact::SetEMail, &OEContact::SetFaxPhoneNumber})
        edits.push_back([set, value = text()](Info& info) { (Contact(info).*set)(value); });
    edits.push_back([](Info& info) { info.SetLegalName(ofx::NoValue); });

    for (const Edit& edit : edits) {
        const Change change = NEW_OFX(CompanyInfoMod);
        edit(*change);
        const Change expected = VXPrefsToOfxCompanyInfoMod();
        edit(*expected);
        SCOPED_TRACE(sent::Of(change).rbegin()->first);
        EXPECT_TRUE(DifferentOfxCompanyInfoModToVXPrefs(change.get()));
        ASSERT_TRUE(OfxCompanyInfoModToVXPrefs(change.get()));
        EXPECT_THAT(Upload(), ContainerEq(sent::Of(expected)));
        EXPECT_FALSE(DifferentOfxCompanyInfoModToVXPrefs(change.get()));
    }
}

TEST_F(CompanyDownload, AnAccountThatTheUserDidNotChooseIsKept) {
    const Change change = NEW_OFX(CompanyInfoMod);
    change->SetPayrollAccountName("Not resolved");
    CAccnt before, after;
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(before);
    ASSERT_TRUE(before.IsValid() && OfxCompanyInfoModToVXPrefs(change.get()));
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(after);
    EXPECT_EQ(after, before);
    change->SetPayrollAccountName(ofx::NoValue);
    ASSERT_TRUE(OfxCompanyInfoModToVXPrefs(change.get()));
    GetPPayrollDynPrefs()->GetServiceLiabAccnt(after);
    EXPECT_FALSE(after.IsValid());
}

TEST_F(CompanyDownload, TheServiceKeyAndTheFrequencyAreApplied) {
    const Change change = NEW_OFX(CompanyInfoMod);
    const std::string key = '4' + std::string(30, '1');
    change->SetServiceKey(key);
    EXPECT_TRUE(DifferentOfxCompanyInfoModToVXPrefs(change.get()));
    ASSERT_TRUE(OfxCompanyInfoModToVXPrefs(change.get()));
    EXPECT_EQ(CachedClassicServiceRecord()->GetEsServiceKey(), key.substr(0, 19));

    for (const auto& [received, stored] : {std::pair{0, 3}, {3, 4}, {7, 1}}) {
        const Change frequency = NEW_OFX(CompanyInfoMod);
        frequency->SetFederalTaxPaymentFrequency(static_cast<std::uint16_t>(received));
        EXPECT_TRUE(DifferentOfxCompanyInfoModToVXPrefs(frequency.get()));
        ASSERT_TRUE(OfxCompanyInfoModToVXPrefs(frequency.get()));
        EXPECT_EQ(GetPPayrollDynPrefs()->GetTaxPaymentFrequency(), stored);
    }
}

TEST_F(CompanyDownload, TheContactIsAppliedOnlyIfTheSettingAllowsIt) {
    const Change change = NEW_OFX(CompanyInfoMod);
    Contact(*change).SetTitle(std::string(14, 't') + "\u00e9" + std::string(500, 't'));
    const AContact before = GetPPayrollDynPrefs()->GetContact();
    for (const char* setting : {"", "0"}) {
        AllowContact(setting);
        EXPECT_TRUE(DifferentOfxCompanyInfoModToVXPrefs(change.get()));
        ASSERT_TRUE(OfxCompanyInfoModToVXPrefs(change.get()));
        EXPECT_TRUE(GetPPayrollDynPrefs()->GetContact() == before);
    }
    AllowContact("Y");
    EXPECT_TRUE(DifferentOfxCompanyInfoModToVXPrefs(change.get()));
    ASSERT_TRUE(OfxCompanyInfoModToVXPrefs(change.get()));
    const AContact after = GetPPayrollDynPrefs()->GetContact();
    EXPECT_EQ(after.title, std::string(14, 't')); // not cut inside a character
}

TEST_F(CompanyDownload, AnOverlongBankNumberIsRefused) {
    const sent::Elements before = Upload();
    const Change routing = WideChange(), account = WideChange();
    Bank(*routing).SetBankID("1234567890");
    Bank(*account).SetAccountID(std::string(26, '1'));
    EXPECT_FALSE(OfxCompanyInfoModToVXPrefs(routing.get()));
    EXPECT_FALSE(OfxCompanyInfoModToVXPrefs(account.get()));
    EXPECT_THAT(Upload(), ContainerEq(before));
}

TEST_F(CompanyDownload, ThePreferencesAreStoredTogetherOrNotAtAll) {
    const sent::Elements before = Upload();
    const Change change = WideChange();
    for (const char* field : {"PrincipalTitle", "ServiceBankAccount", "LegalName"}) {
        Refuse(StoreOperation::Write, {.table = field});
        EXPECT_FALSE(OfxCompanyInfoModToVXPrefs(change.get())) << field;
        EXPECT_THAT(Upload(), ContainerEq(before)) << field;
    }
}

TEST_F(CompanyDownload, ALockedServiceRecordFailsAndTheNextDownloadCompletesTheChange) {
    const Change change = WideChange();
    Refuse(StoreOperation::Lock);
    EXPECT_FALSE(OfxCompanyInfoModToVXPrefs(change.get()));
    EXPECT_TRUE(DifferentOfxCompanyInfoModToVXPrefs(change.get()));
    EXPECT_TRUE(OfxCompanyInfoModToVXPrefs(change.get()));
    EXPECT_EQ(CachedClassicServiceRecord()->GetEsAgreementSubType(), 77);
}

TEST_F(CompanyDownload, AFailedReadNeitherHidesAChangeNorEmptiesTheBankAccount) {
    const Change emptied = NEW_OFX(CompanyInfoMod);
    emptied->SetLegalName(ofx::NoValue);
    Refuse(StoreOperation::Read, {.table = "preferences"});
    EXPECT_TRUE(DifferentOfxCompanyInfoModToVXPrefs(emptied.get()));

    const std::string routingNumber = Upload().find("BANKACCTFROM.BANKID")->second;
    const Change change = NEW_OFX(CompanyInfoMod);
    Bank(*change).SetAccountID("42");
    Refuse(StoreOperation::Read, {.table = "payroll_preferences"});
    EXPECT_FALSE(OfxCompanyInfoModToVXPrefs(change.get()));
    EXPECT_EQ(Upload().find("BANKACCTFROM.BANKID")->second, routingNumber);
}

TEST_F(CompanyDownload, TheCompanyAddressRebuildsThePrintedLines) {
    const PrefsTag& prefs = *PrefGetPrefHandle();
    SetCompanyPrefsAddress("1 Mill St", "Rear", "Troy", "ny", "12180", false);
    EXPECT_THAT(prefs.GetAddressLines(), ElementsAre("1 Mill St", "Rear", "Troy, NY 12180", "", ""));
    SetCompanyPrefsAddress(nullptr, "", "", nullptr, nullptr, false);
    EXPECT_THAT(prefs.GetAddressLines(), ElementsAre("1 Mill St", "NY 12180", "", "", ""));
    SetCompanyPrefsAddress("2 Law Rd", nullptr, nullptr, nullptr, nullptr, true);
    EXPECT_EQ(prefs.GetLegalAddr1(), "2 Law Rd");
    EXPECT_EQ(prefs.GetAddr1(), "1 Mill St");
}

} // namespace
