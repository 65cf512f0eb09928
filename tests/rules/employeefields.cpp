// The required fields and job titles of employees, and their checks when an employee is saved.
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/states.h"
#include "host/small/eventbeacon.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "rules/employeemandatoryfieldhelper.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

#include <functional>

namespace {

using host::EditOutcome;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr char nttf[] = "EMPLOYEE_REQUIRED_INFO_NTTF";
constexpr VxEnumerations::StateType newYork = 35, westVirginia = 51;

void Configure(std::vector<std::string> path, const std::string& value) {
    path.insert(path.begin(), "JobTitleMandateInitiative");
    FileSystem::SetRemoteValue(path, value);
}

CPayrollEmployee Employee(const char* name = "Tomas Berg") {
    CPayrollEmployee employee;
    employee.StringToItem(name);
    return employee;
}

CPayrollEmployee Newcomer() {
    CPayrollEmployee employee(CPayrollEmployee::newRecord);
    employee.SetName("Ida Brandt"), employee.SetFirst("Ida"), employee.SetLast("Brandt");
    employee.SetTaxID("123-45-6781"), employee.SetBirthDate({1, 2, 1990}), employee.SetHireDate({3, 2, 2026});
    employee.UpdateAddress("1 Lane", "", "Albany", newYork, "12201");
    employee.SetStateLived(newYork), employee.SetStateWorked(newYork);
    return employee;
}

// The garage, which has a service without tax payments, with both switches on.
class EmployeeFields : public PayrollTest {
public:
    EmployeeFields() {
        StopClockAt({3, 12, 2026});
        FileSystem::SetRemoteValue({"CleanData", "EnableEmployeeRequiredInfoV2"}, "1");
        Configure({"IsMandateEnabledForAnyState"}, "1");
        example::MakeGarage(":memory:");
        example::GiveServices();
        host::CompanyIsOpen();
    }
    EmployeeJobTitleFieldMandateHelper Mandate() {
        helper->ResetEmployeeRequiredInfoFields();
        return helper->GetEmployeeJobTitleFieldMandateHelper();
    }
    std::vector<std::string> Missing(const CPayrollEmployee& employee, OptionalFieldMandatoryStatus status) {
        return helper->GetRequiredFieldsMissingListForEmployee(&employee, status);
    }

    std::shared_ptr<EmployeeMandatoryFieldHelper> helper = EmployeeMandatoryFieldHelper::GetInstance();
};

TEST_F(EmployeeFields, SavingNamesTheMissingOrInvalidFields) {
    using E = CPayrollEmployee;
    const std::string missing = "Enter the missing details of this employee: ";
    const std::string invalid = "Correct these details of the employee: ";
    const Util::TString taken = Employee().GetTaxID();
    const struct {
        std::function<void(E&)> spoil;
        std::string message;
    } cases[] = {
        {[](E& e) { e.SetHireDate({}); }, missing + "HIRE DATE."},
        {[](E& e) { e.SetFirst(""), e.SetBirthDate({}); }, missing + "FIRST NAME and DATE OF BIRTH."},
        {[](E& e) { e.SetLast(""), e.UpdateAddress("1 Lane", "", "", newYork, ""); },
         missing + "LAST NAME, CITY and ZIP CODE."},
        {[](E& e) { e.UpdateAddress("", "", "Albany", newYork, "12201"); }, missing + "ADDRESS."},
        {[](E& e) { e.SetTaxID("12"), e.SetFirst(""); }, invalid + "SOCIAL SECURITY NUMBER."},
        {[](E& e) {
             e.SetTaxID("12"), e.SetBirthDate({3, 13, 2026});
         },
         invalid + "SOCIAL SECURITY NUMBER and DATE OF BIRTH."},
        {[&](E& e) { e.SetTaxID(taken); }, "Another employee has this Social Security number. Tomas Berg"},
        {[&](E& e) {
             e.SetTaxID(taken), e.SetBirthDate({3, 13, 2026});
         },
         invalid + "DATE OF BIRTH."},
    };
    desk.AllowBoxes();
    for (const auto& one : cases) {
        E employee = Newcomer();
        one.spoil(employee);
        desk.boxes.clear();
        EXPECT_EQ(host::SaveEmployee(employee).outcome, EditOutcome::Refused) << one.message;
        EXPECT_THAT(desk.Texts(), ElementsAre(one.message));
        ASSERT_FALSE(Employee("Ida Brandt").IsValid());
    }
    desk.AllowBoxes(false);
    E complete = Newcomer();
    EXPECT_TRUE(host::SaveEmployee(complete));
}

TEST_F(EmployeeFields, AStoredEmployeeIsSavedWithAWarningUnlessTheCompanyStartedWithoutEmployees) {
    desk.AnswerText("HIRE DATE", "", 2);
    CPayrollEmployee employee = Employee();
    employee.SetHireDate({});
    EXPECT_TRUE(host::SaveEmployee(employee));
    EXPECT_TRUE(Employee().GetHireDate().IsZero());
    ASSERT_TRUE(DBPreferences::SetCompanyDBPreference(nttf, "1").Succeeded());
    EXPECT_EQ(host::SaveEmployee(employee).code, FieldsMissing);
    Refuse(StoreOperation::Read, {.table = "preference"}, -1);
    EXPECT_EQ(host::SaveEmployee(employee).code, ValidationFailed);
    ClearRefusals();

    CName vendor(CName::newRecord);
    Util::TString message;
    EXPECT_EQ(helper->GetEmpFieldsValidationStatus(&vendor, message), ValidationFailed);
    EXPECT_EQ(helper->GetEmpFieldsValidationStatus(nullptr, message), ValidationFailed);
}

TEST_F(EmployeeFields, WhetherTheCompanyStartedWithoutEmployeesIsStoredOnce) {
    RunSql("UPDATE name SET hidden = 1");
    EXPECT_FALSE(helper->IsCompanyNTTFForEmployeeRequiredInfo());
    RunSql("DELETE FROM preference WHERE name = ?", nttf);
    RunSql("UPDATE name SET deleted = 1");
    Refuse(StoreOperation::Write, {.table = "preference"});
    EXPECT_FALSE(helper->IsCompanyNTTFForEmployeeRequiredInfo());
    EXPECT_TRUE(helper->IsCompanyNTTFForEmployeeRequiredInfo());
    RunSql("UPDATE name SET deleted = 0");
    for (const std::int32_t failure : {std::int32_t{lockHeldElsewhere}, refuseByThrowing}) {
        Refuse(StoreOperation::Read, {.table = "preference"}, -1, failure);
        EXPECT_FALSE(helper->IsCompanyNTTFForEmployeeRequiredInfo());
        ClearRefusals();
        EXPECT_TRUE(helper->IsCompanyNTTFForEmployeeRequiredInfo());
    }
}

TEST_F(EmployeeFields, EligibilityIsCachedUntilACompanyIsOpened) {
    const auto eligibleAfterOpening = [&] {
        host::CompanyIsOpen();
        return helper->IsCompanyEligibleForEmployeeRequiredInfo();
    };
    EXPECT_TRUE(eligibleAfterOpening());
    FileSystem::SetRemoteValue({"CleanData", "EnableEmployeeRequiredInfoV2"}, "0");
    EXPECT_TRUE(helper->IsCompanyEligibleForEmployeeRequiredInfo());
    EXPECT_FALSE(eligibleAfterOpening());
    FileSystem::SetRemoteValue({"CleanData", "EnableEmployeeRequiredInfoV2"}, "1");
    PrefGetPrefHandle()->SetIsAccntntCopy(1);
    EXPECT_FALSE(eligibleAfterOpening());
    PrefGetPrefHandle()->SetIsAccntntCopy(0);
    PrefGetPrefHandle()->SetCurrentFileIsSample(1);
    EXPECT_FALSE(eligibleAfterOpening());

    host::CloseCompany();
    example::MakeBakery(":memory:");
    EXPECT_FALSE(eligibleAfterOpening()); // no service
    example::GiveServices();
    EXPECT_FALSE(eligibleAfterOpening()); // the tax service
}

TEST_F(EmployeeFields, PhoneEmailAndBirthDateDependOnTheStatus) {
    CPayrollEmployee employee = Newcomer();
    employee.SetBirthDate({});
    employee.SetFirst(" ");
    employee.EditFields().phoneExcused = 1;
    EXPECT_THAT(Missing(employee, AllMandatory), ElementsAre("DATE OF BIRTH", "PHONE NUMBER", "EMAIL ID"));
    EXPECT_THAT(Missing(employee, MandatoryUnlessExcused), ElementsAre("DATE OF BIRTH", "EMAIL ID"));
    EXPECT_THAT(Missing(employee, NotMandatory), ElementsAre("DATE OF BIRTH"));
    EXPECT_THAT(Missing(employee, NotMandatoryNoBirthDate), IsEmpty());
}

TEST_F(EmployeeFields, TheCompanyWideResultCountsActiveEmployeesAndIsCachedForOneStatus) {
    EXPECT_FALSE(helper->AnyRequiredFieldMissingForAnyEmployee(AllMandatory)); // the examples are complete
    RunSql("UPDATE name SET first = '' WHERE hidden = 1");
    EXPECT_FALSE(helper->AnyRequiredFieldMissingForAnyEmployee(NotMandatory));
    CPayrollEmployee employee = Employee();
    employee.SetStateWorked(westVirginia); // needs a job title
    ASSERT_TRUE(employee.Save());
    EXPECT_FALSE(helper->AnyRequiredFieldMissingForAnyEmployee(NotMandatory));
    EXPECT_TRUE(helper->AnyRequiredFieldMissingForAnyEmployee(AllMandatory));
    Refuse(StoreOperation::Read, {.table = "name"}, -1);
    EXPECT_FALSE(helper->AnyRequiredFieldMissingForAnyEmployee(NotMandatory));
    ClearRefusals();
    EXPECT_TRUE(helper->AnyRequiredFieldMissingForAnyEmployee(NotMandatory)); // the failed read is not cached
}

TEST_F(EmployeeFields, TheTrackingLineDescribesTheCompany) {
    helper->TrackEmployeeRequiredInfo("OPEN", "LIST", -3, 1, "X=1");
    EXPECT_THAT(TrackingLines::All().back().text,
                HasSubstr("Event=EMPLOYEE_REQUIRED_INFO,UserAction=OPEN,AccessPoint=LIST,PARAMS=REALMID="));
    EXPECT_THAT(TrackingLines::All().back().text,
                HasSubstr("; EMPRECNUM=-3; EMPLOYEESTATUS=Inactive; CUSTOMERTYPE=Existing; OSTREL=No; SRK="));
    EXPECT_THAT(TrackingLines::All().back().text, HasSubstr("; X=1"));
}

// --- job titles

TEST_F(EmployeeFields, AMissingJobTitleBringsTheMessageWithStateAndForms) {
    const char* const message = "West Virginia needs a job title for this employee on these forms: WVUC-A-154.";
    CPayrollEmployee employee = Employee();
    employee.SetStateWorked(westVirginia);
    desk.AnswerText(message, "Add Now");
    EXPECT_EQ(host::SaveEmployee(employee).outcome, EditOutcome::Refused);
    EXPECT_EQ(Employee().GetStateWorked(), newYork);
    EXPECT_THAT(TrackingLines::All().back().text,
                HasSubstr("JOBTITLE_MANDATE,UserAction=ADD_NOW,AccessPoint=EDIT_EMPLOYEE_FORM,PARAMS=;PSID=100200302"));
    desk.AnswerText(message, "Later");
    EXPECT_TRUE(host::SaveEmployee(employee));
    EXPECT_EQ(Employee().GetStateWorked(), westVirginia);
    EXPECT_THAT(TrackingLines::All().back().text, HasSubstr("MAYBE_LATER"));
    employee.SetHrJobTitle("Mechanic");
    EXPECT_TRUE(host::SaveEmployee(employee));

    desk.AnswerText("New York needs a job title for every employee on these forms: &lt;b&gt;%s.");
    EXPECT_EQ(Mandate().ShowPopup(false, false, newYork, "<b>%s"), addJobTitleNow);
    EXPECT_THAT(desk.boxes.back().buttons, ElementsAre("Add Now"));
    EXPECT_EQ(desk.boxes.back().caption, "Job Titles Needed");
}

TEST_F(EmployeeFields, TheMessageNeedsNoTrackingLibrary) {
    TrackingLines::Register(false);
    desk.AnswerText("West Virginia needs a job title for this employee on these forms: F1.", "Later");
    EXPECT_EQ(Mandate().ShowPopup(true, true, westVirginia, "F1"), 1);
    EXPECT_NO_THROW(helper->TrackEmployeeRequiredInfo("OPEN", "LIST", 1, 0, ""));
    TrackingLines::Register();
}

TEST_F(EmployeeFields, TheConfigurationNamesStatesCuesAndForms) {
    Configure({"MandatedStates"}, ", NY ,, ,CA");
    Configure({"NY", "VisualCueEnabled"}, "false");
    Configure({"NY", "EmployeePopUpEnabled"}, "0");
    Configure({"NY", "FormIDs_EffectiveDate"}, " F1 :: 01/01/2026 :x,F2,F1:never,F3:never");
    const auto mandate = Mandate();
    Util::TString name;
    EXPECT_TRUE(mandate.IsStateInListOfMandatedStates(GetStateTypeFromString("CA"), name));
    EXPECT_EQ(mandate.GetStateFormListAsString(name), "");
    EXPECT_FALSE(mandate.IsStateInListOfMandatedStates(westVirginia, name));
    EXPECT_FALSE(mandate.IsStateInListOfMandatedStates(0, name));
    EXPECT_EQ(mandate.GetStateFormListAsString("NY"), "F1,F1,F3");
    const auto due = [&](const char* form) {
        return mandate.ShouldShowFormPopup(form, newYork, {1, 1, 2020}, {3, 31, 2020});
    };
    EXPECT_TRUE(due("F1")); // active employees count even before the effective date
    EXPECT_FALSE(due("F2") || due("F3"));

    CPayrollEmployee employee = Employee();
    const auto cues = [&](const EmployeeJobTitleFieldMandateHelper& from) {
        std::vector<JobTitleFeature> shown;
        for (const JobTitleFeature cue : {VisualCue, EmployeePopUp, Asterisk})
            if (from.IsEmployeeWorkStateInDCEAndMissingJobTitle(&employee, cue)) shown.push_back(cue);
        return shown;
    };
    EXPECT_THAT(cues(mandate), ElementsAre(VisualCue, Asterisk));
    employee.SetHrJobTitle("Mechanic");
    EXPECT_THAT(cues(mandate), ElementsAre(Asterisk));
    EXPECT_FALSE(mandate.IsEmployeeWorkStateInDCEAndMissingJobTitle(nullptr, Asterisk));

    WriteFile("VXData.ini", "[JobTitleMandateInitiative]\nIsMandateEnabledForAnyState=1\nMandatedStates=NY\n");
    FileSystem::FailRemoteReads();
    EXPECT_THAT(cues(Mandate()), IsEmpty());
    FileSystem::FailRemoteReads(0);
    WriteFile("VXData.ini", "[JobTitleMandateInitiative]\nIsMandateEnabledForAnyState=0\n");
    EXPECT_THAT(cues(Mandate()), IsEmpty());
    EXPECT_FALSE(Mandate().ShouldShowFormPopup("F1", newYork, {1, 1, 2026}, {3, 31, 2026}));
}

TEST_F(EmployeeFields, AnInactiveEmployeeNeedsAJobTitleOnlyIfPaidSinceTheEffectiveDate) {
    CPayrollEmployee employee = Employee();
    employee.SetStateWorked(westVirginia), employee.SetIsHidden(true);
    ASSERT_TRUE(employee.Save());
    const auto due = [&](DateType32 from, DateType32 to) {
        return Mandate().ShouldShowFormPopup("WVUC-A-154", westVirginia, from, to);
    };
    EXPECT_TRUE(due({4, 1, 2024}, {3, 31, 2026}));
    EXPECT_FALSE(due({3, 31, 2024}, {3, 31, 2026}));
    EXPECT_FALSE(due({4, 1, 2024}, {6, 30, 2024}));
}

TEST_F(EmployeeFields, TheCompanyCheckForJobTitlesIgnoresTheSwitch) {
    Configure({"IsMandateEnabledForAnyState"}, "0");
    host::CompanyIsOpen();
    EXPECT_FALSE(helper->IsCompanyHavingEmployeeWithMissingJobTitle());
    CPayrollEmployee employee = Employee();
    employee.SetStateWorked(westVirginia);
    ASSERT_TRUE(employee.Save());
    EXPECT_TRUE(helper->IsCompanyHavingEmployeeWithMissingJobTitle());
    Configure({"MandatedStates"}, "CA");
    EXPECT_FALSE(helper->IsCompanyHavingEmployeeWithMissingJobTitle());
    Configure({"MandatedStates"}, "CA, wv ");
    EXPECT_TRUE(helper->IsCompanyHavingEmployeeWithMissingJobTitle());
    employee.SetHrJobTitle("Mechanic");
    ASSERT_TRUE(employee.Save());
    EXPECT_FALSE(helper->IsCompanyHavingEmployeeWithMissingJobTitle());
}

} // namespace
