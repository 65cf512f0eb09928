#include "tests/rules/workerscomp.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/hostshell/permissions.h"
#include "host/recordstore/lists.h"
#include "host/small/eventbeacon.h"
#include "host/wagecalc/employee.h"
#include "resources/texts/listelements.h"
#include "tests/fixture/service.h"

namespace {

namespace wc = form::WorkersCompWizard;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr std::uint32_t everOn = CPayrollDynPrefs::WcWasEverOn, setUp = everOn | CPayrollDynPrefs::WcWizardDone;

template <class Record>
Record Named(const char* name) {
    Record record;
    record.StringToItem(name);
    return record;
}

class WorkersCompWizardTest : public WorkersCompTest {
public:
    using User = std::function<void(WizardDriver&)>;

    // Runs the setup command. Each action is done once, on its pane and in this order. Unless an action leaves its
    // pane, the user then goes on, with "no factor" where none was entered.
    void Run(std::vector<std::pair<std::int16_t, User>> actions = {}) {
        if (!Manager().WorkersCompHasEverBeenOn()) desk.Answer(text::TurnWorkersCompOnQuestion, "Yes");
        desk.panes.clear();
        desk.OnWizard(wc::Id, [&](WizardDriver& wizard) {
            const std::int32_t shown = wizard.PanesShown();
            if (!actions.empty() && actions.front().first == wizard.Pane()) {
                actions.front().second(wizard);
                actions.erase(actions.begin());
            }
            if (!wizard.IsOpen() || wizard.PanesShown() != shown) return;
            if (wizard.Pane() == wc::FactorPane && wizard.Text(wc::Factor).empty()) wizard.Tick(wc::UseNoFactor, true);
            if (wizard.Pane() == wc::SummaryPane) summary = wizard.Text(wc::Summary);
            EXPECT_TRUE(wizard.CanNext() ? wizard.Next() : wizard.Finish());
        });
        ExecuteCommand(CCommandAndArgs("vxw:workers_comp_setup"));
        EXPECT_TRUE(actions.empty());
        helpTopics = WaitingCommands().size();
        ClearWaitingCommands();
    }

    static void RemoveOvertime() {
        CCPayItem item = Named<CCPayItem>("Hourly Overtime");
        item.SetOTMultiplier({});
        ASSERT_TRUE(item.Save());
    }
    static std::string CodeOf(const char* employee) {
        return Named<CPayrollEmployee>(employee).GetWorkersCompCode().GetName().str();
    }

    std::string summary;
    std::size_t helpTopics = 0;
};

TEST_F(WorkersCompWizardTest, StoresEverythingThatWasEntered) {
    SetFeatureStatus(FeaturePAYGOWC);
    RemoveOvertime();
    desk.Answer(text::FactorMissing);
    desk.Answer(text::FactorIsNegative);
    desk.Answer(text::FactorDateMissing);
    desk.Answer(text::PayItemNameRefused);
    Run({
        {wc::AuthorityPane,
         [](WizardDriver& pane) {
             EXPECT_TRUE(pane.PickRecord(wc::Authority, "Old Oak Insurance"));
             pane.Type(wc::State, std::string(30, '7'));
             pane.Type(wc::PolicyExpiry, "12/31/2025");
         }},
        {wc::CodesPane,
         [](WizardDriver& pane) {
             EXPECT_EQ(pane.Rows(wc::Codes), 7); // one of the eight is inactive
             EXPECT_FALSE(pane.EditCell(wc::Codes, 0, 0, "Tomas Berg"));
             EXPECT_TRUE(pane.EditCell(wc::Codes, 1, 1, "2003 Baking"));
             EXPECT_EQ(CodeOf("Tomas Berg"), "2003 Baking");
         }},
        {wc::FactorPane,
         [](WizardDriver& pane) {
             EXPECT_FALSE(pane.IsShown(wc::FactorExists));
             for (const char* rate : {"", "-1", "95"}) EXPECT_FALSE(pane.Type(wc::Factor, rate) && pane.Next());
             pane.Type(wc::FactorDate, "02/01/2025");
         }},
        {wc::PremiumPane, [](WizardDriver& pane) { pane.Tick(wc::ExcludePremium, true); }},
        {wc::OvertimeItemsPane,
         [](WizardDriver& pane) { pane.Tick(wc::TimeAndAHalf, true), pane.Tick(wc::DoubleTime, true); }},
        {wc::NamePane,
         [](WizardDriver& pane) {
             EXPECT_FALSE(pane.Type(wc::ItemName, "Salary") || pane.Type(wc::ItemName, ""));
             EXPECT_TRUE(pane.Type(wc::ItemName, "Premium"));
         }},
        {wc::SummaryPane, [](WizardDriver& pane) { EXPECT_EQ(pane.LeaveText(), ""); }},
    });
    EXPECT_THAT(summary, testing::StartsWith("Experience Modification Factor:  " + Money2Str(Percent(95)).str() +
                                             ", effective as of 02/01/2025\n"
                                             "Overtime payroll item(s):  Time-and-a-half, Double-time\n"
                                             "Workers Comp payroll item:  Premium\n"
                                             "Overtime Premium:  Excluded from Workers Comp calculation\n"
                                             "\n\nEmployee default job codes:\n"
                                             "     (No code) - Rosa Albers\n     2003 Baking - Tomas Berg\n"));
    const CCPayItem item = Item();
    EXPECT_EQ(item.GetName().str(), "Premium");
    EXPECT_EQ(item.GetTaxAuthority().GetName().str(), "Old Oak Insurance");
    EXPECT_EQ(item.GetStateID().str(), std::string(20, '7'));
    EXPECT_EQ(item.GetPolicyExpiryDate(), DateType32(12, 31, 2025));
    for (const auto& [name, multiplier] : {std::pair("Overtime Rate", 1.5), std::pair("Double-time Rate", 2.0)}) {
        const auto overtime = Named<CCPayItem>(name);
        EXPECT_EQ(Bal2Double(overtime.GetOTMultiplier()), multiplier);
        EXPECT_TRUE(overtime.AffectsTaxes() && overtime.GetToSend() && overtime.GetPayrollServiceID() != 0) << name;
    }
    EXPECT_EQ(StoredFactors(), "95 from 02/01/2025");
    EXPECT_TRUE(Manager().IsEnabled() && Manager().ExcludeOvertimePremium());
    EXPECT_EQ(Manager().GetWcWizardStatus(), setUp);
    EXPECT_EQ(helpTopics, 1u);
    EXPECT_THAT(TrackingLines::All(), testing::Contains(testing::Field(&TrackingLine::text, HasSubstr("WC_LINK"))));
}

TEST_F(WorkersCompWizardTest, SkipsTheOvertimePanesThatDoNotApply) {
    const User back = [](WizardDriver& pane) { pane.Back(); };
    const User noOvertime = [](WizardDriver& pane) { pane.Tick(wc::PaysNoOvertime, true); };
    Run({{wc::NamePane, back}});
    EXPECT_THAT(desk.panes, ElementsAre(200, 300, 400, 500, 600, 800, 600, 800, 900));
    EXPECT_THAT(summary, HasSubstr("Factor: Not Used\n"));
    EXPECT_EQ(StoredFactors(), "100 from 01/01/2025");

    RemoveOvertime();
    Run({{wc::FactorPane,
          [](WizardDriver& pane) {
              EXPECT_TRUE(pane.IsShown(wc::FactorExists));
              EXPECT_FALSE(pane.Type(wc::Factor, "5") || pane.Tick(wc::UseNoFactor, true));
          }},
         {wc::OvertimeItemsPane, [](WizardDriver& pane) { pane.Tick(wc::DoubleTime, true), pane.Back(); }},
         {wc::PremiumPane, back},
         {wc::OvertimePane, noOvertime},
         {wc::NamePane, back}});
    EXPECT_THAT(desk.panes, ElementsAre(200, 300, 400, 500, 600, 700, 600, 500, 800, 500, 800, 900));
    EXPECT_THAT(summary, Not(HasSubstr("Double-time")));
    EXPECT_FALSE(CCPayItem::AnyOvertimeItemsExist());
}

TEST_F(WorkersCompWizardTest, LeavingKeepsWhatWasEnteredButNoNegativeFactor) {
    Run({{wc::AuthorityPane, [](WizardDriver& pane) { pane.Type(wc::State, "WC 17"); }},
         {wc::FactorPane, [](WizardDriver& pane) {
              pane.Type(wc::Factor, "-5"), pane.Type(wc::FactorDate, "02/01/2025");
              pane.Cancel();
          }}});
    EXPECT_EQ(Item().GetStateID().str(), "WC 17");
    EXPECT_EQ(StoredFactors(), "");
    EXPECT_EQ(Manager().GetWcWizardStatus(), setUp);
    EXPECT_EQ(helpTopics, 0u);
}

TEST_F(WorkersCompWizardTest, TheItemIsSentAgainOnlyIfItChanged) {
    ASSERT_EQ(Manager().SetTracking(true), 0);
    CCPayItem sent = Item();
    sent.SetToSend(0);
    ASSERT_TRUE(sent.Save());
    Run();
    EXPECT_FALSE(Item().GetToSend());
    Run({{wc::AuthorityPane, [](WizardDriver& pane) { pane.Type(wc::State, "WC 17"), pane.Esc(); }}});
    EXPECT_TRUE(Item().GetToSend());
    EXPECT_EQ(Item().GetPayrollServiceID(), sent.GetPayrollServiceID());
}

TEST_F(WorkersCompWizardTest, NothingChangesWithoutApprovalLockOrConsent) {
    const auto launch = [] { WorkersCompManager::WorkersCompSetupCmd({}, nullptr); };
    SetLaunchApproval(ProgramFeature::Payroll, false);
    launch();
    SetLaunchApproval(ProgramFeature::Payroll, true);
    Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::Feature});
    launch();
    desk.Answer(text::TurnWorkersCompOnQuestion, "No");
    launch();
    EXPECT_EQ(desk.boxes.size(), 1u);
    EXPECT_FALSE(Manager().IsEnabled() || Item().IsValid());
    EXPECT_EQ(Manager().GetWcWizardStatus(), 0u);
}

TEST_F(WorkersCompWizardTest, DoesNotOpenWithSettingsThatItCouldNotRead) {
    Run();
    Refuse(StoreOperation::Read, {.table = "rate_history"}, -1);
    desk.Answer(text::WorkersCompNotRead);
    Run();
    EXPECT_THAT(desk.panes, testing::IsEmpty());
}

TEST_F(WorkersCompWizardTest, LockedRecordsKeepTheirValuesAndTheUserIsTold) {
    desk.Answer(text::WorkersCompNotSaved, "", 2);
    Run({{wc::AuthorityPane, [](WizardDriver& pane) { pane.Type(wc::State, "WC 17"); }},
         {wc::CodesPane, [](WizardDriver& pane) {
              pane.EditCell(wc::Codes, 0, 1, "8810 Office");
              Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::ListElement}, -1);
              pane.EditCell(wc::Codes, 0, 1, "8017 Shop");
              EXPECT_EQ(pane.Cell(wc::Codes, 0, 1), "8810 Office");
          }}});
    EXPECT_EQ(CodeOf("Rosa Albers"), "8810 Office");
    EXPECT_EQ(Item().GetStateID().str(), "");
    EXPECT_EQ(StoredFactors(), "100 from 01/01/2025");
}

TEST_F(WorkersCompWizardTest, TheSetupIsNotCompleteUntilTheItemExists) {
    Refuse(StoreOperation::Lock, {.table = "", .lock = LockKind::List}, -1);
    desk.Answer(text::WorkersCompNotSaved);
    Run();
    EXPECT_EQ(Manager().GetWcWizardStatus(), everOn);
    ClearRefusals();
    Run();
    EXPECT_TRUE(Item().IsValid());
    EXPECT_EQ(Manager().GetWcWizardStatus(), setUp);
}

} // namespace
