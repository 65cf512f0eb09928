#pragma once
// The notification that the status of the payroll service has changed. The host redraws its menus on it.
#include "api.h"

#include <cstdint>

using PayrollSubsAction = std::int32_t; // the library always announces 0

class PAYROLL_API CNotifyPayrollSvcStatusChange {
public:
    explicit CNotifyPayrollSvcStatusChange(PayrollSubsAction action = 0) : m_action(action) {}

    PayrollSubsAction GetSubsAction() const { return m_action; }
    void SetSubsAction(PayrollSubsAction action) { m_action = action; }
    void NotifyAll() const; // the host rebuilds its own status first

    // Whether a change is waiting to be announced.
    static bool GetIsUpdateFlag() { return s_isUpdate; }
    static void SetIsUpdateFlag(bool isUpdate) { s_isUpdate = isUpdate; }
    static bool s_isUpdate;

private:
    PayrollSubsAction m_action;
};
