// Which edit is restricted in which state of the services, with which message, and which suspension lifts that.
#include "rules/editchecks.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/host.h"
#include "foundation/supportmodes.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/form.h"
#include "host/hostbase/clocktime.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/postings/paycheck.h"
#include "host/storehost/statement.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "host/wagecalc/testing.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "service/hcmhelper.h"
#include "service/psidshared.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

#include <functional>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The host distinguishes these results by their values.
static_assert(RESTRICTED_TABLE_LINE == static_cast<HRESULT>(0x800410B1u));
static_assert(RESTRICTED_W2_TRACKING == static_cast<HRESULT>(0x80041300u));
static_assert(RESTRICTED_STATE == static_cast<HRESULT>(0x80041301u));
static_assert(RESTRICTED_TAXABILITY == static_cast<HRESULT>(0x8004130Cu));
static_assert(RESTRICTED_RETIREMENT_LINE == static_cast<HRESULT>(0x8004442Eu));

// Each state of the services has its own bit, so that a case can name several at once. Tax is 16 +
// 32 = 48, TaxInUse adds 8 for 56, and AnyService adds 2 and 4 for 62; NoService is in none of
// these.
enum States : std::uint32_t {
    NoService = 1,
    DepositPending = 2,
    DepositOnly = 4,
    TaxPending = 8,
    TaxOnly = 16,
    Both = 32,
    Tax = TaxOnly | Both,
    TaxInUse = Tax | TaxPending,
    AnyService = TaxInUse | DepositPending | DepositOnly,
};

// Translates each single bit into the status of the two features. DepositOnly uses a terminated
// tax service instead of an inactive one, so the tables also show that a terminated service
// restricts nothing.
const struct {
    States state;
    std::int32_t tax, deposit;
} serviceStates[] = {
    {NoService, ESG_FS_INACTIVE, ESG_FS_INACTIVE},   {DepositPending, ESG_FS_INACTIVE, ESG_FS_APPLIED_FOR},
    {DepositOnly, ESG_FS_TERMINATED, ESG_FS_ACTIVE}, {TaxPending, ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE},
    {TaxOnly, ESG_FS_ACTIVE, ESG_FS_INACTIVE},       {Both, ESG_FS_ACTIVE, ESG_FS_ACTIVE},
};

// How much it takes to lift a restriction: only the full suspension, the limited one as well, or
// neither of them.
enum LiftedBy : std::uint8_t { FullSuspension, EitherSuspension, NoSuspension };

// The defaults describe the usual restriction: it applies while the tax service is active, returns
// 1, and ends with a full suspension. An empty message means that the check must refuse without
// showing a box.
struct Case {
    const char* call;
    std::function<std::int32_t()> run;
    TextId message = {};
    std::uint32_t states = Tax;
    std::int32_t result = 1;
    LiftedBy liftedBy = FullSuspension;
};
// Supplies the first two fields of a Case, the text of the call for failure messages and the call
// itself. The lambda runs anew in each state and captures by reference, so what it uses must
// outlive the table. A comma in the expression has to stand inside parentheses, or the
// preprocessor would split the argument.
#define CALL(expression) #expression, [&]() -> std::int32_t { return expression; }

constexpr VxEnumerations::StateType newYork = 35;
// Three dates around the start of service on 4 May 2026: one in the year before, one in the same
// year but an earlier quarter, and the first day of the quarter in which service began.
constexpr DateType32 lastYear(12, 31, 2025), firstQuarter(3, 31, 2026), secondQuarter(4, 1, 2026);

// The text may carry its own WHERE clause. An aggregate without grouping yields one row even when
// nothing matches, so the step needs no check. Of several matches the newest record is taken.
std::int32_t Record(const std::string& from) {
    Statement find("SELECT max(rec) FROM " + from);
    find.Step();
    return static_cast<std::int32_t>(find.Int(0));
}

std::int32_t ItemOfType(PayItemKind type) { return Record("pay_item WHERE type = " + std::to_string(type)); }

// The check for legal data takes text and numbers through one integer parameter, so text travels
// as its address. The characters must therefore last until the call returns.
std::int64_t Address(const char* text) { return reinterpret_cast<std::intptr_t>(text); }

// The bakery, whose tax service started on 4 May 2026. The payroll of the 19th waits, except for one sent paycheck.
class EditChecks : public PayrollTest {
public:
    EditChecks() {
        // The clock stands between the start of the service and the payroll of the 19th, which is
        // still ahead.
        StopClockAt({5, 12, 2026});
        example::MakeBakery(":memory:");
        example::GiveServices();
        host::CompanyIsOpen();
        // Lets boxes appear without a scripted answer; they collect in desk.boxes, where Expect
        // counts them.
        desk.AllowBoxes();
        counters.SetWendraDtActive(DateToDateAndTime({5, 4, 2026}, 12, 0, 0));

        const std::string waiting = "trans WHERE onlineState = " + std::to_string(ONLINE_TO_SEND);
        // The second search below uses the same text but finds another paycheck, because the
        // update takes this one out of the waiting state. Searching for both before the update
        // would give the same record twice.
        const auto first = static_cast<std::uint32_t>(Record(waiting));
        RunSql("UPDATE trans SET onlineState = ?, payrollEverSent = ? WHERE rec = ?", ONLINE_SENT, EverSent, first);
        // Equal counters make the company file look up to date. MakeFileOlder later upsets this
        // balance on purpose.
        counters.SetServerNextPayCheckID(counters.GetLocalNextPayCheckID());
        EXPECT_EQ(CPaycheck::Create(first, nullptr, sent), 0);
        EXPECT_EQ(CPaycheck::Create(static_cast<std::uint32_t>(Record(waiting)), nullptr, unsent), 0);

        // The payee of the waiting paycheck, so that creating another one for this employee meets
        // the restriction.
        employee.SetRecNum(unsent->GetPayee().GetRecNum());
        employee.SetEnforceStandardTaxation(false);
        wage.SetRecNum(ItemOfType(SalaryItem));
        untaxed.SetRecNum(ItemOfType(DirectDepositItem));
        federalTax.FindSpecialPayItem(FederalWithholding);
        stateTax.SetRecNum(ItemOfType(StateWithholdingItem));
        stateTax.SetStateID("12345");
        medicare.FindSpecialPayItem(MedicareEmployee);
        newTax.SetPayItemType(OtherTaxItem);
        newTax.SetStateID("12345");
        // The same stored record as wage, but with another tracking type in memory. The difference
        // between the two is what the taxability check is expected to notice.
        oddlyTaxed.SetRecNum(wage.GetRecNum());
        oddlyTaxed.SetW2Tracking(noTracking);
        // An empty table is not the same as none: with no entry a new tax's gross may be changed,
        // and without a table it may not.
        CTaxTable::Fill({});
    }

    static void SetServices(std::int32_t tax, std::int32_t deposit) {
        SetFeatureStatus(FeatureTFP, tax);
        SetFeatureStatus(FeatureDD, deposit);
    }

    // Runs one case and checks both the result and the boxes. An unrestricted call must return 0
    // and show nothing; a restricted one must show its message once, if it has one. The boxes are
    // cleared first, so earlier runs do not count.
    void Expect(const Case& one, bool restricted, const std::string& when) {
        SCOPED_TRACE(one.call + (", " + when));
        desk.boxes.clear();
        EXPECT_EQ(one.run(), restricted ? one.result : 0);
        ASSERT_EQ(desk.boxes.size(), restricted && one.message ? 1u : 0u);
        for (const Box& box : desk.boxes) EXPECT_EQ(box.text, ResourceText(one.message).str());
    }

    // Runs each case 18 times: in six states of the services, each without a suspension, with the
    // limited one and with the full one. States outside the case's mask are checked to be free, so
    // a mask that is too narrow fails as well.
    void ExpectRestricted(std::initializer_list<Case> cases) {
        for (const auto& [state, tax, deposit] : serviceStates) {
            SetServices(tax, deposit);
            for (const Case& one : cases) {
                const bool applies = (one.states & state) != 0;
                const std::string when = "state " + std::to_string(state);
                Expect(one, applies, when);
                {
                    // The braces end the limited suspension before the full one begins, so that
                    // each is tested alone.
                    const ScopedValue limited(GetSupportModes().limitedRestrictionsSuspended, true);
                    Expect(one, applies && one.liftedBy != EitherSuspension, when + ", limited suspension");
                }
                const ScopedValue full(GetSupportModes().restrictionsSuspended, true);
                Expect(one, applies && one.liftedBy == NoSuspension, when + ", suspension");
            }
        }
    }

    // One state is enough here: both services active is part of each mask in the restricted
    // tables. A call that passes in it passes because of its arguments.
    void ExpectAllowed(std::initializer_list<Case> cases) {
        SetServices(ESG_FS_ACTIVE, ESG_FS_ACTIVE);
        for (const Case& one : cases) Expect(one, false, "both services");
    }

    // Records the present numbers first and then takes one off the file's own counter. In the
    // other order both would agree, and the file would not look older.
    void MakeFileOlder() {
        PSWriteLocalNextIDs();
        counters.SetLocalNextPayCheckID(counters.GetLocalNextPayCheckID() - 1);
    }

    // Turns on the remote settings and the menu state before setting the status. It returns void
    // because ASSERT_TRUE needs that; a failure there leaves only this helper, not the test.
    static void IntegrateRetirementPlan() {
        for (const char* key : {"EnabledV2", "Ostrel", "Diy"}) FileSystem::SetRemoteValue({"Hcm", key}, "1");
        FileSystem::SetRemoteValue({"Duduruzur", "EnabledV2"}, "1");
        WageTests::SetPayrollMenuState(3);
        ASSERT_TRUE(HcmHelper::SetGuidelineStatus(ESG_FS_ACTIVE));
    }

    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    std::unique_ptr<CPaycheck> sent, unsent;
    // newcomer, and newTax below, are never saved. They play records that are just being entered,
    // which several checks treat differently from stored ones such as employee and stateTax.
    CPayrollEmployee employee, newcomer{CPayrollEmployee::newRecord};
    CCalcPayItem wage, untaxed, federalTax, stateTax, medicare, oddlyTaxed, newTax{CCalcPayItem::newRecord};
};

TEST_F(EditChecks, CompanyAndTaxForms) {
    PrefsTag* const company = GetPreferences();
    // A refused change must also be undone in the edit: turning payroll off returns 1 and leaves
    // PayrollOn, while an accepted state stays as it was given.
    const auto setPayroll = [](std::int32_t state) {
        PayEdit edit(state);
        const std::uint8_t restricted = PSRestrictPayrollPref(&edit);
        EXPECT_EQ(edit.GetPayrollState(), restricted ? std::int32_t{PayrollOn} : state);
        return restricted;
    };
    const auto address =
        [](const char* street, const char* city, std::int32_t state, const char* zip, std::int32_t country) {
            return PSRestrictCompanyInfoLegalAddress(street, nullptr, city, state, zip, country);
        };
    const auto change = [company](std::int16_t field, std::int64_t value) {
        return PSRestrictCompanyLegalNameAddressChange(field, value, company);
    };
    // Each address case spoils one part of an otherwise good address: no street, no city, state 0,
    // no zip or another country. The four-digit zip is complete but malformed and has a message of
    // its own. The employer ID is refused for two reasons with different masks: a missing one
    // concerns any service, a changed one only those with direct deposit.
    ExpectRestricted({
        {CALL(PSRestrictInterviewPayrollTab()), text::CannotSetUpPayrollHere},
        {CALL(setPayroll(PayrollOff)), text::CannotTurnOffPayroll},
        {CALL(PSRestrictCompanyInfoEmployerID("", 0)), text::EnterEmployerID, AnyService},
        {CALL(PSRestrictCompanyInfoEmployerID("12-3456789", 1)), text::DepositUsesEmployerID,
         DepositPending | DepositOnly | Both},
        {CALL(address(nullptr, "Troy", newYork, "12180", 0)), text::EnterLegalAddress, TaxInUse},
        {CALL(address("1 Lane", "", newYork, "12180", 0)), text::EnterLegalAddress, TaxInUse},
        {CALL(address("1 Lane", "Troy", 0, "12180", 0)), text::EnterLegalAddress, TaxInUse},
        {CALL(address("1 Lane", "Troy", newYork, "", 0)), text::EnterLegalAddress, TaxInUse},
        {CALL(address("1 Lane", "Troy", newYork, "12180", 1)), text::EnterLegalAddress, TaxInUse},
        {CALL(address("1 Lane", "Troy", newYork, "1218", 0)), text::EnterLegalZip, TaxInUse},
        {CALL(change(5013, Address("Other"))), text::CallToChangeLegalData, TaxInUse},
        {CALL(change(5020, 1)), text::CallToChangeLegalData, TaxInUse},
        {CALL(PSRestrictExcludedStates(40)), text::StateNotServed, TaxInUse, RESTRICTED_STATE},
        {CALL(PSRestrictFedFormDate(secondQuarter)), text::ServiceFilesForm},
        {CALL(PSRestrictForm940Year(2026)), text::ServiceFilesForm940},
        {CALL(PSRestrictForm941Date(secondQuarter)), text::ServiceFilesForm941},
        {CALL(PSRestrictFormW2YearPick(2026))},
        {CALL(PSRestrictImportPayrollItem())},
        {CALL(PSRestrictImportPayrollEmployee())},
        {CALL(PSRestrictImportTransactionType(23))},
        {CALL(PSRestrictImportTransactionType(26))},
    });
    // The counterparts of the cases above. Legal data passed with its present value is no change,
    // field 5014 may change freely, and the forms of 2025 and of the first quarter are from before
    // the service.
    ExpectAllowed({
        {CALL(setPayroll(PayrollOn))},
        {CALL(PSRestrictCompanyInfoEmployerID("12-3456789", 0))},
        {CALL(address("1 Lane", "Troy", newYork, "12180", 0))},
        {CALL(change(5013, Address(company->GetLegalName().c_str())))},
        {CALL(change(5014, Address("Other")))},
        {CALL(change(5017, Address(company->GetLegalAddr1().c_str())))},
        {CALL(change(5018, Address(company->GetLegalAddr2().c_str())))},
        {CALL(change(5019, Address(company->GetLegalCity().c_str())))},
        {CALL(change(5020, company->GetLegalState()))},
        {CALL(change(5021, Address(company->GetLegalZip().c_str())))},
        {CALL(change(5022, 0))},
        {CALL(PSRestrictExcludedStates(newYork))},
        {CALL(PSRestrictFedFormDate(firstQuarter))},
        {CALL(PSRestrictForm940Year(2025))},
        {CALL(PSRestrictForm941Date(firstQuarter))},
        {CALL(PSRestrictFormW2YearPick(2025))},
        {CALL(PSRestrictImportTransactionType(22))},
        {CALL(PSRestrictImportTransactionType(27))},
        {CALL(PSRestrictTokenOutOfSynch(1))},
    });
    // With a service key the same change of the employer ID is refused for any service, and with
    // another text; before, the states with only the tax service let it pass.
    SetServiceKey("7000-0000-0000-0000");
    ExpectRestricted(
        {{CALL(PSRestrictCompanyInfoEmployerID("12-3456789", 1)), text::CallToChangeEmployerID, AnyService}});
}

TEST_F(EditChecks, Employees) {
    // These checks show a box but return 0, the same result as an unrestricted call. Only the
    // count of boxes tells the two apart.
    constexpr std::int32_t onlyWarns = 0;
    // Sets all four parts on each run, so the cases can share newcomer without affecting one
    // another.
    const auto address = [&](const char* street, const char* city, std::int32_t state, const char* zip) {
        newcomer.UpdateAddress("", street, city, state, zip);
        return PSRestrictEmployeeAddress(newcomer);
    };
    // The flag changes the outcome for exempt status: without it newcomer draws a warning for
    // 29104, and with it, set before the second table, 29103 passes.
    newcomer.SetEnforceStandardTaxation(false);
    ExpectRestricted({
        {CALL(PSRestrictEditBeforeChangeNameType()), text::CannotChangeNameType},
        {CALL(PSRestrictQuickAddEmployee()), text::CannotQuickAddEmployee},
        {CALL(address("", "Troy", newYork, "12180")), text::EnterEmployeeAddress},
        {CALL(address("1 Lane", "", newYork, "12180")), text::EnterEmployeeAddress},
        {CALL(address("1 Lane", "Troy", 0, "12180")), text::EnterEmployeeAddress},
        {CALL(address("1 Lane", "Troy", newYork, "12180-1")), text::EnterEmployeeAddress},
        {CALL(PSRestrictEmployeeExemptStatus(29102, &employee)), text::CannotChangeExemptStatus, Tax, 1,
         EitherSuspension},
        {CALL(PSRestrictEmployeeExemptStatus(29104, &newcomer)), text::CheckExemptStatus, Tax, onlyWarns,
         EitherSuspension},
        {CALL(PSRestrictEmployeeHireReleaseDates(secondQuarter, firstQuarter)), text::HiredAfterRelease, TaxInUse},
        {CALL(PSRestrictEmployeeNameChange(1)), text::ReportNewName, Tax, onlyWarns},
        {CALL(PSRestrictEmployeeSSNChange(1, "123-45-6781")), text::ReportNewSSN, Tax, onlyWarns},
        {CALL(PSRestrictEmployeeSSNNotEmpty(nullptr)), text::EnterSSN},
        {CALL(PSRestrictEmployeeState(&newcomer, RegularEmployee, 0)), text::ChooseEmployeeState, TaxInUse},
        {CALL(PSRestrictLocalTaxState())},
        {CALL(PSRestrictStatutoryFWHStatus())},
    });
    newcomer.SetEnforceStandardTaxation(true);
    // Shows the borders of the rules: a hire on the day of release is in order, and so is having
    // no release date. A number changed to an empty one passes the check for changes, since a
    // missing number is the business of PSRestrictEmployeeSSNNotEmpty.
    ExpectAllowed({
        {CALL(address("1 Lane", "Troy", newYork, "12180"))},
        {CALL(PSRestrictEmployeeExemptStatus(29101, &employee))},
        {CALL(PSRestrictEmployeeExemptStatus(29105, &employee))},
        {CALL(PSRestrictEmployeeExemptStatus(29103, &newcomer))},
        {CALL(PSRestrictEmployeeExemptStatus(29103, nullptr))},
        {CALL(PSRestrictEmployeeHireReleaseDates(firstQuarter, firstQuarter))},
        {CALL(PSRestrictEmployeeHireReleaseDates(firstQuarter, NullDate))},
        {CALL(PSRestrictEmployeeNameChange(0))},
        {CALL(PSRestrictEmployeeSSNChange(0, "123-45-6781"))},
        {CALL(PSRestrictEmployeeSSNChange(1, ""))},
        {CALL(PSRestrictEmployeeSSNNotEmpty("123-45-6781"))},
        {CALL(PSRestrictEmployeeState(&employee, OwnerWithoutPayData, 0))},
        {CALL(PSRestrictEmployeeState(&employee, RegularEmployee, newYork))},
    });
}

TEST_F(EditChecks, PayrollItems) {
    // PSAllowTaxabilityConfirmation returns permission where the others return a restriction, so
    // it is negated to fit the table.
    ExpectRestricted({
        {CALL(!PSAllowTaxabilityConfirmation(&stateTax))},
        {CALL(PSRestrictChangePayItemStateID(&stateTax, 0)), text::CannotChangeStateID},
        {CALL(PSRestrictGrossAffectsPItem(&stateTax, &wage)), text::CannotChangeTaxability, Tax, 1, EitherSuspension},
        {CALL(PSRestrictMergePayrollItems(wage, wage)), text::CannotMergePayItems},
        {CALL(PSRestrictPItemDefaultTaxabilityButton(&wage))},
        {CALL(PSRestrictPItemTaxability(&oddlyTaxed, &stateTax, 0, 0)), text::CannotChangeTaxability, Tax,
         RESTRICTED_TAXABILITY, EitherSuspension},
        {CALL(PSRestrictPItemW2Tracking(&wage)), text::CannotChangeTracking, Tax, RESTRICTED_W2_TRACKING,
         EitherSuspension},
        {CALL(PSRestrictW2TrackingForPayItemType(AdditionItem, 17)), text::TrackingTypeNotUsable},
        {CALL(PSRestrictW2TrackingForPayItemType(ContributionItem, 55)), text::TrackingTypeNotUsable},
    });
    // federalTax gets a state ID so that it passes for being a federal tax and not for lack of an
    // ID. withoutId is the reverse: a state tax that has no ID to protect.
    federalTax.SetStateID("12345");
    CCPayItem withoutId = stateTax;
    withoutId.SetStateID("");
    // A tracking type is judged together with the kind of item: 17 is refused for an addition but
    // accepted for a salary, and 18 is accepted for an addition.
    ExpectAllowed({
        {CALL(!PSAllowTaxabilityConfirmation(&wage))},
        {CALL(!PSAllowTaxabilityConfirmation(&newTax))},
        {CALL(PSRestrictChangePayItemStateID(&federalTax, 0))},
        {CALL(PSRestrictChangePayItemStateID(&withoutId, 0))},
        {CALL(PSRestrictChangePayItemStateID(&newTax, 0))},
        {CALL(PSRestrictChangePayItemStateID(nullptr, 0))},
        {CALL(PSRestrictGrossAffectsPItem(&wage, &wage))},
        {CALL(PSRestrictGrossAffectsPItem(&stateTax, &newTax))},
        {CALL(PSRestrictPItemDefaultTaxabilityButton(&newTax))},
        {CALL(PSRestrictPItemTaxability(&wage, &stateTax, 0, 0))},
        {CALL(PSRestrictPItemTaxability(&oddlyTaxed, &wage, 0, 0))},
        {CALL(PSRestrictPItemW2Tracking(&newTax))},
        {CALL(PSRestrictW2TrackingForPayItemType(SalaryItem, 17))},
        {CALL(PSRestrictW2TrackingForPayItemType(AdditionItem, 18))},
    });
}

TEST_F(EditChecks, TheGrossOfANewTaxFollowsTheTaxTable) {
    // Uses the defaults of Case, so a restriction must return 1 and show the message. The calls go
    // through Expect directly, with the services as the fixture started them.
    const Case check{CALL(PSRestrictGrossAffectsPItem(&newTax, &wage)), text::CannotChangeTaxability};
    Expect(check, false, "no entry");
    for (const auto& [effect, restricted] : {std::pair(16, false), {17, false}, {1, true}}) {
        TaxTableData table;
        // The entry is found by the tracking type of the wage and the tax law of the new tax. Of
        // the three effects tried, 16 and 17 leave the edit free and 1 restricts it.
        table.tracking[wage.GetW2Tracking()].effects[newTax.GetTaxLaw()] = effect;
        CTaxTable::Fill(table);
        Expect(check, restricted, "effect " + std::to_string(effect));
    }
    CTaxTable::Remove();
    // Without a table the edit is refused, but silently. The case is rebuilt from the call alone
    // so that no message is expected.
    Expect({check.call, check.run}, true, "no table");
}

TEST_F(EditChecks, TheTypedStateID) {
    // The form's state ID field is bound to this buffer, so refilling it is how each check types
    // another text.
    char typed[256] = "";
    // The check needs the manager of an open form, so it is called from the window procedure on
    // the Center event, and the scripted user then closes the form. A result of -1 would mean that
    // the event never came.
    const auto check = [&](CCPayItem& item, const char* text) {
        std::int32_t result = -1;
        const auto procedure = [&](FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t, std::int64_t,
                                   std::int64_t) -> std::int64_t {
            if (event == FormEvent::Center) result = PSRestrictNonEmptyPayItemStateID(&item, FormWinGetFormMgr(window));
            return 0;
        };
        // The text goes through "%s" because one of the cases contains a percent sign, which must
        // not be read as a format.
        std::snprintf(typed, sizeof typed, "%s", text);
        desk.OnForm(form::PayItem::Id, [](FormDriver& form) { form.CloseBox(); });
        FormWinCreate(GetVXPInstance(), form::PayItem::Id, procedure, nullptr, 0, nullptr, true, nullptr,
                      {{form::PayItem::StateID, typed, sizeof typed}});
        return result;
    };
    // From here on the expected boxes are scripted before each call instead of being collected.
    desk.AllowBoxes(false);
    EXPECT_EQ(check(stateTax, "12-345"), 0);
    EXPECT_EQ(check(federalTax, "1"), 0);
    EXPECT_EQ(check(wage, "1"), 0);
    // A blank counts as no ID. The user is asked whether to go on: Yes accepts the empty field,
    // and No leads to the request for an ID and a refusal.
    desk.AnswerText("There is no state ID for " + stateTax.GetName().str(), "Yes");
    EXPECT_EQ(check(stateTax, " "), 0);
    desk.AnswerText("There is no state ID for", "No");
    desk.Answer(text::EnterStateID);
    EXPECT_EQ(check(stateTax, ""), 1);
    // The typed text must appear unaltered in the message, percent sign included. The tax service
    // has only been applied for here, which is already enough to refuse a malformed ID.
    desk.AnswerText("The state ID 1%n is not valid.");
    SetServices(ESG_FS_APPLIED_FOR, ESG_FS_INACTIVE);
    EXPECT_EQ(check(newTax, "1%n"), 1);
    SetServices(ESG_FS_INACTIVE, ESG_FS_ACTIVE);
    // The same kind of ID passes without a box when only direct deposit is active.
    EXPECT_EQ(check(stateTax, "1"), 0);
}

TEST_F(EditChecks, Transactions) {
    TEditTag *const sentEdit = sent->GetTEditHandle(), *const unsentEdit = unsent->GetTEditHandle();
    const DateType32 nextPayDate(6, 2, 2026);
    // The leading null checks that an empty entry is skipped. Only medicare leads to a refusal,
    // and it comes last: a count of 3 is restricted, while a count of 2 ends at wage and passes.
    CCalcPayItem* items[] = {nullptr, &wage, &medicare};
    TransTag withoutItems;
    // The last argument of PSRestrictCreatePaycheck decides about the message: 1 shows it and 0
    // refuses silently. Line edits return their own code and show nothing.
    ExpectRestricted({
        {CALL(PSRestrictTEditCanNew())},
        {CALL(PSRestrictCreatePaycheck(employee, nextPayDate, 1)), text::LastPaycheckNotSent},
        {CALL(PSRestrictCreatePaycheck(employee, nextPayDate, 0))},
        {CALL(PSRestrictPaycheck(306, sentEdit)), text::CannotChangeSentPaycheck},
        {CALL(PSRestrictPaycheckTableEdit(&medicare, firstQuarter)), {}, Tax, RESTRICTED_TABLE_LINE},
        {CALL(PSRestrictSentTransactions(sentEdit)), text::CannotChangeSentTransaction},
        {CALL(PSRestrictMemorizeLiabCheck())},
        {CALL(PSRestrictUseMemorizedLiabCheck())},
        {CALL(PSRestrictPayLiabPayItem(medicare, secondQuarter))},
        {CALL(PSRestrictEditLiabAdjust(sentEdit, LIABADJUST_ADJUST, firstQuarter, items, 3))},
        {CALL(PSRestrictLiabAdjustTable(&medicare, firstQuarter)), text::CannotAdjustItem},
        {CALL(PSRestrictThruDate(firstQuarter, secondQuarter, sentEdit->GetTrans())), text::DateMovesIntoServiceYear},
        {CALL(PSRestrictEmpYTDTable(&wage, firstQuarter)), {}, Tax, RESTRICTED_TABLE_LINE},
        {CALL(PSRestrictYTDDate(lastYear, firstQuarter)), text::DateMovesIntoServiceYear},
    });
    // Most calls differ from a restricted one in a single argument. The waiting paycheck does not
    // bar its own date, and it bars neither the payee of the sent one nor newcomer. A year-to-date
    // date may move within 2026 or stay in 2025, but not cross from 2025 into 2026.
    ExpectAllowed({
        {CALL(PSRestrictCreatePaycheck(employee, unsent->GetDate(), 1))},
        {CALL(PSRestrictCreatePaycheck(sent->GetPayee(), nextPayDate, 1))},
        {CALL(PSRestrictCreatePaycheck(newcomer, nextPayDate, 1))},
        {CALL(PSRestrictPaycheck(306, unsentEdit))},
        {CALL(PSRestrictPaycheckTableEdit(&medicare, lastYear))},
        {CALL(PSRestrictPaycheckTableEdit(&wage, firstQuarter))},
        {CALL(PSRestrictPaycheckTableEdit(&federalTax, firstQuarter))},
        {CALL(PSRestrictPaycheckTableEdit(&stateTax, firstQuarter))},
        {CALL(PSRestrictSentTransactions(unsentEdit))},
        {CALL(PSRestrictPayLiabPayItem(medicare, firstQuarter))},
        {CALL(PSRestrictPayLiabPayItem(wage, secondQuarter))},
        {CALL(PSRestrictEditLiabAdjust(sentEdit, LIABADJUST_ADJUST, firstQuarter, items, 2))},
        {CALL(PSRestrictEditLiabAdjust(sentEdit, LIABADJUST_ADJUST, lastYear, items, 3))},
        {CALL(PSRestrictEditLiabAdjust(sentEdit, LIABADJUST_REFUND, firstQuarter, items, 3))},
        {CALL(PSRestrictEditLiabAdjust(unsentEdit, LIABADJUST_ADJUST, firstQuarter, items, 3))},
        {CALL(PSRestrictLiabAdjustTable(&medicare, lastYear))},
        {CALL(PSRestrictLiabAdjustTable(&wage, firstQuarter))},
        {CALL(PSRestrictThruDate(lastYear, lastYear, sentEdit->GetTrans()))},
        {CALL(PSRestrictThruDate(DateType32(1, 1, 2027), firstQuarter, sentEdit->GetTrans()))},
        {CALL(PSRestrictThruDate(lastYear, firstQuarter, &withoutItems))},
        {CALL(PSRestrictEmpYTDTable(&wage, lastYear))},
        {CALL(PSRestrictEmpYTDTable(&untaxed, firstQuarter))},
        {CALL(PSRestrictYTDDate(NullDate, firstQuarter))},
        {CALL(PSRestrictYTDDate(firstQuarter, secondQuarter))},
        {CALL(PSRestrictYTDDate(lastYear, lastYear))},
    });
    // These fields stay open even on the sent paycheck, unlike 306 above. Both services are still
    // active from the table before.
    for (const int field : {304, 305, 307, 317, 446})
        EXPECT_FALSE(PSRestrictPaycheck(static_cast<std::int16_t>(field), sentEdit));
}

TEST_F(EditChecks, OnlyAPaycheckThatTheServiceAwaitsBarsTheNextOne) {
    // Changes the stored row of the waiting paycheck and asks, without a message, whether the next
    // one is barred. The changes add up, so the calls below depend on their order.
    const auto isBarred = [&](const std::string& change) {
        RunSql(("UPDATE trans SET " + change + " WHERE rec = ?").c_str(), unsent->GetRecNum());
        return PSRestrictCreatePaycheck(employee, {6, 2, 2026}, 0);
    };
    EXPECT_TRUE(isBarred("payrollEverSent = " + std::to_string(SentUnanswered)));
    EXPECT_TRUE(isBarred("isVoid = 1")); // the service may have it, and be owed the void
    // Void and never sent, so the service has nothing to wait for. The next call takes back the
    // void, and the paycheck, still to be sent, bars again.
    EXPECT_FALSE(isBarred("payrollEverSent = 0"));
    EXPECT_TRUE(isBarred("isVoid = 0"));
    // A paycheck that is not on the service does not bar, and neither does one on the service that
    // is dated in the year before it began.
    EXPECT_FALSE(isBarred("payrollEverSent = 0, onService = 0"));
    EXPECT_FALSE(isBarred("onService = 1, date = " + std::to_string(lastYear.Raw())));
}

TEST_F(EditChecks, TheRetirementProviderOwnsItsLines) {
    // The tracking type alone restricts nothing. Once the retirement plan is integrated, the same
    // line is refused with a code of its own, while the tax line keeps the code of the tax
    // service.
    wage.SetW2Tracking(57);
    EXPECT_EQ(PSRestrictPaycheckTableEdit(&wage, firstQuarter), S_OK);
    IntegrateRetirementPlan();
    EXPECT_EQ(PSRestrictPaycheckTableEdit(&wage, firstQuarter), RESTRICTED_RETIREMENT_LINE);
    EXPECT_EQ(PSRestrictPaycheckTableEdit(&medicare, firstQuarter), RESTRICTED_TABLE_LINE);
}

TEST_F(EditChecks, ACompanyFileThatIsOlderThanTheSharedData) {
    MakeFileOlder();
    // The one case in these tables that no suspension lifts.
    ExpectRestricted({{CALL(PSRestrictTokenOutOfSynch(1)), text::CompanyFileOutOfDate, TaxInUse, 1, NoSuspension}});

    IntegrateRetirementPlan();
    // With the plan integrated, direct deposit alone can cause the refusal, but only if the
    // argument asks for it to count. In the table above, the states with only direct deposit
    // passed.
    SetServices(ESG_FS_INACTIVE, ESG_FS_ACTIVE);
    Expect({CALL(PSRestrictTokenOutOfSynch(1)), text::CompanyFileOutOfDate}, true, "direct deposit counts");
    Expect({CALL(PSRestrictTokenOutOfSynch(0))}, false, "direct deposit does not count");

    const auto validated = [] {
        return GetPreferences()->ReadDBPreferences("CF_RESTORE_PAYROLL_VALIDATION_SUCCESSFULL").str();
    };
    // None of the checks so far has set the preference. After the plan's status is terminated, the
    // next check passes and stores "T".
    EXPECT_EQ(validated(), "");
    ASSERT_TRUE(HcmHelper::SetGuidelineStatus(ESG_FS_TERMINATED));
    EXPECT_FALSE(PSRestrictTokenOutOfSynch(1));
    EXPECT_EQ(validated(), "T");
}

TEST_F(EditChecks, NoSuspensionSilencesThePlainWarnings) {
    // Type 1 is not refused, so the end of this import has nothing to report.
    PSRestrictImportTransactionType(1);
    PSRestrictImportEnd();
    EXPECT_TRUE(desk.boxes.empty());
    // This refused item is what the end of the import reports, even under a suspension. The report
    // is made once: the second PSRestrictImportEnd stays silent.
    PSRestrictImportPayrollItem();
    PSRestrictImportTransactionType(1);
    GetSupportModes().restrictionsSuspended = true;
    EXPECT_FALSE(PSRestrictImportEnd());
    PSRestrictImportEnd();
    PSRestrictFormW2Message();
    // A null name and an empty one both give the wording "this memorized", while a real name is
    // put into the text. That makes five boxes: one for the import, one for the W-2 and three
    // here.
    for (const char* name : {static_cast<const char*>(nullptr), "", "May"}) PSMemLiabCheckUseWarn(name);
    EXPECT_THAT(desk.Texts(), ElementsAre(HasSubstr("was not imported"), HasSubstr("W-2"), HasSubstr("this memorized"),
                                          HasSubstr("this memorized"), HasSubstr("check May before")));
}

} // namespace
