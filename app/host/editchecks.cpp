#include "app/host/editchecks.h"

#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "rules/editchecks.h"
#include "rules/paycheckrules.h"
#include "updates/taxtableinstall.h"

namespace host {
namespace {

EditResult Unreadable() { return {EditOutcome::Failed, E_FAIL, "The company file could not be read."}; }

template <class IsRestricted>
EditResult Check(IsRestricted isRestricted) {
    const ReadWatch reads;
    const bool restricted = isRestricted();
    if (reads.Failed()) return Unreadable();
    return restricted ? EditResult{EditOutcome::Refused, 0, ""} : EditResult();
}

// The library has explained the other codes.
std::string WhyRefused(std::int32_t code) {
    if (code == DATE_LATE) return "It is too late for this date. Choose a later one.";
    if (code != DATE_FIRST_OF_QUARTER) return "";
    return "The first payroll of a quarter needs a Yes to that question. Only paychecks that were paid in the last "
           "quarter count. If its work is still unpaid, answer Yes: the paychecks for it are of the new quarter.";
}

// With `overridden`, the user is not asked, and those objections don't count.
EditResult CheckNewDate(DateType32 date, const DateOverrides* overridden) {
    if (EditResult inSync = Check([] { return PSRestrictTokenOutOfSynch(/*countDirectDeposit=*/true); }); !inSync)
        return inSync;
    const auto isOverridden = [overridden](std::int32_t code) { return overridden && overridden->contains(code); };
    const bool limitIsToday = isOverridden(DATE_LATE); // a late date would end the check before its other rules
    const std::int32_t code = PSRestrictPaycheckDate(
        NullDate, date, nullptr, /*show=*/!overridden, /*isNew=*/true, limitIsToday, /*orDirectDeposit=*/true);
    if (code >= 0 || isOverridden(code)) return CheckTaxTable(date, /*show=*/!overridden);
    if (code == E_FAIL) return Unreadable();
    return {EditOutcome::Refused, code, WhyRefused(code)};
}

bool HasRestrictedValues(CPayrollEmployee& employee) {
    const auto isRestricted = [&](VxEnumerations::StateType state) {
        return PSRestrictEmployeeState(&employee, employee.GetEmployeeType(), state) ||
               PSRestrictExcludedStates(state) < 0;
    };
    return PSRestrictEmployeeSSNNotEmpty(employee.GetSSNStr().c_str()) || PSRestrictEmployeeAddress(employee) ||
           PSRestrictEmployeeHireReleaseDates(employee.GetHireDate(), employee.GetReleaseDate()) ||
           isRestricted(employee.GetStateLived()) || isRestricted(employee.GetStateWorked());
}

void WarnOfChanges(const CPayrollEmployee& employee) {
    const CPayrollEmployee stored(employee.GetRecNum());
    if (!stored.IsValid()) return;
    PSRestrictEmployeeNameChange(employee.GetName() != stored.GetName() || employee.GetFirst() != stored.GetFirst() ||
                                 employee.GetLast() != stored.GetLast());
    PSRestrictEmployeeSSNChange(employee.GetSSNStr() != stored.GetSSNStr(), employee.GetSSNStr().c_str());
}

bool HasUnusableTracking(const CCPayItem& item) {
    return PSRestrictW2TrackingForPayItemType(item.GetPayItemType(), item.GetW2Tracking());
}

bool HasRestrictedChanges(CCPayItem& item) {
    CCPayItem stored(item.GetRecNum());
    if (item.GetStateID() != stored.GetStateID() && PSRestrictChangePayItemStateID(&stored, false)) return true;
    return item.GetW2Tracking() != stored.GetW2Tracking() &&
           (PSRestrictPItemW2Tracking(&item) < 0 || HasUnusableTracking(item));
}

} // namespace

CheckedPayDate::CheckedPayDate(DateType32 date) : m_date(date), m_result(CheckNewDate(date, nullptr)) {}

CheckedPayDate::CheckedPayDate(DateType32 date, const DateOverrides& overridden)
    : m_date(date), m_result(CheckNewDate(date, &overridden)) {}

bool OverridePayDate(const EditResult& result, DateOverrides& overridden) {
    if (result.outcome != EditOutcome::Refused || result.code >= 0) return false;
    if (PayrollServiceCheckForUserOverride(result.code) >= 0) return overridden.insert(result.code).second;
    HandlePayrollServiceErrors(result.code);
    return false;
}

EditResult CheckTaxTable(DateType32 payDate, bool show) {
    EditResult result = Check([&] {
        bool usable = true;
        MessageReturnTag answer = 0;
        return !ValidatePaycheckDate(usable, show, payDate, answer, /*strict=*/false) || !usable;
    });
    if (result.outcome == EditOutcome::Refused && !show)
        result.reason = "Your tax table does not cover the new date. Get payroll updates first.";
    return result;
}

EditResult CheckLastPaycheck(CPaycheck& newPaycheck) {
    return Check([&] {
        return PSRestrictCreatePaycheck(newPaycheck.GetPayee(), newPaycheck.GetDate(), /*show=*/true);
    });
}

EditResult CheckEmployee(CPayrollEmployee& employee) {
    return Check([&] {
        if (HasRestrictedValues(employee)) return true;
        if (employee.IsNotNew()) WarnOfChanges(employee);
        return false;
    });
}

EditResult CheckPayItem(CCPayItem& item) {
    return Check([&] { return item.IsNotNew() ? HasRestrictedChanges(item) : HasUnusableTracking(item); });
}

} // namespace host
