// The edit checks for employees.
#include "rules/editchecks.h"

#include "host/hostbase/addresses.h"
#include "host/hostbase/codes.h"
#include "host/wagecalc/employee.h"
#include "resources/texts/restrictions.h"
#include "rules/conditions.h"

namespace {

// The check boxes of the host's employee form that exempt from a tax.
constexpr std::int16_t firstExemptionField = 29102;
constexpr std::int16_t lastExemptionField = 29104;

bool HasValidAddress(const CPayrollEmployee& employee) {
    Util::TString street1, street2, city, zip;
    VxEnumerations::StateType state = 0;
    employee.GetFormalCityStateAddr(street1, street2, city, state, zip);
    return !GetFormalStreetAddr(street1, street2, "", city, employee.GetState(), zip).IsEmpty() && !city.IsEmpty() &&
           state != 0 && IsValidZipUS(zip);
}

bool EnforcesStandardTaxation(CName& name) {
    const CPayrollEmployee* edited = CPayrollEmployee::DownCast(&name); // it may have unsaved values
    return edited ? edited->GetEnforceStandardTaxation() : CPayrollEmployee(name).GetEnforceStandardTaxation();
}

} // namespace

std::uint8_t PSRestrictEditBeforeChangeNameType() {
    return WarnIf({HERE}, TaxServiceRestricts(), text::CannotChangeNameType);
}

std::uint8_t PSRestrictQuickAddEmployee() {
    return WarnIf({HERE}, TaxServiceRestricts(), text::CannotQuickAddEmployee);
}

std::uint8_t PSRestrictEmployeeAddress(CPayrollEmployee& employee) {
    return WarnIf({HERE}, TaxServiceRestricts() && !HasValidAddress(employee), text::EnterEmployeeAddress);
}

std::uint8_t PSRestrictEmployeeExemptStatus(std::int16_t field, CName* employee) {
    if (!employee || !TaxServiceRestrictsLimited() || EnforcesStandardTaxation(*employee)) return false;
    if (field < firstExemptionField || field > lastExemptionField) return false;
    const bool isStored = employee->IsNotNew();
    WarnIf({HERE}, !isStored, text::CheckExemptStatus);
    return WarnIf({HERE}, isStored, text::CannotChangeExemptStatus);
}

std::uint8_t PSRestrictEmployeeHireReleaseDates(DateType32 hired, DateType32 released) {
    const bool reversed = !hired.IsZero() && !released.IsZero() && hired > released;
    return WarnIf({HERE}, TaxServiceRestrictsOrIsPending() && reversed, text::HiredAfterRelease);
}

std::uint8_t PSRestrictEmployeeNameChange(std::uint8_t changed) {
    WarnIf({HERE}, TaxServiceRestricts() && changed, text::ReportNewName);
    return false;
}

std::uint8_t PSRestrictEmployeeSSNChange(std::uint8_t changed, const char* ssn) {
    WarnIf({HERE}, TaxServiceRestricts() && !IsEmptyText(ssn) && changed, text::ReportNewSSN);
    return false;
}

std::uint8_t PSRestrictEmployeeSSNNotEmpty(const char* ssn) {
    return WarnIf({HERE}, TaxServiceRestricts() && IsEmptyText(ssn), text::EnterSSN);
}

std::uint8_t PSRestrictEmployeeState(CName* employee, VxEnumerations::EmployeeTypeType type,
                                     VxEnumerations::StateType state) {
    const bool missing = employee && type != OwnerWithoutPayData && state == 0;
    return WarnIf({HERE}, TaxServiceRestrictsOrIsPending() && missing, text::ChooseEmployeeState);
}

std::uint8_t PSRestrictLocalTaxState() { return TaxServiceRestricts(); }

std::uint8_t PSRestrictStatutoryFWHStatus() { return TaxServiceRestricts(); }
