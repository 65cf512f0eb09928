#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/desk/desk.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

namespace {
class Preferences : public testing::Test {
public:
    Preferences() { CompanyFile::Create(":memory:", "Ann"); }
    ~Preferences() override {
        ClearRefusals();
        HidePreferences(false);
        CompanyFile::Close();
    }

    // Returns the stored value, as another user would see it.
    static std::string InFile(const std::string& column) {
        Statement read("SELECT " + column + " FROM preferences");
        return read.Step() ? std::string(read.Text(0)) : "no record";
    }

    PrefsTag& company = *PrefGetPrefHandle();
    CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
};
} // namespace

TEST_F(Preferences, CompanyFieldsReachTheFileWithWriteAll) {
    company.SetLegalName("Example Ltd");
    company.SetTaxAmtLiabQ3(BalFromCents(12345));
    EXPECT_EQ(company.GetLegalName(), "Example Ltd");
    EXPECT_EQ(InFile("LegalName"), "");

    PrefsWriteAll(PrefGroupOnline);
    EXPECT_EQ(InFile("LegalName"), "");
    EXPECT_TRUE(PrefsWriteAll(PrefGroupCompany));
    EXPECT_EQ(InFile("LegalName"), "Example Ltd");
    EXPECT_EQ(company.GetTaxAmtLiabQ3(), BalFromCents(12345));
}

TEST_F(Preferences, WriteAllLeavesWhatAnotherUserWroteMeanwhile) {
    company.SetLegalName("Old");
    company.SetLegalCity("Old Town");
    company.SetLegalState(9);
    PrefsWriteAll(PrefGroupCompany);

    company.SetLegalName("Mine");
    company.SetLegalState(9); // an unchanged value that was set is still written
    RunSql("UPDATE preferences SET LegalName = 'Theirs', LegalCity = 'New Town', LegalState = 10");
    EXPECT_EQ(company.GetLegalCity(), "New Town");
    EXPECT_EQ(company.GetLegalName(), "Mine");

    PrefsWriteAll(PrefGroupCompany);
    EXPECT_EQ(InFile("LegalName || '/' || LegalCity || '/' || LegalState"), "Mine/New Town/9");
}

TEST_F(Preferences, ABusyFileOrAFailedCommitIsReported) {
    for (const StoreOperation operation : {StoreOperation::Begin, StoreOperation::End}) {
        Refuse(operation, {}, -1);
        EXPECT_TRUE(PrefsWriteAll(PrefGroupCompany)); // nothing was set
        company.SetLegalName("Example Ltd");
        EXPECT_FALSE(PrefsWriteAll(PrefGroupCompany));
        EXPECT_FALSE(payroll.SetServerNextPayCheckID(5));
        EXPECT_FALSE(payroll.SetWcSetupStatus(CPayrollDynPrefs::WcWizardDone, false));
        ClearRefusals();
    }
    EXPECT_TRUE(payroll.SetServerNextPayCheckID(5));
}

TEST_F(Preferences, AFieldThatCannotBeWrittenReadsAsBefore) {
    company.SetWcTrackWorkersComp(1);
    company.SetWcPromptToAssignCode(1);
    Refuse(StoreOperation::Write, {.table = "WcTrackWorkersComp"});
    EXPECT_FALSE(PrefsWriteAll(PrefGroupCompany));
    EXPECT_EQ(company.GetWcTrackWorkersComp(), 0);
    EXPECT_EQ(company.GetWcPromptToAssignCode(), 1);

    Refuse(StoreOperation::Write, {.table = "payroll_preferences"});
    EXPECT_FALSE(payroll.SetWendraToken("17"));
    EXPECT_EQ(payroll.GetWendraToken(), "");
}

TEST_F(Preferences, AreEmptyAfterTheFileIsClosed) {
    company.SetCompanyName("Example");
    payroll.SetWendraToken("17");
    CompanyFile::Close();
    EXPECT_EQ(company.GetCompanyName(), "");
    EXPECT_EQ(payroll.GetWendraToken(), "");
    company.SetCompanyName("Nowhere");
    payroll.SetLocalNextEmployeeID(5);
    EXPECT_EQ(payroll.IncLocalNextEmployeeID(), 0);
    EXPECT_FALSE(PayrollIsIntegrated());

    CompanyFile::Create(":memory:");
    EXPECT_EQ(company.GetCompanyName(), "");
    EXPECT_EQ(payroll.GetLocalNextEmployeeID(), 0);
}

TEST_F(Preferences, AccountsAndTheClassFollowAMerge) {
    const auto add = [](auto record, const char* name) {
        record.SetName(name);
        EXPECT_TRUE(record.Save());
        return record;
    };
    const auto merge = [](const CAbstractEdListElement& from, const CAbstractEdListElement& into) {
        const ListLockHolder list(EdListLockList(EdListTypeToList(from.GetListType())));
        EXPECT_EQ(EdListDoMerge(from, into), 0);
    };
    const CAccnt twin = add(CAccnt(CAccnt::newRecord), "Bank 2"), bank = add(CAccnt(CAccnt::newRecord), "Bank");
    const CAccnt fees = add(CAccnt(CAccnt::newRecord), "Fees");
    const CClass shop = add(CClass(CClass::newRecord), "Shop"), front = add(CClass(CClass::newRecord), "Front");
    payroll.SetServiceLiabAccnt(twin, nullptr);
    payroll.SetServiceFeesAccnt(fees);
    payroll.SetClassForPSFees(shop);
    merge(twin, bank);
    merge(shop, front);
    CAccnt liability;
    payroll.GetServiceLiabAccnt(liability);
    EXPECT_TRUE(liability == bank);
    EXPECT_TRUE(payroll.GetServiceFeesAccnt() == fees);
    EXPECT_TRUE(payroll.GetClassForPSFees() == front);
}

TEST_F(Preferences, TextsAreCutByCharacters) {
    company.SetLegalZip("12345678901234567890");
    EXPECT_EQ(company.GetLegalZip(), "1234567890123");
    payroll.SetPrincipalMidIni("\u00e9\u00e9\u00e9\u00e9\u00e9\u00e9");
    EXPECT_EQ(payroll.GetPrincipalMidIni(), "\u00e9\u00e9\u00e9\u00e9\u00e9");
    payroll.SetWendraToken("123456789012");
    EXPECT_EQ(payroll.GetWendraToken(), "123456789012");
}

TEST_F(Preferences, CountersIssueEachNumberOnce) {
    EXPECT_EQ(payroll.IncLocalNextPayCheckID(), 1u);
    EXPECT_EQ(payroll.IncLocalNextPayCheckID(), 2u);
    EXPECT_EQ(payroll.GetLocalNextPayCheckID(), 3u);

    Refuse(StoreOperation::Begin);
    EXPECT_EQ(payroll.IncLocalNextPayCheckID(), 0u);
    Refuse(StoreOperation::End);
    EXPECT_EQ(payroll.IncLocalNextPayCheckID(), 0u);
    Refuse(StoreOperation::Write, {.table = "LocalNextPayCheckID"});
    EXPECT_EQ(payroll.IncLocalNextPayCheckID(), 0u);
    EXPECT_EQ(payroll.IncLocalNextPayCheckID(), 3u);

    payroll.SetLocalNextEmployeeID(std::numeric_limits<std::int16_t>::max() - 1);
    EXPECT_EQ(payroll.IncLocalNextEmployeeID(), 32766);
    EXPECT_EQ(payroll.IncLocalNextEmployeeID(), 0);
    EXPECT_EQ(payroll.GetLocalNextEmployeeID(), 32767);

    CCPayItem item(CCPayItem::newRecord);
    item.SetPayrollServiceID();
    EXPECT_EQ(item.GetPayrollServiceID(), 1);
    EXPECT_EQ(payroll.GetLocalNextPayrollItemID(), 2);
}

TEST_F(Preferences, NumberIsIssuedAgainAfterARollback) {
    {
        RollbackOnExit outer;
        EXPECT_EQ(payroll.IncLocalNextPayrollTxID(), 1u);
        payroll.SetWendraSendCompanyInfo(1);
    }
    EXPECT_EQ(payroll.GetWendraSendCompanyInfo(), 0);
    EXPECT_EQ(payroll.IncLocalNextPayrollTxID(), 1u);
}

TEST_F(Preferences, AccountsAndStructsAreReadBackAsSaved) {
    const CAccnt liabilities = CAccnt::FindSpecial(PayrollLiabilities);
    payroll.SetServiceLiabAccnt(liabilities, "Liabilities");
    CAccnt account;
    payroll.GetServiceLiabAccnt(account);
    EXPECT_EQ(account, liabilities);
    EXPECT_EQ(payroll.GetServiceLiabAccntNameOnServer(), "Liabilities");
    payroll.SetServiceLiabAccnt(CAccnt(), nullptr);
    payroll.GetServiceLiabAccnt(account);
    EXPECT_FALSE(account.IsValid());
    EXPECT_EQ(payroll.GetServiceLiabAccntNameOnServer(), "");
    EXPECT_FALSE(payroll.GetServiceFeesAccnt().IsValid());

    CoPayAcct bank{.accountType = 1};
    std::copy_n("0123456789", 10, bank.routingNumber); // fills its field
    payroll.SetServiceBankAccount(bank);
    AContact contact;
    std::copy_n("Ann", 3, contact.firstName);
    payroll.SetContact(contact);
    EXPECT_EQ(payroll.GetServiceBankAccount(), bank);
    EXPECT_EQ(payroll.GetContact(), contact);

    payroll.SetWcSetupStatus(CPayrollDynPrefs::WcWasEverOn, false);
    payroll.SetWcSetupStatus(CPayrollDynPrefs::WcWizardDone, false);
    EXPECT_EQ(payroll.GetWcSetupStatus(), 17u);

    company.SetAddressLines({"Example Ltd", "1 Main Street", "", "Springfield"});
    EmpTemplate newEmployee;
    newEmployee.subjectToFUTA = 0;
    company.CopyToEmpTemplate(newEmployee);
    PrefsWriteAll(PrefGroupCompany);
    EXPECT_EQ(company.GetAddressLines()[3], "Springfield");
    company.CopyFromEmpTemplate(newEmployee = {});
    EXPECT_EQ(newEmployee.subjectToFUTA, 0);
}

TEST_F(Preferences, AliasedAndNamedPreferencesAreReadBack) {
    company.SetEmpID("12-3456789");
    char id[128];
    company.GetCompanyTaxID(id);
    EXPECT_STREQ(id, "12-3456789");

    GetPDynPrefs()->SetPhoneNumber("555-0100");
    EXPECT_EQ(company.GetPhoneNum(), "555-0100");

    EXPECT_EQ(company.ReadDBPreferences("FundingModel"), "");
    company.WriteDBPreferences("FundingModel", "5");
    EXPECT_EQ(company.ReadDBPreferences("FundingModel"), "5");
    Refuse(StoreOperation::Write);
    EXPECT_THROW(company.WriteDBPreferences("FundingModel", "2"), std::exception);
}

TEST_F(Preferences, ChangingPayrollStoresThatSettingAlone) {
    company.SetPayrollSetting(PayrollOn);
    company.SetCompanyName("Later");
    VXPayChangePreference(1, nullptr, false);
    EXPECT_TRUE(PayrollIsIntegrated());
    EXPECT_EQ(InFile("PayrollSetting || CompanyName"), "2");

    HidePreferences(true);
    EXPECT_EQ(PrefGetPrefHandle(), nullptr);
    EXPECT_FALSE(PayrollIsIntegrated());
}

namespace {
class SignInDesk : public Desk {
public:
    std::int32_t Message(const Box&) override { return 0; }
    void Form(FormDriver&) override {}
    void Wizard(WizardDriver&) override {}
    void Page(PageDriver&) override {}
    bool Dialog(const std::string& name, Values& values) override {
        asked = name + " " + values["user"];
        return answer;
    }
    std::string asked;
    bool answer = false;
};
} // namespace

TEST_F(Preferences, CurrentUserIsTheOneWhoOpenedTheFile) {
    EXPECT_TRUE(CurrentUserIsOwner());
    EXPECT_TRUE(CurrentUserIsAdminUser());
    EXPECT_FALSE(UserHasAPassword());
    EXPECT_EQ(AuthenticateCurrentUser(), 0);

    const std::uint32_t accountant = StoreUser({.name = "Bob", .accountant = true});
    EXPECT_EQ(StoreUser({.name = "Ann", .hasPassword = true}), GetCurrentUserID());
    EXPECT_FALSE(CurrentUserIsOwner());
    EXPECT_FALSE(GetCurrentUser().IsAccountant());
    std::string names;
    for (CUserIterator users; users.Next();) names += VXGetUserName(users.GetID(), 1).str() + ' ';
    EXPECT_EQ(names, "Ann Bob ");
    EXPECT_NE(accountant, GetCurrentUserID());

    SignInDesk desk;
    const DeskInUse inUse(desk);
    EXPECT_LT(AuthenticateCurrentUser(), 0);
    EXPECT_EQ(desk.asked, "sign_in Ann");
    desk.answer = true;
    EXPECT_EQ(AuthenticateCurrentUser(), 0);
}
