#include "sync/nonddemployeesmarker.h"

#include "host/corekit/log.h"
#include "host/hostbase/clocktime.h"
#include "host/recordstore/records.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "service/payrollstatus.h"
#include "service/psids.h"
#include "sync/employeebatch.h"
#include "sync/markingsupport.h"

#include <algorithm>

namespace {

enum NonDDEmployeeType : std::uint8_t { ACTIVE = 0, INACTIVE = 1 };

const char* PreferenceOf(NonDDEmployeeType type) {
    return type == INACTIVE ? nonDDInactiveProgress : nonDDActiveProgress;
}

void Track(const std::string& message) { TrackNonDD("EMPLOYEES_MARKING", message); }

std::uint32_t GetLastMarkedEmployeePrefValue(NonDDEmployeeType type) {
    try {
        return EmployeeProgress(PreferenceOf(type));
    } catch (const std::exception&) {
        Log::Error(
            "NonDDEmployeesMarker::GetLastMarkedEmployeePrefValue Exception while fetching employee id from db pref");
        Track("Exception_GetLastMarkedEmployeePrefValue");
        return 0; // marking an employee twice is harmless
    }
}

// EmployeeAssignPSIDs skips an employee whom another user has locked. An earlier send may have given that employee an
// ID.
bool WasSkipped(const CPayrollEmployee& employee) {
    const bool current = !employee.GetIsHidden() && !VXPEmpHasBeenReleased(employee);
    return employee.GetPayrollServiceID() == 0 ||
           (current && !employee.GetToSend() && PayrollStatus::GetMarkActiveCurrentEmployees());
}

void PrepareEmployeesToBeMarked(EmployeeBatch& batch, NonDDEmployeeType type, std::uint32_t after) {
    try {
        batch.Fetch({.inactive = type == INACTIVE, .withBirthDate = false, .after = after});
    } catch (const std::exception&) {
        Log::Error("NonDDEmployeesMarker::PrepareEmployeesToBeMarked Exception while fetching employee data from "
                   "database ");
        Track("Exception_PrepareEmployeesToBeMarked");
    }
}

// Returns whether any employee was marked.
bool MarkEmployeesToSend(EmployeeBatch& batch) {
    try {
        const std::uint32_t count = batch.Mark();
        if (batch.Fetched() == 0) return false;
        Log::Trace("MarkEmployeesToSend: No of employees marked=%d", count);
        Track("NoOfEmployeesMarked=" + std::to_string(count));
        return count != 0;
    } catch (const std::exception&) {
        Log::Error("NonDDEmployeesMarker::MarkEmployeesToSend Exception while marking employee data in database ");
        Track("Exception_MarkEmployeesToSend");
        return false;
    }
}

} // namespace

NonDDEmployeesMarker::NonDDEmployeesMarker()
    : NonDDBaseEntityMarker({PAYROLL_ITEMS_MARKED}, ALL_EMPLOYEES_MARKED),
      m_markingThreshold(NonDDStateHelper::GetInstance().GetEmployeeMarkingThreshold()) {}

bool NonDDEmployeesMarker::MarkEntities() { return WereAllEmployeesMarked() || ScanAndMarkEmployeesInBatches(); }

bool NonDDEmployeesMarker::WereAllEmployeesMarked() const {
    const ReadWatch reads;
    Records<CPayrollEmployee> employees(EmployeeView, ShowInactive);
    const std::int32_t count = employees.GetTotal();
    if (reads.Failed() || std::cmp_greater(count, m_markingThreshold) || !EmployeeAssignPSIDs(false, true))
        return false;
    if (std::ranges::any_of(employees, WasSkipped) || reads.Failed()) return false;
    if (!NonDDStateHelper::GetInstance().Reset(true)) return false;
    Track("NoOfEmployeesMarked=" + std::to_string(count));
    Log::Trace("NonDDEmployeesMarker::WereAllEmployeesMarked: All Employees marked");
    return true;
}

bool NonDDEmployeesMarker::ScanAndMarkEmployeesInBatches() const {
    const ReadWatch reads;
    const std::uint32_t lastActive = GetLastMarkedEmployeePrefValue(ACTIVE);
    const NonDDEmployeeType type = lastActive == noEmployeeLeft ? INACTIVE : ACTIVE;
    const std::uint32_t after = type == ACTIVE ? lastActive : GetLastMarkedEmployeePrefValue(INACTIVE);
    if (reads.Failed()) return false;
    if (after == noEmployeeLeft) {
        Log::Trace("ScanAndMarkEmployeesInBatches: not marking any employees");
        Track("MARKING_NO_EMPLOYEES");
        return true; // the send moves the state on
    }
    EmployeeBatch batch(PreferenceOf(type), m_markingThreshold);
    PrepareEmployeesToBeMarked(batch, type, after);
    if (type == ACTIVE) Log::Trace("ScanAndMarkEmployeesInBatches: marking %d active employees", batch.Fetched());
    else Log::Trace("ScanAndMarkEmployeesInBatches: marking inactive employees");
    Track(type == ACTIVE ? "MARKING_ACTIVE_EMPLOYEES" : "MARKING_INACTIVE_EMPLOYEES");
    return MarkEmployeesToSend(batch);
}

bool NonDDEmployeesMarker::IsMarkingComplete() { return GetLastMarkedEmployeePrefValue(INACTIVE) == noEmployeeLeft; }

// Paychecks from this day on are new, the earlier ones historical. A restart takes the former start again.
bool NonDDEmployeesMarker::OnMarkingComplete() {
    if (!CompanyPreference(nonDDPaycheckStart).empty()) return true;
    const std::string former = CompanyPreference(nonDDFormerStart);
    const std::uint32_t time = SystemTimeAndTimeTConverter::timestamp(former); // 0 if it is none
    const bool isUsable = time != 0 && time <= GetVXSystemTime(); // with one ahead of the clock, nothing is marked
    const std::string start = isUsable ? former : std::string(GetVXSystemTimeString());
    return DBPreferences::SetCompanyDBPreference(nonDDPaycheckStart, start).Succeeded();
}
