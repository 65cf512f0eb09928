// Edits that wait to be sent, against updates that bring the older version of the record back: after a lost response,
// with another record that refers to it, or from another copy of the company file.
#include "app/host/newpayroll.h"
#include "app/host/paydates.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/liability.h"
#include "host/storehost/filemgr.h"
#include "host/wagecalc/taxtablefile.h"
#include "service/derozurirav.h"
#include "service/psmark.h"
#include "service/psverify.h"
#include "tests/sync/withlocalservice.h"

namespace {

using namespace withservice;
using std::to_string;

template <std::size_t Size>
void SetNumber(char (&field)[Size], std::int32_t number) {
    std::ranges::fill(field, '\0');
    std::snprintf(field, Size, "%d", number);
}

// --- edits: the number enters a new value, which the second function returns

CPayrollEmployee Tomas() {
    return CPayrollEmployee(static_cast<std::int32_t>(Number("SELECT rec FROM name WHERE name LIKE 'Tomas Berg%'")));
}

void SetWageAccount(std::int32_t number) {
    CPayrollEmployee employee = Tomas();
    DirDepAcctTag account = employee.GetDirDepAcct(0);
    SetNumber(account.accountNumber, number);
    employee.SetDirDepAcct(0, account);
    ASSERT_TRUE(host::SaveEmployee(employee));
}
std::string WageAccount() { return Tomas().GetDirDepAccntNum(0).str(); }

CCPayItem Premium() {
    return CCPayItem(static_cast<std::int32_t>(Number("SELECT rec FROM pay_item WHERE name = 'Health Insurance'")));
}

void SetPremium(std::int32_t cents) {
    CCPayItem deduction = Premium();
    deduction.SetDefaultAmount(BalFromCents(-cents));
    ASSERT_TRUE(host::SavePayItem(deduction));
}
std::string PremiumAmount() { return to_string(-Premium().GetDefaultAmount().value); }

std::uint32_t TaxPayment() {
    return static_cast<std::uint32_t>(Number("SELECT max(rec) FROM trans WHERE view = 21 AND NOT onService"));
}

void SetTaxPaymentDay(std::int32_t day) {
    std::unique_ptr<CLiabilityCheck> payment;
    ASSERT_GE(CLiabilityCheck::Create(TaxPayment(), std::make_unique<TXNConfirmUI>(), payment), 0);
    payment->SetDate({3, day, 2025});
    ASSERT_TRUE(host::SaveTransaction(*payment));
}
std::string TaxPaymentDay() {
    return to_string(Number("SELECT date & 255 FROM trans WHERE rec = " + to_string(TaxPayment())));
}

void SetCompanyAccount(std::int32_t number) {
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    CoPayAcct account = prefs.GetServiceBankAccount();
    SetNumber(account.accountNumber, number);
    ASSERT_TRUE(prefs.SetServiceBankAccount(account) && prefs.SetWendraSendCompanyInfo(1));
}
std::string CompanyAccount() { return GetPPayrollDynPrefs()->GetServiceBankAccount().accountNumber; }

struct Edit {
    const char* name;
    void (*enter)(std::int32_t);
    std::string (*entered)();
};

class LaterEdit : public WithLocalService, public testing::WithParamInterface<Edit> {};

TEST_P(LaterEdit, SurvivesTheUpdateAfterALostResponse) {
    const auto& [name, enter, entered] = GetParam();
    const std::int64_t payment =
        Number("SELECT rec FROM line WHERE position = 0 AND trans = " + to_string(TaxPayment()));
    ASSERT_TRUE(MarkPayrollServiceTx(static_cast<std::uint32_t>(payment), TVIEW_LIABCHECK, false));
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    enter(11);
    SendInVain("cut");
    enter(12);
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_EQ(entered(), "12");
    EXPECT_FALSE(host::PayrollWaits());
    Open("second");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(entered(), "12") << "as the service has it";
}

INSTANTIATE_TEST_SUITE_P(
    All, LaterEdit,
    testing::Values(Edit{"WageAccount", SetWageAccount, WageAccount}, Edit{"Deduction", SetPremium, PremiumAmount},
                    Edit{"TaxPayment", SetTaxPaymentDay, TaxPaymentDay},
                    Edit{"CompanyAccount", SetCompanyAccount, CompanyAccount}),
    [](const testing::TestParamInfo<Edit>& edit) { return edit.param.name; });

using LaterWageAccount = WithLocalService;

TEST_F(LaterWageAccount, GetsTheNextWages) {
    ASSERT_TRUE(LoadTaxTable());
    SetWageAccount(11);
    SendInVain("cut");
    SetWageAccount(12);
    ASSERT_TRUE(Send().sent);
    ASSERT_EQ(host::WriteNextPayroll(host::CheckedPayDate(host::NextPayDate())).failure, "");
    ASSERT_TRUE(Send().sent);
    const std::string last = "(SELECT max(trans) FROM line JOIN trans ON trans.rec = trans WHERE view = 20 AND name = ";
    EXPECT_EQ(Rows("SELECT ddAccountNumber FROM line WHERE ddAccountNumber <> '' AND trans = " + last +
                   to_string(Tomas().GetRecNum()) + ")"),
              Texts{"12"});
}

// --- payroll items that come back because another record refers to them

class LaterDeduction : public WithLocalService {
public:
    void SetUp() override {
        ASSERT_TRUE(Send().sent);
        const CCPayItem model = Premium();
        CCPayItem parking(CAbstractEdListElement::newRecord);
        parking.SetName("Parking");
        parking.SetPayItemType(DeductionItem);
        parking.SetIsEmployeeRec(1);
        parking.SetW2Tracking(model.GetW2Tracking());
        parking.SetLiabilityAccount(model.GetLiabilityAccount());
        parking.SetTaxAuthority(model.GetTaxAuthority());
        parking.SetDefaultAmount(BalFromCents(-30'00));
        ASSERT_TRUE(host::SavePayItem(parking));
        ASSERT_TRUE(Send().sent);
    }
    static CCPayItem Parking() {
        return CCPayItem(static_cast<std::int32_t>(Number("SELECT rec FROM pay_item WHERE name = 'Parking'")));
    }
    static void Raise() {
        CCPayItem parking = Parking();
        parking.SetDefaultAmount(BalFromCents(-45'00));
        ASSERT_TRUE(host::SavePayItem(parking));
    }
    static bool IsRaised() { return Parking().GetDefaultAmount().value == -45'00; }
};

TEST_F(LaterDeduction, SurvivesTheLostResponseToTheFirstPayrollWithIt) {
    const auto paycheck = host::CopyPaycheck(static_cast<std::uint32_t>(
        Number("SELECT max(trans) FROM line JOIN trans ON trans.rec = trans WHERE view = 20 AND payItem = " +
               to_string(Premium().GetRecNum()))));
    CCalcPayItem* const line = paycheck->GetPayLine(CPaycheck::otherLines, 0);
    ASSERT_EQ(line->GetName(), "Health Insurance");
    line->SetPayItem(Parking());
    paycheck->SetDate({3, 25, 2025});
    ASSERT_TRUE(host::SaveTransaction(*paycheck));
    SendInVain("cut");
    Raise();
    const host::SendReport report = Send();
    EXPECT_TRUE(report.sent) << report.message;
    EXPECT_TRUE(IsRaised());
}

// The service still has the version before the one that never arrived.
TEST_F(LaterDeduction, SurvivesAnUpdateAfterItWasSentInVain) {
    Raise();
    SendInVain("gateway-down");
    staff.AddAdjustment("2025-03-12", Parking().GetPayrollServiceID(), 100);
    EXPECT_TRUE(Update().updated);
    EXPECT_TRUE(IsRaised());
}

// --- changes by the provider

using WaitingEdit = WithLocalService;

TEST_F(WaitingEdit, IsReplacedByAChangeOfTheProvider) {
    ASSERT_TRUE(Send().sent);
    SetWageAccount(12);
    staff.RenameEmployee(Tomas().GetPayrollServiceID(), "Tomas", "Berger");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(Tomas().GetName(), "Tomas Berger");
    EXPECT_NE(WageAccount(), "12");
}

TEST_F(WaitingEdit, OfTheCompanyAccountSurvivesAChangeOfThePlan) {
    SetCompanyAccount(11);
    ASSERT_TRUE(Send().sent);
    SetCompanyAccount(12);
    staff.SetPlan(1);
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(CompanyAccount(), "12");
    EXPECT_EQ(CachedClassicServiceRecord()->GetEsAgreementSubType(), 1);
}

TEST_F(WaitingEdit, OfTheWithdrawalAccountSurvivesChangesOfTheCompanyName) {
    CAccnt savings(CAbstractEdListElement::newRecord);
    savings.SetType(BankAccount);
    savings.SetName("Savings");
    ASSERT_TRUE(savings.WriteToDisk(WriteNew) && GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(1));
    ASSERT_TRUE(Send().sent);
    desk.OnForm(form::ServiceAccounts::Id, [](FormDriver& form) {
        EXPECT_TRUE(form.PickRecord(form::ServiceAccounts::LiabilityAccount, "Savings"));
        form.Press(FormButton::Ok);
    });
    ASSERT_TRUE(DoPayrollServicesPreferences());
    for (const char* name : {"Renamed Ltd", "Renamed Again Ltd"}) {
        staff.SetLegalName(name);
        EXPECT_TRUE(Update().updated);
        EXPECT_EQ(GetPreferences()->GetLegalName(), name);
        EXPECT_EQ(WithdrawalAccount().GetName(), "Savings");
        EXPECT_TRUE(Send().sent);
    }
}

// The provider corrects the number alone.
TEST_F(WaitingEdit, OfTheCompanyAccountIsNotMixedWithAnotherAccount) {
    CPayrollDynPrefs& prefs = *GetPPayrollDynPrefs();
    ASSERT_TRUE(prefs.SetWendraSendCompanyInfo(1));
    ASSERT_TRUE(Send().sent);
    CoPayAcct expected = prefs.GetServiceBankAccount();
    SetNumber(expected.accountNumber, 13);
    CoPayAcct edited = expected;
    SetNumber(edited.routingNumber, 123456789);
    ASSERT_TRUE(prefs.SetServiceBankAccount(edited) && prefs.SetWendraSendCompanyInfo(1));
    OECompanyInfoMod change;
    change.SetBankAccountFrom(new OEBankAccount);
    change.GetBankAccountFrom()->SetAccountID("13");
    staff.Change(change);
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(prefs.GetServiceBankAccount(), expected);
}

void SetMailAddress(const char* street, const char* city) {
    PrefsTag& prefs = *GetPreferences();
    prefs.SetMailAddr1(street);
    prefs.SetMailAddr2("");
    prefs.SetMailCity(city);
    prefs.SetMailState({});
    prefs.SetMailZip("");
    ASSERT_TRUE(PrefsWriteAll(PrefGroupCompany) && GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(1));
}
std::string MailAddress() {
    return GetPreferences()->GetMailAddr1().str() + ", " + GetPreferences()->GetMailCity().str();
}

// The service's record has the new street in the city that was sent.
TEST_F(WaitingEdit, OfAnAddressIsNotMixedWithAnotherAddress) {
    SetMailAddress("1 Old Street", "Albany");
    ASSERT_TRUE(Send().sent);
    SetMailAddress("7 Elm Street", "Buffalo");
    OECompanyInfoMod change;
    change.SetMailAddr1("5 Oak Avenue");
    staff.Change(change);
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(MailAddress(), "5 Oak Avenue, Albany");
}

TEST_F(WaitingEdit, OfTheFirstAddressIsNotReplacedByNone) {
    SetMailAddress("", "");
    ASSERT_TRUE(Send().sent);
    SetMailAddress("7 Elm Street", "Buffalo");
    staff.SetPlan(1);
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(MailAddress(), "7 Elm Street, Buffalo");
}

// The company information of a company with a realm always waits.
TEST_F(WaitingEdit, DoesNotHideAValueThatTheProviderBringsBack) {
    DBMgr::SetRealmId("9130");
    ASSERT_TRUE(Send().sent);
    const std::string before = GetPreferences()->GetLegalName().str();
    for (const std::string& name : {std::string("Renamed Ltd"), before}) {
        staff.SetLegalName(name);
        EXPECT_TRUE(Send().sent);
        EXPECT_EQ(GetPreferences()->GetLegalName(), name);
    }
}

// --- copies of one company file

using EditInCopy = WithLocalService;

TEST_F(EditInCopy, SurvivesIfAnotherCopySendsSomethingElseBeforeIt) {
    ASSERT_TRUE(Send().sent);
    MakeSecondCopy();
    std::filesystem::copy_file(Path("second"), Path("third"));
    const auto setPhone = [](CPayrollEmployee employee) {
        employee.SetTel1("555-0102");
        ASSERT_TRUE(host::SaveEmployee(employee));
    };
    Open("second");
    SetWageAccount(12);
    Open("first");
    setPhone(CPayrollEmployee(static_cast<std::int32_t>(Number("SELECT rec FROM name WHERE name LIKE 'Rosa%'"))));
    ASSERT_TRUE(Send().sent);
    Open("second");
    ASSERT_TRUE(Send().sent);
    Open("first");
    setPhone(Tomas());
    ASSERT_TRUE(Send().sent);
    EXPECT_EQ(WageAccount(), "12");
    Open("second");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(WageAccount(), "12");
    Open("third");
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(WageAccount(), "12") << "as the service has it";
}

TEST_F(EditInCopy, SurvivesARestoredBackupInWhichTheSameRecordIsEdited) {
    SetWageAccount(11);
    SendInVain("cut");
    MakeSecondCopy(); // the backup
    SetWageAccount(12);
    ASSERT_TRUE(Send().sent);
    Open("second");
    CPayrollEmployee employee = Tomas();
    employee.SetTel1("555-0102");
    ASSERT_TRUE(host::SaveEmployee(employee));
    EXPECT_TRUE(Update().updated);
    EXPECT_EQ(WageAccount(), "12");
}

} // namespace
