// The checkup's start and end, its employees and lists, and its checks of typed values.
#include "host/dialogkit/waiting.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/testing.h"
#include "host/storehost/refuse.h"
#include "host/wageassets/resourceloader.h"
#include "resources/forms.h"
#include "resources/texts/itemsanddownloads.h"
#include "resources/texts/service.h"
#include "service/putils.h"
#include "tests/wizards/taxyear.h"
#include "wizards/setupchecks.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using CheckupBase = TaxYearTest;

struct WizardWithLists : CWizPayDiag {
    using CWizPayDiag::m_companyIDs;
};

} // namespace

TEST_F(CheckupBase, FinishCorrectsWageBasesOnlyAndSaysSo) {
    Pay(ann, 7, 15, 1'000'00, {{socialSecurity, -50'00, 900'00}, {socialSecurityCompany, 62'00, 1'000'00}});
    desk.OnWizard(form::Checkup::Id, [](WizardDriver& wizard) { wizard.Finish(); });
    desk.Answer(text::WageBasesCorrected);
    DoPayrollDiagnostic(1);
    DoPayrollDiagnostic(1);
    EXPECT_THAT(desk.panes, ElementsAre(20015, 20015));
    EXPECT_THAT(Booked(), ElementsAre("8/20 Social Security Employee: 0 / 10000 / 0"));
    EXPECT_EQ(GetWizardResourceLoader()->Loads() + OpenColors() + OpenPictures(), 0);
}

TEST_F(CheckupBase, SaysWhenATaxWasNotCheckedOrTheLinesWereNotRead) {
    Pay(ann, 7, 15, 0, {{Item("Medicare Employee"), -14'50}}); // the tax table lacks its law
    desk.OnWizard(form::Checkup::Id, [](WizardDriver& wizard) {
        if (wizard.Pane() == form::Checkup::VerifyPane) {
            Refuse(StoreOperation::Read, {.table = "pay_item"});
            EXPECT_FALSE(wizard.Next());
        }
        if (wizard.Pane() == form::Checkup::OutcomePane) wizard.Cancel();
        else EXPECT_TRUE(wizard.Next());
    });
    desk.AllowBoxes();
    DoPayrollDiagnostic(0);
    EXPECT_THAT(desk.Texts(), ElementsAre(HasSubstr("could not be read"), HasSubstr("could not be checked")));
}

TEST_F(CheckupBase, ShowsNothingWhenItCannotStart) {
    desk.AllowBoxes();
    for (const LockKind lock : {LockKind::Feature, LockKind::Payroll}) {
        Refuse(StoreOperation::Lock, {.lock = lock});
        DoPayrollDiagnostic(0);
    }
    Refuse(StoreOperation::Read, {.table = "employee"});
    DoPayrollDiagnostic(0);
    SetLaunchApproval(ProgramFeature::Payroll, false);
    DoPayrollDiagnostic(0);
    EXPECT_EQ(DoOptionalVerif(0), 0);
    ResetPermissions();
    CTaxTable::Remove();
    DoPayrollDiagnostic(0);
    EXPECT_TRUE(desk.panes.empty());
    EXPECT_EQ(GetWizardResourceLoader()->Loads(), 0);
}

TEST_F(CheckupBase, VerifiesThoseWhoWereOrMayBePaidThisYear) {
    const std::int32_t gone = Hire("Gone"), paidAndGone = Hire("Paid"), owner = Hire("Owner"), idle = Hire("Idle");
    PayShort(paidAndGone, 1, 0);
    for (const std::int32_t one : {gone, paidAndGone})
        Edit<CPayrollEmployee>(one, [](auto& employee) { employee.SetReleaseDate({1, 20, year}); });
    Edit<CPayrollEmployee>(owner, [](auto& employee) { employee.SetEmployeeType(OwnerWithoutPayData); });
    Edit<CPayrollEmployee>(idle, [](auto& employee) { employee.SetIsHidden(true); });
    CWizPayDiag wizard;
    ASSERT_TRUE(wizard.EmployeeInit(false, nullptr, nullptr, false));
    EXPECT_TRUE(wizard.GetEmployeeAmountsByID(paidAndGone) && wizard.GetEmployeeAmountsByID(idle));
    EXPECT_FALSE(wizard.GetEmployeeAmountsByID(gone) || wizard.GetEmployeeAmountsByID(owner));
}

TEST_F(CheckupBase, AnAddressReportsItsFirstFault) {
    CPayrollEmployee employee(ann);
    CEmpInfo info;
    employee.UpdateAddress("", "", "Troy", newYork, "12");
    info.InitFromEmployee(employee);
    desk.Answer(text::EnterAddressLine);
    EXPECT_FALSE(info.addressValid || info.IsAddressValid(nullptr, true));
    employee.UpdateAddress("1 Elm St", "", "Troy", newYork, "12180");
    info.InitFromEmployee(employee);
    EXPECT_TRUE(info.addressValid && info.IsAddressValid(nullptr, true));
}

TEST_F(CheckupBase, ATaxOfBothSidesHasOneStateID) {
    Edit<CCPayItem>(newJerseySui, [&](auto& item) {
        item.SetState(newYork);
        item.SetIsEmployeeRec(1);
    });
    WizardWithLists wizard;
    wizard.InitCompanyIDs();
    std::vector<std::string> names;
    for (const CompanyIDSlot& slot : wizard.m_companyIDs) names.push_back(slot.item.GetName().str());
    EXPECT_THAT(names, ElementsAre("NY - Withholding", "NY - Disability", "NY - Unemployment Company",
                                   "NY - City Resident", "NY - Commuter District"));
    EXPECT_EQ(GetCounterpartTaxItemRecNum(CCPayItem(newYorkSui)), newJerseySui);
    EXPECT_EQ(GetCounterpartTaxItemRecNum(CCPayItem(socialSecurityCompany)), socialSecurity);
    EXPECT_EQ(GetCounterpartTaxItemRecNum(CCPayItem(Item("Federal Unemployment"))), 0);
}

TEST_F(CheckupBase, ListsFewerStateIDsThanItsMaximum) {
    for (std::int32_t i = 0; i < CWizPayDiag::MAX_COID; ++i) {
        CCPayItem item(CCPayItem::newRecord);
        item.SetName(("Local " + std::to_string(i)).c_str());
        item.SetPayItemType(OtherTaxItem);
        item.WriteToDisk(WriteNew);
    }
    WizardWithLists wizard;
    wizard.InitCompanyIDs();
    EXPECT_EQ(wizard.m_companyIDs.size(), 199u);
    EXPECT_TRUE(log.Has("m_coIDCount < MAX_COID"));
}

TEST_F(CheckupBase, TaxabilityIsFixedOnceAndItsDependenciesAreConfirmed) {
    Edit<CCPayItem>(newJerseySui, [](auto& item) { item.SetName("2%s tax"); });
    CVfyTaxTrack item{CCPayItem(Item("Mileage"))};
    item.name = "100%d miles";
    item.tracking = wagesTracking;
    desk.AnswerText("The tax settings of 100%d miles");
    EXPECT_FALSE(item.CheckTaxDependency());
    EXPECT_THAT(desk.boxes.back().text, HasSubstr("\n2%s tax"));
    EXPECT_TRUE(item.CheckTaxDependency());

    LedgerTests::dependencies[0] = std::string(200, 'x');
    desk.AnswerText(":\n" + std::string(160, 'x') + "...\n\nIs this right?", "No");
    EXPECT_FALSE(item.CheckTaxDependency());
}

TEST_F(CheckupBase, ChecksTypedCharacters) {
    EXPECT_TRUE(IsLegalNameString("Ab 1 & Co-}") && IsLegalAddrString("1/2 Elm % Co"));
    EXPECT_FALSE(IsLegalNameString("5%") || IsLegalAddrString("}") || IsLegalNameString("Inc."));
    desk.Answer(text::IllegalNameCharacter);
    desk.Answer(text::IllegalAddressCharacter);
    EXPECT_FALSE(LegalNameCharsKey({'%'}) || LegalAddrCharsKey({'}'}));
    EXPECT_TRUE(LegalNameCharsKey({'\t'}) && LegalAddrCharsKey({0x125}) && LegalAddrCharsKey({'%'}));
    EXPECT_TRUE(IsValidBankNumberFormat("12-345"));
    EXPECT_FALSE(IsValidBankNumberFormat("1234") || IsValidBankNumberFormat("12a456") || IsValidBankNumberFormat(""));
}
