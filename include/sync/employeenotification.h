#pragma once
// The notification that a transaction has changed an employee's record. The host sends it.
#include "api.h"
#include "host/hostbase/notify.h"

class CAbstractEdListElement;

class PAYROLL_API CNotifyEmployeeUpdatedByTxn {
public:
    explicit CNotifyEmployeeUpdatedByTxn(const CAbstractEdListElement* employee) : m_employee(employee) {}

    const CAbstractEdListElement* GetEmployee() const { return m_employee; } // valid during the notification
    void NotifyAll() const { CNotify<CNotifyEmployeeUpdatedByTxn>::NotifyAll(this); }

private:
    const CAbstractEdListElement* m_employee;
};
