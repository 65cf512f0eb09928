#include "app/host/employeefields.h"

#include "host/dialogkit/messages.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "rules/employeemandatoryfieldhelper.h"

namespace host {
namespace {

EditResult CheckRequiredFields(EmployeeMandatoryFieldHelper& helper, CPayrollEmployee& employee) {
    const ReadWatch reads; // the helper takes a company that it cannot read for one with looser rules
    Util::TString message;
    const EmpFieldsValidationStatus status =
        helper.IsCompanyEligibleForEmployeeRequiredInfo()
            ? helper.GetEmpFieldsValidationStatus(&employee, message)
            : NoFieldsMissing;
    if (status == ValidationFailed || reads.Failed())
        return {EditOutcome::Refused, ValidationFailed, "The employee's details could not be checked. Try again."};
    if (status != NoFieldsMissing) VXWarnMsgO({HERE}, message);
    if (status == NoFieldsMissing || status == FieldsMissingForExistingEmployee) return {};
    return {EditOutcome::Refused, status, ""};
}

// The user may leave the job title for later.
bool WantsToAddJobTitle(const EmployeeJobTitleFieldMandateHelper& mandate, const CPayrollEmployee& employee) {
    if (!mandate.IsEmployeeWorkStateInDCEAndMissingJobTitle(&employee, EmployeePopUp)) return false;
    const VxEnumerations::StateType state = employee.GetStateWorked();
    Util::TString stateName;
    mandate.IsStateInListOfMandatedStates(state, stateName);
    return mandate.ShowPopup(true, true, state, mandate.GetStateFormListAsString(stateName)) == addJobTitleNow;
}

} // namespace

EditResult CheckEmployeeFields(CPayrollEmployee& employee) {
    const auto helper = EmployeeMandatoryFieldHelper::GetInstance();
    if (EditResult required = CheckRequiredFields(*helper, employee); !required) return required;
    if (WantsToAddJobTitle(helper->GetEmployeeJobTitleFieldMandateHelper(), employee))
        return {EditOutcome::Refused, 0, ""};
    return {};
}

bool WantsToAddJobTitles(const std::string& form, VxEnumerations::StateType state, DateType32 periodStart,
                         DateType32 periodEnd) {
    const auto mandate = EmployeeMandatoryFieldHelper::GetInstance()->GetEmployeeJobTitleFieldMandateHelper();
    return mandate.ShouldShowFormPopup(form, state, periodStart, periodEnd) &&
           mandate.ShowPopup(/*allowLater=*/true, /*fromEmployeeForm=*/false, state, form) == addJobTitleNow;
}

} // namespace host
