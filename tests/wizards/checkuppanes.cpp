#include "host/companysettings/prefs.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/money.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "resources/texts/warnings.h"
#include "tests/fixture/service.h"
#include "tests/wizards/panewalk.h"
#include "wizards/wizapply.h"

#include <gmock/gmock.h>

#include <random>

using namespace form::Checkup;
using testing::ElementsAre;

namespace {

constexpr char rosa[] = "Rosa Albers", tomas[] = "Tomas Berg";
constexpr char cityTax[] = "NY - City Resident", disability[] = "NY - Disability";
constexpr char unemployment[] = "NY - Unemployment Company";

StoreTarget LockOf(const CAbstractEdListElement& record) {
    return {.record = static_cast<std::uint32_t>(record.GetRecNum()),
            .lock = LockKind::ListElement,
            .group = static_cast<std::uint16_t>(record.GetListType())};
}

class CheckupPanes : public PaneWalk {
public:
    CheckupPanes() { desk.Answer(text::NoTrackingQuestion, "Yes", -1); }

    // Lowers the Medicare tax on Rosa's last paycheck up to that day.
    static void ShortenTax(DateType32 until, std::int64_t cents) {
        const auto item = static_cast<std::uint32_t>(CCPayItem().FindSpecialPayItem(MedicareEmployee).GetRecNum());
        const auto employee = static_cast<std::uint32_t>(Employee(rosa).GetRecNum());
        std::uint32_t found = 0;
        LineRecord line, last;
        for (std::uint32_t record = 0; (record = LineTable().LoadNext(record, line)) != 0;) {
            TransRecord head;
            TransTable().Load(line.trans, head);
            if (line.payItem != item || line.employee != employee || head.view != TVIEW_PAYCHECK) continue;
            if (head.date <= until) std::tie(found, last) = std::tie(record, line);
        }
        line = last;
        line.amount.value += last.amount.IsNegative() ? cents : -cents;
        ASSERT_TRUE(LineTable().Update(found, last, line));
    }

    // Cancels the wizard when it reaches the pane.
    void StopAt(std::int16_t pane) {
        at[pane] = [](WizardDriver& wizard) { wizard.Cancel(); };
    }
};

// --- the outcome

struct Shortfall {
    DateType32 until;
    std::int64_t cents;
    std::int16_t pane;
};

class CheckupOutcome : public CheckupPanes, public testing::WithParamInterface<Shortfall> {};

TEST_P(CheckupOutcome, FollowsTheSizeAndQuarterOfTheDifference) {
    ShortenTax(GetParam().until, GetParam().cents);
    const auto transactions = TransTable().Count();
    DoPayrollDiagnostic(false);
    EXPECT_THAT(desk.panes, ElementsAre(TaxOnlyWelcomePane, VerifyPane, OutcomePane, GetParam().pane, FinalPane));
    EXPECT_EQ(TransTable().Count(), transactions);
}

INSTANTIATE_TEST_SUITE_P(, CheckupOutcome,
                         testing::Values(Shortfall{DateType32(5, 20, 2025), 100, NoProblemPane},
                                         Shortfall{DateType32(3, 31, 2025), 100, NoProblemPane},
                                         Shortfall{DateType32(5, 20, 2025), 101, UnderpaidPane},
                                         Shortfall{DateType32(3, 31, 2025), 101, OtherProblemPane},
                                         Shortfall{DateType32(5, 20, 2025), -101, OtherProblemPane}));

TEST_F(CheckupPanes, ACancelledVerificationStaysOnItsPane) {
    desk.CancelWorkAt(1);
    DoPayrollDiagnostic(false);
    EXPECT_THAT(desk.panes, ElementsAre(TaxOnlyWelcomePane, VerifyPane));
}

TEST_F(CheckupPanes, TheDirectVerificationHasNoWayBack) {
    at[FinalPane] = [](WizardDriver& wizard) { EXPECT_FALSE(wizard.CanBack()); };
    DoPayrollDiagnostic(true);
    EXPECT_THAT(desk.panes, ElementsAre(FinalPane));
}

// --- the full mode

TEST_F(CheckupPanes, TheFullModeStoresAndMarksEveryChange) {
    ChangeLaws([](std::vector<TaxLaw>& laws) {
        Law(laws, disability).showsRate = true;
        laws.push_back({.law = 401,
                        .name = "NJ - Withholding",
                        .category = StateWithholdingTax,
                        .jurisdiction = GetStateTypeFromString("NJ"),
                        .payer = TaxLaw::EmployeePays});
    });
    RunSql("UPDATE employee SET ToSend = 0");
    RunSql("UPDATE pay_item SET to_send = 0, service_id = NULL");
    const std::int32_t health = Item("Health Insurance").GetRecNum();
    bool quartersShown = false;
    at[NamesPane] = [](WizardDriver& w) { w.EditCell(NamesTable, RowOf(w, NamesTable, 0, "Nadia"), 2, "Novak"); };
    at[TypesPane] = [](WizardDriver& w) { w.ClickRow(TypesTable, RowOf(w, TypesTable, 0, tomas), 3); };
    at[StatesPane] = [](WizardDriver& w) {
        EXPECT_FALSE(w.EditCell(StatesTable, 0, 1, "XX"));
        w.EditCell(StatesTable, RowOf(w, StatesTable, 0, tomas), 1, "nj");
    };
    at[DatesPane] = [](WizardDriver& w) { w.EditCell(DatesTable, RowOf(w, DatesTable, 0, tomas), 1, "02/03/2020"); };
    at[MergePane] = [](WizardDriver& w) {
        w.ClickRow(MergeTable, RowOf(w, MergeTable, 1, "Health Insurance"), 0);
        w.ClickRow(MergeTable, RowOf(w, MergeTable, 1, "401(k) Match"), 0); // the company pays it
    };
    at[RatesPane] = [](WizardDriver& w) { w.EditCell(RatesTable, RowOf(w, RatesTable, 0, disability), 1, "0.6"); };
    at[QuarterlyRatesPane] = [&](WizardDriver& w) {
        quartersShown = w.EditCell(QuarterlyRatesTable, RowOf(w, QuarterlyRatesTable, 0, unemployment), 3, "3");
    };
    at[OtherTaxPane] = [&](WizardDriver& w) {
        if (!quartersShown) w.Back();
        else w.ClickRow(OtherTaxTable, RowOf(w, OtherTaxTable, 1, rosa), 0);
    };
    at[FutaPane] = [](WizardDriver& w) { w.Tick(form::Checkup::FutaFullRate, true); };
    bool isMileage = false;
    at[TrackingPane] = [&](WizardDriver& w) {
        isMileage = w.Text(PaneTitleObject).ends_with("Mileage");
        if (isMileage) w.Type(TrackingType, "Other");
    };
    at[TaxabilityPane] = [&](WizardDriver& w) {
        if (isMileage) w.ClickRow(TaxabilityTable, RowOf(w, TaxabilityTable, 1, "Medicare Employee"), 0);
    };
    at[CompanyIDsPane] = [](WizardDriver& w) {
        w.EditCell(CompanyIDsTable, RowOf(w, CompanyIDsTable, 0, "NJ - Withholding"), 1, "987-654");
    };
    desk.AnswerText("     NY - City Resident\n     Health Insurance\n\n", "Yes");
    desk.Answer(text::FullFutaRateQuestion, "Yes");
    desk.Answer(text::AllSubjectToFutaQuestion, "Yes");
    desk.Answer(text::WageBasesCorrected, "", -1);
    Checkup checkup;
    checkup.Show();

    EXPECT_TRUE(checkup.Finished());
    EXPECT_THAT(desk.panes,
                ElementsAre(WelcomePane, EmployeesPane, NamesPane, TypesPane, StatesPane, DatesPane, MergePane,
                            RatesPane, OtherTaxPane, QuarterlyRatesPane, OtherTaxPane, FutaPane, TrackingPane,
                            TaxabilityPane, TrackingPane, TaxabilityPane, TrackingPane, TaxabilityPane, TrackingPane,
                            TaxabilityPane, CompanyIDsPane, VerifyPane, OutcomePane, OtherProblemPane, FinalPane));
    const CPayrollEmployee renamed = Employee("Nadia Novak"), moved = Employee(tomas);
    EXPECT_EQ(renamed.GetLast().str(), "Novak");
    EXPECT_EQ(moved.GetEmployeeType(), StatutoryEmployee);
    EXPECT_EQ(moved.GetStateLived(), GetStateTypeFromString("NJ"));
    EXPECT_EQ(moved.GetSUIState(), GetStateTypeFromString("NY"));
    EXPECT_EQ(moved.GetHireDate(), DateType32(2, 3, 2020));
    EXPECT_FALSE(CCPayItem(health).IsValid());
    EXPECT_TRUE(Item("401(k) Match").IsValid());
    EXPECT_EQ(Item(disability).GetDefaultAmount(), -Rate(0, 60000));
    EXPECT_EQ(Item(unemployment).GetTaxRate(DateType32(8, 1, 2025)), Rate(3));
    EXPECT_EQ(Item(unemployment).GetTaxRate(DateType32(5, 1, 2025)), Rate(4, 10000));
    EXPECT_EQ(Employee(rosa).GetNumLocalItems(), 0);
    EXPECT_FALSE(Item("Federal Unemployment").GetFUTA_Credit());
    EXPECT_EQ(Item("Mileage").GetW2Tracking(), 3);
    EXPECT_TRUE(Item("Mileage").AffectsTax(Item("Medicare Company").GetRecNum()));
    EXPECT_EQ(Item("Mileage").GetAffectedTaxes().size(), 2u);
    EXPECT_EQ(Item("NJ - Withholding").GetStateID().str(), "987-654");

    for (const char* name : {rosa, tomas, "Nadia Novak"}) EXPECT_TRUE(Employee(name).GetToSend()) << name;
    for (const char* name : {cityTax, disability, unemployment, "Federal Unemployment", "Mileage"})
        EXPECT_TRUE(Item(name).GetToSend() && Item(name).GetPayrollServiceID() != 0) << name;
    EXPECT_FALSE(Employee("Emil Dorn").GetToSend());
    EXPECT_TRUE(Item("Counter Tips").GetToSend()) << "the taxes of the new state apply to them";
    EXPECT_FALSE(Item("Salary").GetToSend());
}

TEST_F(CheckupPanes, PanesWithNothingToShowAreSkippedInBothDirections) {
    ChangeLaws([](std::vector<TaxLaw>& laws) { std::erase_if(laws, [](const TaxLaw& law) { return law.locality; }); });
    bool returned = false;
    at[FutaPane] = [&](WizardDriver& wizard) { returned = wizard.Back(); };
    at[QuarterlyRatesPane] = [&](WizardDriver& wizard) {
        if (returned) wizard.Back();
    };
    at[DatesPane] = [&](WizardDriver& wizard) {
        if (returned) wizard.Cancel();
    };
    Checkup().Show();
    EXPECT_THAT(std::vector(desk.panes.begin() + 5, desk.panes.end()),
                ElementsAre(DatesPane, QuarterlyRatesPane, FutaPane, QuarterlyRatesPane, DatesPane));
}

TEST_F(CheckupPanes, TheVerificationSeesWhatThePanesChanged) {
    ShortenTax(GetSystemDate(), 500);
    at[DatesPane] = [](WizardDriver& w) { w.EditCell(DatesTable, RowOf(w, DatesTable, 0, rosa), 2, "05/19/2025"); };
    StopAt(FinalPane);
    Checkup().Show();
    EXPECT_EQ(desk.panes.end()[-2], OtherProblemPane); // she can no longer make it up
}

TEST_F(CheckupPanes, ACompanyThatHasAppliedIsOfferedToEnterEarlierPayroll) {
    CPayrollEmployee unpaid(CPayrollEmployee::newRecord);
    unpaid.SetName("Newly Hired");
    ASSERT_TRUE(unpaid.Save());
    StopAt(NamesPane);
    Checkup().Show();
    EXPECT_TRUE(desk.boxes.empty());

    SetFeatureStatus(FeatureTFP, ESG_FS_APPLIED_FOR);
    desk.AnswerText("no paychecks this year: \"Newly Hired\".", "Yes");
    desk.OnDialog("ytd_setup", [](Values&) { return true; });
    Checkup().Show();
    EXPECT_EQ(desk.dialogs.size(), 1u);
}

struct WrongInput {
    std::int16_t pane, table;
    std::int32_t column;
    const char* typed;
    const char* warning;
};

TEST_F(CheckupPanes, WrongInputKeepsTheUserOnItsPane) {
    const WrongInput cases[] = {
        {StatesPane, StatesTable, 1, "", "Choose the states"},
        {StatesPane, StatesTable, 2, "IN", "does not serve the state of Rosa Albers"},
        {DatesPane, DatesTable, 3, "1", "Enter the release date"},
        {CompanyIDsPane, CompanyIDsTable, 1, "AB-12", "not valid: \"AB-12\""},
    };
    for (const WrongInput& one : cases) {
        std::string before;
        at[one.pane] = [&](WizardDriver& wizard) {
            before = wizard.Cell(one.table, 0, one.column);
            EXPECT_TRUE(wizard.EditCell(one.table, 0, one.column, one.typed));
            EXPECT_FALSE(wizard.Next()) << one.warning;
            wizard.EditCell(one.table, 0, one.column, before);
            EXPECT_TRUE(wizard.Next()) << one.warning;
        };
        desk.AnswerText(one.warning);
        StopAt(VerifyPane);
        Checkup().Show();
        at.erase(one.pane);
    }
}

TEST_F(CheckupPanes, TwoEmployeesCannotGetOneName) {
    at[NamesPane] = [](WizardDriver& wizard) {
        wizard.EditCell(NamesTable, 1, 0, "Rosa");
        wizard.EditCell(NamesTable, 1, 2, "Albers");
    };
    desk.AnswerText("\"Rosa Albers\" is empty or already in use");
    Checkup().Show();
    EXPECT_EQ(desk.panes.back(), NamesPane);
    EXPECT_EQ(Employee(tomas).GetFirst().str(), "Tomas");
}

TEST_F(CheckupPanes, ANameThatCannotBeSavedKeepsTheUserOnItsPane) {
    at[NamesPane] = [](WizardDriver& wizard) {
        wizard.EditCell(NamesTable, 0, 0, "Rose");
        Refuse(StoreOperation::Lock, LockOf(Employee(rosa)));
        EXPECT_FALSE(wizard.Next());
        Refuse(StoreOperation::Lock, {.lock = LockKind::List});
        EXPECT_FALSE(wizard.Next());
        Refuse(StoreOperation::Write, {.table = "name"});
        EXPECT_FALSE(wizard.Next());
        EXPECT_EQ(Employee(rosa).GetFirst().str(), "Rosa");
    };
    desk.Answer(text::EmployeeListInUse);
    desk.Answer(text::ChangeNotSaved, "", 2);
    StopAt(TypesPane);
    Checkup checkup;
    checkup.Show();
    EXPECT_TRUE(checkup.m_error);
    EXPECT_EQ(Employee("Rose Albers").GetFirst().str(), "Rose");
}

TEST_F(CheckupPanes, NoPaneIsSkippedOrEmptyBecauseItsItemsCannotBeRead) {
    const std::pair<std::int16_t, std::int16_t> steps[] = {
        {StatesPane, DatesPane},
        {DatesPane, MergePane},
        {MergePane, RatesPane},
        {FutaPane, TrackingPane},
        {WelcomePane, CompanyIDsPane}};
    desk.AllowBoxes();
    for (auto [pane, next] : steps) {
        Checkup checkup;
        checkup.OtherTaxInit();
        desk.boxes.clear();
        Refuse(StoreOperation::Read, {.table = "pay_item"}, -1);
        EXPECT_FALSE(checkup.OnNext(pane, next)) << pane;
        ClearRefusals();
        EXPECT_THAT(desk.Texts(), ElementsAre(ResourceText(text::PayrollDataNotRead).str())) << pane;
    }
}

TEST_F(CheckupPanes, ARateOfTheCurrentQuarterIsSentAndKeepsTheEarlierOnes) {
    ChangeLaws([](std::vector<TaxLaw>& laws) { Law(laws, disability).showsRate = true; });
    const auto formerRates = [](const char* item) {
        const CCPayItem stored = Item(item);
        std::string text;
        for (const RateChangeTag& former : stored.Fields().formerRates)
            text += DateToString(former.date, FourDigitYear).str() + " " + Money2Str(BalAbs(former.rate)).str() + " ";
        return text;
    };
    at[RatesPane] = [](WizardDriver& w) { w.EditCell(RatesTable, RowOf(w, RatesTable, 0, disability), 1, "0.6"); };
    at[QuarterlyRatesPane] = [](WizardDriver& w) {
        const std::int32_t row = RowOf(w, QuarterlyRatesTable, 0, unemployment);
        w.EditCell(QuarterlyRatesTable, row, 2, "4.5");
        w.EditCell(QuarterlyRatesTable, row, 2, "4.6");
        w.EditCell(QuarterlyRatesTable, row, 3, "3");
        w.Cancel();
    };
    at[OtherTaxPane] = [](WizardDriver& w) { w.Back(); };
    Checkup().Show();
    EXPECT_EQ(Item(unemployment).GetDefaultAmount(), Rate(4, 60000));
    EXPECT_EQ(formerRates(unemployment), "03/31/2025 4.10% ");
    EXPECT_EQ(formerRates(disability), "12/31/2024 0.50% ") << "last year's forms may not be filed yet";
}

TEST_F(CheckupPanes, ACellThatIsRefusedShowsTheStoredValue) {
    ChangeLaws([](std::vector<TaxLaw>& laws) {
        Law(laws, disability).showsRate = true;
        Law(laws, disability).limit = Rate(1, 50000);
    });
    const auto refuse = [](WizardDriver& wizard, std::int16_t table, const char* typed) {
        const std::string before = wizard.Cell(table, 0, 1);
        wizard.EditCell(table, 0, 1, typed);
        EXPECT_EQ(wizard.Cell(table, 0, 1), before) << typed;
        ClearRefusals();
    };
    at[DatesPane] = [&](WizardDriver& wizard) {
        refuse(wizard, DatesTable, "");
        Refuse(StoreOperation::Lock, LockOf(Employee(rosa)), -1);
        refuse(wizard, DatesTable, "01/01/2001");
    };
    at[RatesPane] = [&](WizardDriver& wizard) {
        refuse(wizard, RatesTable, "1.51");
        Refuse(StoreOperation::Lock, LockOf(Item(disability)), -1);
        refuse(wizard, RatesTable, "1.5");
    };
    at[TaxabilityPane] = [&](WizardDriver& wizard) { // tips are wages, which affect every tax
        wizard.ClickRow(TaxabilityTable, 0, 0);
        wizard.EditCell(TaxabilityTable, 0, 0, "1");
        EXPECT_EQ(wizard.Cell(TaxabilityTable, 0, 0), "1");
        wizard.Cancel();
    };
    desk.Answer(text::EnterHireDate);
    desk.AnswerText("The rate for NY - Disability cannot be above 1.50%");
    desk.Answer(text::TaxabilityIsFixed, "", 2);
    Checkup().Show();
    EXPECT_EQ(BalAbs(Item(disability).GetDefaultAmount()), Rate(0, 50000));
}

TEST_F(CheckupPanes, AnOtherTaxThatNeedsDataIsLeftOnceItIsEntered) {
    ChangeLaws([](std::vector<TaxLaw>& laws) { Law(laws, cityTax).needsMisc[1] = true; });
    desk.OnDialog("employee_taxes", [](Values& values) {
        values.at("NY - City Resident 2") = "District 9";
        return true;
    });
    at[OtherTaxPane] = [&](WizardDriver& wizard) {
        for (std::int32_t row = 1; row < wizard.Rows(OtherTaxTable); ++row) wizard.ClickRow(OtherTaxTable, row, 0);
        EXPECT_EQ(wizard.Cell(OtherTaxTable, 0, 2), "1");
        EXPECT_EQ(wizard.Cell(OtherTaxTable, 1, 2), "0");
        EXPECT_FALSE(wizard.Next());
        EXPECT_TRUE(desk.boxes.back().text.ends_with(":\n\n   Rosa Albers\n"));
        wizard.ClickRow(OtherTaxTable, 0, 1);
        wizard.ClickRow(OtherTaxTable, 0, 1);
        EXPECT_EQ(wizard.Cell(OtherTaxTable, 0, 2), "0");
    };
    desk.AnswerText("need more details");
    StopAt(FutaPane);
    Checkup().Show();
    EXPECT_EQ(desk.panes.back(), FutaPane);
    EXPECT_EQ(Employee(rosa).GetLocalItemsLocalMisc2(0).str(), "District 9");
    EXPECT_EQ(Employee(tomas).GetNumLocalItems(), 0);
}

TEST_F(CheckupPanes, FederalUnemploymentIsTurnedOffAndOnAgainForEverybody) {
    const auto expectSubject = [](bool subject) {
        EmpTemplate defaults;
        GetPreferences()->CopyFromEmpTemplate(defaults);
        EXPECT_EQ(defaults.subjectToFUTA, subject);
        for (const char* name : {rosa, tomas, "Nadia Clemens"})
            EXPECT_EQ(Employee(name).GetSubjectToFUTA(), subject) << name;
    };
    StopAt(TrackingPane);
    at[FutaPane] = [](WizardDriver& wizard) {
        EXPECT_FALSE(wizard.Next());
        wizard.Tick(form::Checkup::FutaNotPaid, true);
    };
    desk.Answer(text::ChooseFutaStatus);
    desk.Answer(text::ChangeFutaQuestion, "Yes", 2);
    desk.Answer(text::ExemptAllFromFutaQuestion, "Yes");
    Checkup().Show();
    expectSubject(false);

    at[FutaPane] = [](WizardDriver& wizard) {
        wizard.Tick(form::Checkup::FutaWithCredit, true);
        Refuse(StoreOperation::Lock, {.lock = LockKind::List});
        EXPECT_FALSE(wizard.Next()); // the next press completes the change
    };
    desk.Answer(text::AllSubjectToFutaQuestion, "Yes");
    desk.Answer(text::EmployeeListInUse);
    Checkup().Show();
    expectSubject(true);
}

// The sign-up reads the item also when its pane opens.
TEST_F(CheckupPanes, SupportSeesWhereTheFederalUnemploymentItemWasMissed) {
    struct SignUp : CWizApply {
        SignUp() : CWizApply(ApplySignUp, noServiceKind) {}
        std::int16_t GetFirstPane(std::int16_t) override { return FutaPane; }
    } wizard;
    ASSERT_TRUE(wizard.ApplyInit());
    RunSql("UPDATE pay_item SET special = 0 WHERE special = ?", FederalUnemployment);
    desk.AllowBoxes();
    desk.OnWizard(form::SignUp::Id, [](WizardDriver& user) {
        EXPECT_FALSE(user.Next());
        user.Cancel();
    });
    Wizard(GetVXPInstance(), form::SignUp::Id, 0, &wizard, wizard.Fields());
    std::vector<std::int32_t> errors;
    for (const ReportedError& one : TakeReportedErrors()) errors.push_back(one.error);
    EXPECT_THAT(errors, ElementsAre(1798, 1699));
}

// --- the review of an employee's taxes, which has its pane in the sign-up

TEST_F(CheckupPanes, TheTaxReviewListsItsReasonsUntilTheyAreEdited) {
    namespace review = form::SignUp;
    ChangeLaws([](std::vector<TaxLaw>& laws) { Law(laws, "NY - Withholding").statusVersion = 2; });
    CPayrollEmployee employee = Employee(rosa);
    employee.SetEmployeeType(StatutoryEmployee);
    employee.SetSubjectToSSEC(0);
    employee.SetSubjectToSUI(0);
    employee.SetStateFilingStatus(9);
    employee.SetStateTaxVersion(1);
    ASSERT_TRUE(employee.Save());
    struct Review : Checkup {
        std::int16_t GetFirstPane(std::int16_t) override { return review::EmployeeTaxesPane; }
        using Checkup::m_form;
    } checkup;
    desk.OnDialog("employee_taxes", [](Values& values) {
        if (values["tab"] == "0") values["filing status"] = "11";
        else values["unemployment"] = "NY";
        return true;
    });
    desk.OnWizard(review::Id, [&](WizardDriver& wizard) {
        const auto shown = [&](std::initializer_list<std::int16_t> lines) {
            std::string texts;
            for (const std::int16_t line : lines) texts += wizard.IsShown(line) ? wizard.Text(line) + "|" : "";
            return texts;
        };
        const auto federal = [&] { return shown({review::FederalLine1, review::FederalLine2, review::FederalLine3}); };
        const auto state = [&] { return shown({review::StateLine1, review::StateLine2, review::StateLine3}); };
        EXPECT_FALSE(checkup.EmpRequiresFederalTaxReview(0, checkup.m_form));
        checkup.m_currentEmployee = 0;
        EXPECT_TRUE(checkup.EmpRequiresFederalTaxReview(0, checkup.m_form));
        EXPECT_EQ(federal(), "The filing status does not fit the employee type.|Not subject to Social Security.|");
        EXPECT_TRUE(checkup.EmpRequiresStateTaxReview(0, checkup.m_form));
        EXPECT_EQ(state(), "The state filing status is out of date.|There is no state for unemployment insurance.|");

        Refuse(StoreOperation::Write, {.table = "employee"});
        desk.Answer(text::ChangeNotSaved);
        EXPECT_FALSE(checkup.EditFedOrStateTaxes(0, FederalTaxTab).changed);
        EXPECT_TRUE(checkup.EditFedOrStateTaxes(0, FederalTaxTab).federalChanged);
        EXPECT_EQ(federal(), "Not subject to Social Security.|");
        EXPECT_TRUE(checkup.EditFedOrStateTaxes(0, StateTaxTab).stateChanged);
        EXPECT_EQ(state(), "");
        EXPECT_EQ(wizard.Text(review::StateHeading), ResourceText(text::StateTaxesLookRight).str());
        wizard.Cancel();
    });
    Wizard(GetVXPInstance(), review::Id, 0, &checkup, {});
    EXPECT_EQ(Employee(rosa).GetStateTaxVersion(), 2);
}

// --- a seeded walk

class CheckupRandomWalk : public CheckupPanes, public testing::WithParamInterface<std::uint32_t> {
public:
    std::int32_t Below(std::int64_t count) {
        return static_cast<std::int32_t>(m_random() % static_cast<std::uint32_t>(count));
    }

    void EditSomething(WizardDriver& wizard) {
        constexpr const char* texts[] = {"", "0", "1", "NJ", "NY", "2.5", "Smith", "12-345678", "03/01/2024"};
        const std::vector<std::int16_t> objects = wizard.Objects();
        for (const std::int16_t object : objects) {
            if (Below(2) == 0) continue;
            const std::int32_t row = Below(wizard.Rows(object) + 1), column = Below(wizard.Columns(object) + 1);
            if (wizard.Kind(object) == ObjectKind::PickList) wizard.Choose(object, Below(4));
            else if (wizard.Kind(object) != ObjectKind::Table) wizard.Tick(object, Below(3) != 0);
            else if (Below(2) == 0) wizard.ClickRow(object, row, column);
            else wizard.EditCell(object, row, column, texts[Below(std::ssize(texts))]);
        }
    }

    void Act(WizardDriver& wizard) {
        constexpr std::int32_t maxTries = 12;
        const std::int32_t shown = wizard.PanesShown();
        for (std::int32_t i = 0; i < maxTries && wizard.IsOpen() && wizard.PanesShown() == shown; ++i) {
            if (Below(4) == 0) Refuse(StoreOperation::Lock, {}, 1 + Below(3), lockHeldElsewhere, Below(3));
            if (Below(4) == 0) EditSomething(wizard);
            const std::int32_t dice = Below(100);
            if (dice == 0) wizard.Cancel();
            else if (dice < 20) wizard.Back();
            else wizard.CanNext() ? wizard.Next() : wizard.Finish();
            ClearRefusals();
        }
        if (wizard.PanesShown() == shown) wizard.Cancel();
    }

    // A wage base is wrong on every line of one tax, so that each verification has something to book.
    static void BreakWageBases() {
        RunSql("UPDATE line SET wageBase = wageBase + 500 WHERE payItem = ?", Item("Medicare Employee").GetRecNum());
    }

    static std::int64_t IncompleteTransactions() {
        Statement count(
            "SELECT (SELECT count(*) FROM trans t WHERE (SELECT count(*) < 2 OR sum(amount) <> 0 FROM line "
            "WHERE trans = t.rec)) + (SELECT count(*) FROM line WHERE trans NOT IN (SELECT rec FROM trans))");
        count.Step();
        return count.Int(0);
    }

private:
    std::mt19937 m_random{GetParam()};
};

TEST_P(CheckupRandomWalk, LeavesNothingOpenOrHalfWritten) {
    SCOPED_TRACE("seed " + std::to_string(GetParam()));
    ChangeLaws([](std::vector<TaxLaw>& laws) {
        Law(laws, disability).showsRate = GetParam() % 2 == 0;
        laws.push_back({.law = 305,
                        .name = "NY - School",
                        .category = OtherTax,
                        .jurisdiction = Law(laws, cityTax).jurisdiction,
                        .locality = 13,
                        .payer = TaxLaw::EmployeePays,
                        .needsMisc = {GetParam() % 3 == 0}});
    });
    struct RandomDesk : ScriptedDesk {
        explicit RandomDesk(CheckupRandomWalk& test) : test(test) {}
        std::int32_t Message(const Box& box) override { return test.Below(5) == 0 ? box.cancelButton : 0; }
        bool Dialog(const std::string&, Values&) override { return test.Below(2) == 0; }
        CheckupRandomWalk& test;
    } user(*this);
    user.OnWizard(Id, [this](WizardDriver& wizard) { Act(wizard); });
    const std::int64_t incomplete = IncompleteTransactions();
    const auto transactions = TransTable().Count();
    for (std::int32_t run = 0; run < 6; ++run) {
        BreakWageBases();
        if (run % 2 == 0) Checkup().Show();
        else DoPayrollDiagnostic(false);
        host::RunMessages();
        ExpectNothingLeftOpen();
        EXPECT_EQ(IncompleteTransactions(), incomplete);
    }
    EXPECT_GT(TransTable().Count(), transactions);
    EXPECT_THAT(user.panes, testing::Contains(TaxabilityPane));
    EXPECT_FALSE(log.Has("The desk left wizard") || log.Has("has no pane"));
}

INSTANTIATE_TEST_SUITE_P(, CheckupRandomWalk, testing::Range(1u, 7u));

} // namespace
