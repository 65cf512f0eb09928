#pragma once
// Marks paychecks of companies that report their payroll usage to the service: those of the last year, from the day on
// which the reporting began, and the earlier ones that the service has. Also assigns service IDs to employees.
#include "api.h"
#include "foundation/deletedlogs.h"
#include "host/corekit/log.h"
#include "host/corekit/status.h"
#include "host/hostbase/dates.h"
#include "service/behaviours.h"
#include "sync/markingrules.h"

#include <cstdint>
#include <memory>

namespace EmployeeManagement {

class PAYROLL_API IPaycheckMarkingProgressUpdater {
public:
    virtual ~IPaycheckMarkingProgressUpdater() = default;
    virtual void UpdateProgress(std::uint32_t processed) = 0; // after each paycheck
};

// A handler is created for one operation.
class PAYROLL_API UsageReportingPaycheckMarkingHandler : public IPaycheckMarkingHandler {
public:
    UsageReportingPaycheckMarkingHandler(std::unique_ptr<IPayrollSubscription> subscription,
                                         std::unique_ptr<ISubscriptionDrivenBehaviors> behaviors,
                                         std::unique_ptr<IDeletedItemsLog> deletedItems,
                                         std::unique_ptr<IPayrollServerPreferences> preferences, DateType32 today);

    // These two also return IllegalActivationDate.
    Util::Status ProcessSavedPaycheck(IPayrollTransaction& paycheck) override;
    Util::Status ProcessDeletedPaycheck(IPayrollTransaction& paycheck) override;

    // These two concern the stored paychecks of the reported time that were never marked. The count is 0 also when the
    // query fails. The scan continues after a paycheck that fails, and leaves direct deposits unmarked. Its status has
    // the attributes "paychecksUpdated" and, after failures, "updatingErrors". `updater` may be null.
    std::uint32_t GetNumberOfPaychecksToMark();
    Util::Status ScanAndMarkAllPaychecks(IPaycheckMarkingProgressUpdater* updater);

    // Gives every employee an ID, and marks those to send who have paychecks to send. The message names the employees
    // who could not be written. A failed read is a failure too.
    Util::Status ScanAndUpdateAllEmployeePSIDS();

protected:
    Util::Status ProcessNewPaycheck(IPayrollTransaction& paycheck);
    Util::Status ProcessEditedPaycheck(IPayrollTransaction& paycheck);
    Util::Status ProcessVoidedPaycheck(IPayrollTransaction& paycheck);
    bool PaycheckDateConformsToRules(DateType32 date) const;
    Util::Status MarkPaycheck(std::uint32_t record); // NothingToDo for one that is passed over
    Util::Status ScanAndMarkEmployee(CPayrollEmployee& employee, bool toSend);

private:
    bool IsReported(const IPayrollTransaction& paycheck) const;
    struct Lines; // the log lines for a new or an edited paycheck
    Util::Status MarkWithinReportedTime(IPayrollTransaction& paycheck, const Lines& lines, Log::Place place = {});

    std::unique_ptr<IPayrollSubscription> m_pSubscription;
    std::unique_ptr<ISubscriptionDrivenBehaviors> m_pSubscriptionBehaviors;
    std::unique_ptr<IDeletedItemsLog> m_pDeletedItemsLog;
    std::unique_ptr<IPayrollServerPreferences> m_pServerPreferences;
    DateType32 m_today;
};

PAYROLL_API std::unique_ptr<UsageReportingPaycheckMarkingHandler> CreateUsageReportingPaycheckMarkingHandler();

} // namespace EmployeeManagement
