#pragma once
// Marks paychecks of companies whose payroll data goes to the provider's cloud with the regular upload.
#include "foundation/deletedlogs.h"
#include "host/corekit/status.h"
#include "host/hostbase/dates.h"
#include "service/behaviours.h"
#include "sync/markingrules.h"

#include <memory>

namespace EmployeeManagement {

// A handler is created for one operation.
class CloudMarkingHandler : public IPaycheckMarkingHandler {
public:
    // With `markAlways` paychecks are marked even if the service doesn't require it. That also applies, without the
    // flag, to companies that are not eligible for the sync without direct deposit.
    CloudMarkingHandler(std::unique_ptr<ISubscriptionDrivenBehaviors> behaviors,
                        std::unique_ptr<IPayrollServerPreferences> preferences,
                        std::unique_ptr<IDeletedItemsLog> deletedItems,
                        std::unique_ptr<IPreferencesDrivenBehaviors> preferenceBehaviors, bool markAlways);

    Util::Status ProcessSavedPaycheck(IPayrollTransaction& paycheck) override;
    Util::Status ProcessDeletedPaycheck(IPayrollTransaction& paycheck) override;
    virtual Util::Status UnmarkSavedPaycheck(IPayrollTransaction& paycheck); // the paycheck will not be sent

private:
    bool MustTrack() const;
    Util::Status ProcessNewPaycheck(IPayrollTransaction& paycheck);
    Util::Status ProcessExistingPaycheck(IPayrollTransaction& paycheck);
    Util::Status ProcessPaycheckAsMod(IPayrollTransaction& paycheck);
    Util::Status ProcessVoidedPaycheck(IPayrollTransaction& paycheck);

    std::unique_ptr<ISubscriptionDrivenBehaviors> m_subscriptionBehaviors;
    std::unique_ptr<IPayrollServerPreferences> m_serverPreferences;
    std::unique_ptr<IDeletedItemsLog> m_deletedItemsLog;
    std::unique_ptr<IPreferencesDrivenBehaviors> m_preferencesBehaviors;
    bool m_markAlways;
};

std::unique_ptr<CloudMarkingHandler> CreateCloudMarkingHandler(bool markAlways);

} // namespace EmployeeManagement
