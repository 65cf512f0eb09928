#include "app/host/editchecks.h"

#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "rules/editchecks.h"
#include "rules/paycheckrules.h"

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

EditResult CheckNewDate(DateType32 date) {
    if (EditResult inSync = Check([] { return PSRestrictTokenOutOfSynch(/*countDirectDeposit=*/true); }); !inSync)
        return inSync;
    const std::int32_t code = PSRestrictPaycheckDate(NullDate, date, nullptr, /*show=*/true, /*isNew=*/true,
                                                     /*limitIsToday=*/false, /*orDirectDeposit=*/true);
    if (code >= 0) return {};
    if (code == E_FAIL) return Unreadable();
    return {EditOutcome::Refused, code, code == DATE_LATE ? "It is too late for this date. Choose a later one." : ""};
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

CheckedPayDate::CheckedPayDate(DateType32 date) : m_date(date), m_result(CheckNewDate(date)) {}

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
