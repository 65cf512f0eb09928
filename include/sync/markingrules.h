#pragma once
// How paychecks are marked for the payroll service: what the marking handlers share. A handler decides whether a
// paycheck is sent with the next upload; there is one for each reason to send paychecks. It changes the transaction
// that it is given, whose owner saves it.
#include "api.h"
#include "host/corekit/status.h"
#include "host/hostbase/dates.h"
#include "host/wagecalc/payrolltransaction.h"

#include <cstdint>
#include <memory>

class CPayrollEmployee;
class ClassicPayrollService;
enum class RecordChange : std::uint8_t;

namespace EmployeeManagement {

// A handler returns Done, NothingToDo, NoActionRequired (the service doesn't ask for the paycheck) or a failure.
class PAYROLL_API IPaycheckMarkingHandler {
public:
    virtual ~IPaycheckMarkingHandler() = default;
    virtual Util::Status ProcessSavedPaycheck(IPayrollTransaction& paycheck) = 0; // new, edited or voided
    virtual Util::Status ProcessDeletedPaycheck(IPayrollTransaction& paycheck) = 0;
};

class IPayrollSubscription {
public:
    virtual ~IPayrollSubscription() = default;
    virtual DateType32 GetUsageDataSubscriptionActivationDate() const = 0;
};

class PayrollSubscription : public IPayrollSubscription {
public:
    explicit PayrollSubscription(const ClassicPayrollService* record) : m_pServiceRecord(record) {}
    DateType32 GetUsageDataSubscriptionActivationDate() const override; // zero without a record

private:
    const ClassicPayrollService* m_pServiceRecord; // the cached one
};

class IPreferencesDrivenBehaviors {
public:
    virtual ~IPreferencesDrivenBehaviors() = default;
    virtual bool IsOnlinePayrollServiceInfoReset() const = 0;
};

class PreferencesDrivenBehaviors : public IPreferencesDrivenBehaviors {
public:
    bool IsOnlinePayrollServiceInfoReset() const override;
};

} // namespace EmployeeManagement

std::unique_ptr<EmployeeManagement::IPayrollSubscription> CreatePayrollSubscription();

// --- rules of all handlers

bool IsNewPaycheck(const EmployeeManagement::IPayrollTransaction& paycheck);    // to the service
bool IsKnownToService(const EmployeeManagement::IPayrollTransaction& paycheck); // or may be, after a lost reply
bool IsVoidOrBeingVoided(const EmployeeManagement::IPayrollTransaction& paycheck);
// A direct deposit that the service has not acknowledged. Marked, it would be sent as new and be paid.
bool IsUnacknowledgedDeposit(const EmployeeManagement::IPayrollTransaction& paycheck);

// Whether the date is recent enough for an upload.
bool IsWithinUploadedYears(DateType32 date);

// Assigns an ID to a paycheck that is no draft and has none. Returns false if it needs one and none is available.
bool AssignPaycheckServiceID(EmployeeManagement::IPayrollTransaction& paycheck,
                             EmployeeManagement::IPayrollServerPreferences& preferences);

// Gives the employee a service ID if there is none, and with `toSend` sets the send mark.
RecordChange MarkEmployee(CPayrollEmployee& employee, bool toSend);
