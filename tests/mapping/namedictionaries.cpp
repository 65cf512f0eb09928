/*
 * Checks how names that arrive in a download are tied to records of the company file. An Update
 * call resolves a name, either silently or through a form that a handler on the desk answers, and
 * a lookup afterwards shows which record the name leads to. Results stay in a map between calls,
 * so a handler must be registered before the Update call that needs it, and VXPayOFXMapReset must
 * run before the same name can be resolved afresh.
 */
#include "mapping/namedictionaries.h"

#include "exchange/queueguard.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/smallrecords.h"
#include "mapping/predownload.h"
#include "resources/forms.h"
#include "sync/psmanage.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/failedreads.h"

namespace {

using Names = CPreDownloadDataManager;

// Clears the map before each test, because it lives outside the fixture object and a name resolved
// by an earlier test would otherwise still be there.
class NameResolution : public BakeryTest {
public:
    NameResolution() { VXPayOFXMapReset(); }

    static std::string Account(const char* name) {
        CAccnt account;
        OfxNameToVXAccnt(account, name);
        return account.GetQualifiedName().str();
    }
    Names names;
};

TEST_F(NameResolution, NamesInTheCompanyFileNeedNoPrompt) {
    EXPECT_EQ(Account("Checking"), ""); // not resolved yet
    // Success does not mean that an account was found: the fourth name also returns true, yet its
    // lookup below stays empty. The repeated name meets a mapping that already exists.
    for (const char* name : {"Checking", "Checking", "", "^@~*", "__OFX_EMPTY_STRING__"})
        EXPECT_TRUE(names.UpdateDictOfxAccountNameToVXAccnt(name, Names::PayrollBankAccount));
    EXPECT_EQ(Account("Checking"), "Checking");
    EXPECT_EQ(Account("^@~*"), "");
    EXPECT_TRUE(log.Has("PS_INFO: Mapped OFX account name \"Checking\" to VX account \"Checking\"\n"));
    VXPayOFXMapReset();
    EXPECT_EQ(Account("Checking"), "");
}

TEST_F(NameResolution, AnUnreadableRecordIsNotMissing) { // no form asks for another one
    // The map is cleared inside the lambda, so no run can succeed from a mapping left by the run
    // before. The check after it can therefore pass only if the last run resolved the account.
    ExpectEachFailedReadToFail("account", [&] {
        VXPayOFXMapReset();
        return names.UpdateDictOfxAccountNameToVXAccnt("Checking", Names::AnyAccount);
    });
    EXPECT_EQ(Account("Checking"), "Checking");
}

TEST_F(NameResolution, TheUserPicksWhatIsMissing) {
    const std::string name = "Wages & " + std::string(60, 'x');
    std::string text;
    std::int32_t asked = 0;
    desk.OnForm(form::ChooseAccount::Id, [&](FormDriver& form) {
        ++asked;
        text = form.Text(form::ChooseAccount::Label);
        EXPECT_EQ(form.Text(form::ChooseAccount::Choice), CAccnt::FindSpecial(PayrollExpenses).GetName().str());
        EXPECT_TRUE(form.PickRecord(form::ChooseAccount::Choice, "Checking"));
        EXPECT_TRUE(form.Press(FormButton::Ok));
    });
    for (int time = 0; time < 2; ++time)
        EXPECT_TRUE(names.UpdateDictOfxAccountNameToVXAccnt((name + " [~").c_str(), Names::ItemExpenseAccount));
    EXPECT_EQ(asked, 1);
    // The name without its suffix has 68 characters, and the label breaks after 60 of them: 8 + 52
    // on the first line, 8 on the second. The doubled ampersand is not counted, so the first line
    // is really 61 characters long. Of the suffix, only the space is shown.
    EXPECT_EQ(text, "Wages && " + std::string(52, 'x') + "\n" + std::string(8, 'x') + " ");
    EXPECT_EQ(Account((name + " [~").c_str()), "Checking");
}

TEST_F(NameResolution, TheFormOffersAndTakesOnlyActiveRecordsOfItsFilter) {
    CAccnt closed(CAbstractEdListElement::newRecord);
    // Its type matches the filter for the payroll bank account, so only the hidden flag can keep
    // this account off the form.
    closed.SetIsHidden(true);
    ASSERT_TRUE(closed.SaveQualifiedName("Closed", BankAccount));
    desk.OnForm(form::ChooseAccount::Id, [&](FormDriver& form) {
        EXPECT_EQ(form.Choices(form::ChooseAccount::Choice), std::vector<std::string>{"Checking"});
        // One name fails for each reason: the first account has the right type but is hidden, the
        // second is not a bank account.
        for (const std::string& name : {std::string("Closed"), CAccnt::FindSpecial(PayrollExpenses).GetName().str()})
            EXPECT_FALSE(form.PickRecord(form::ChooseAccount::Choice, name)) << name;
        EXPECT_TRUE(form.Choose(form::ChooseAccount::Choice, 0));
        EXPECT_TRUE(form.Press(FormButton::Ok));
    });
    EXPECT_TRUE(names.UpdateDictOfxAccountNameToVXAccnt("Savings", Names::PayrollBankAccount));
    EXPECT_EQ(Account("Savings"), "Checking");
}

TEST_F(NameResolution, TheUserIsAskedOnceInADownload) {
    std::int32_t asked = 0;
    desk.OnForm(form::ChooseClass::Id, [&](FormDriver& form) {
        // Ok comes first to show that it is refused while no record is chosen. The first form is
        // then cancelled with asked at 1; the second, which opens only after the map is reset,
        // raises it to 2, picks Front and confirms.
        form.Press(FormButton::Ok);
        EXPECT_TRUE(form.IsOpen()); // it can't be confirmed without a record
        if (++asked == 2) form.PickRecord(form::ChooseClass::Choice, "Front");
        form.Press(asked == 2 ? FormButton::Ok : FormButton::Cancel);
    });
    CClass front(CAbstractEdListElement::newRecord);
    ASSERT_TRUE(front.SaveQualifiedName("Front", 0));
    const auto found = [] {
        CClass payClass;
        OfxNameToVXClass(payClass, "Bakehouse");
        return payClass.GetName().str();
    };
    for (int time = 0; time < 2; ++time) {
        names.UpdateDictOfxClassNameToVXClass("Bakehouse");
        EXPECT_EQ(found(), "");
    }
    EXPECT_EQ(asked, 1);
    VXPayOFXMapReset();
    names.UpdateDictOfxClassNameToVXClass("Bakehouse");
    EXPECT_EQ(found(), "Front");
}

// Otherwise the recovered payroll would lose its classes and payees.
TEST_F(NameResolution, ARecoveryCreatesTheClassesAndPayeesThatTheUserDoesNotPick) {
    const QueueGuard queue(DefaultTransfer);
    GetActivePayrollServiceManager()->m_bDisasterRecovery = 1;
    // Both forms are cancelled, so a record found afterwards was created by the recovery and not
    // picked.
    for (const std::int16_t id : {form::ChooseClass::Id, form::ChooseName::Id})
        desk.OnForm(id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    names.UpdateDictOfxClassNameToVXClass("Shop:Counter");
    names.UpdateDictOfxNameToVXName("Pension Fund", Names::PayeeName);
    names.UpdateDictOfxNameToVXName("Wedding", Names::JobName);
    CClass counter;
    OfxNameToVXClass(counter, "Shop:Counter");
    EXPECT_EQ(counter.GetQualifiedName().str(), "Shop:Counter");
    CName payee;
    OfxNameToVXName(payee, "Pension Fund");
    EXPECT_EQ(payee.GetType(), VendorName);
    EXPECT_FALSE(CName().StringToItem("Wedding"));
}

// The payroll service pays out of a bank account only.
TEST_F(NameResolution, ThePayrollAccountMustBeABankAccount) {
    const std::string expenses = CAccnt::FindSpecial(PayrollExpenses).GetName().str();
    EXPECT_TRUE(names.UpdateDictOfxAccountNameToVXAccnt(expenses.c_str(), Names::AnyAccount));
    EXPECT_EQ(Account(expenses.c_str()), expenses);
    // Without this reset the first call's mapping would remain, and the second call could be
    // answered from it without checking the account type.
    VXPayOFXMapReset();
    desk.OnForm(form::ChooseAccount::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    EXPECT_TRUE(names.UpdateDictOfxAccountNameToVXAccnt(expenses.c_str(), Names::PayrollBankAccount));
    EXPECT_EQ(desk.forms, std::vector<std::int16_t>{form::ChooseAccount::Id});
    EXPECT_EQ(Account(expenses.c_str()), "");
}

TEST_F(NameResolution, ServiceRepresentativesAreNotAsked) {
    WriteFile("VXData.ini", "[PayrollService]\nFSSRepMode=Y\n");
    const struct {
        Names::PickAccntType kind;
        std::int16_t type;
    } accounts[] = {{Names::AnyAccount, BankAccount},
                    {Names::PayrollBankAccount, BankAccount},
                    {Names::ItemExpenseAccount, ExpenseAccount},
                    {Names::ItemLiabilityAccount, OtherLiabilityAccount},
                    {Names::DepositLiabilityAccount, OtherLiabilityAccount}};
    for (const auto& [kind, type] : accounts) {
        // The kind's number keeps the names apart, so a row can't find the account added for an
        // earlier row and report that one's type.
        const std::string name = "New:Account " + std::to_string(kind);
        names.UpdateDictOfxAccountNameToVXAccnt(name.c_str(), kind);
        CAccnt account;
        OfxNameToVXAccnt(account, name);
        EXPECT_EQ(account.GetQualifiedName().str(), name);
        EXPECT_EQ(account.GetType(), type) << kind;
    }
    for (const std::int16_t kind : {Names::JobName, Names::PayeeName}) {
        const std::string name = "Name " + std::to_string(kind);
        names.UpdateDictOfxNameToVXName(name.c_str(), kind);
        CName record;
        OfxNameToVXName(record, name);
        EXPECT_EQ(record.GetType(), kind == Names::JobName ? CustomerName : VendorName);
    }
    names.UpdateDictOfxItemNameToVXItem("Baking");
    names.UpdateDictOfxWCCodeNameToVXWCItem("8810");
    EXPECT_TRUE(CItem().StringToItem("Baking"));
    EXPECT_TRUE(CWorkersCompCode().StringToItem("8810"));
    // Even in this mode nothing is added for a kind of 3; the handler cancels the name form if it
    // opens.
    desk.OnForm(form::ChooseName::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
    names.UpdateDictOfxNameToVXName("Somebody", 3); // neither a job nor a payee
    EXPECT_FALSE(CName().StringToItem("Somebody"));
}

TEST_F(NameResolution, TheServiceVendorIsFoundByItsFormerName) {
    CName vendor;
    // A vendor that already has the current name would satisfy the lookup, and the former name
    // would not be put to the test.
    if (vendor.StringToItem("Halvern Payroll Service")) vendor.DeleteElement();
    CName former(CAbstractEdListElement::newRecord);
    ASSERT_TRUE(former.SaveQualifiedName("Vexley Online Payroll Service", VendorName));
    names.UpdateDictOfxNameToVXName("Halvern Payroll Service", Names::PayeeName);
    CName found;
    OfxNameToVXName(found, "Halvern Payroll Service");
    EXPECT_EQ(found.GetRecNum(), former.GetRecNum());
    EXPECT_TRUE(desk.forms.empty());
}

TEST_F(NameResolution, TheServiceVendorIsAddedIfItIsMissing) {
    CName vendor;
    // With the vendor removed and none created under the former name, the call has to add one
    // without showing a form.
    if (vendor.StringToItem("Halvern Payroll Service")) vendor.DeleteElement();
    names.UpdateDictOfxNameToVXName("Halvern Payroll Service", Names::PayeeName);
    OfxNameToVXName(vendor, "Halvern Payroll Service");
    EXPECT_EQ(vendor.GetType(), VendorName);
    EXPECT_TRUE(desk.forms.empty());
}

} // namespace
