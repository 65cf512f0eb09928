#pragma once
// Finds out whether paychecks are waiting to be sent for usage reporting, and since when.
#include "api.h"
#include "host/corekit/status.h"
#include "service/behaviours.h"

class ClassicPayrollService;

namespace EmployeeManagement {

// The attributes of the status that FindOldestUnsentData returns.
inline constexpr const char* unsentDataExistsAttribute = "unsentDataExists";     // a bool
inline constexpr const char* oldestPaycheckDateAttribute = "oldestPaycheckDate"; // a DateType32, if there is one

// A validator is created for one check.
class PAYROLL_API UsageReportingValidator {
public:
    UsageReportingValidator();

    // Looks for the oldest waiting paycheck among those created since the reporting began. Returns Done with the
    // attributes above, NoActionRequired for a company that reports no usage, or a failure.
    Util::Status FindOldestUnsentData();

private:
    SubscriptionDrivenBehaviors m_subscriptionBehaviors;
    const ClassicPayrollService* m_pServiceRecord; // the cached one
};

} // namespace EmployeeManagement
