#pragma once
// The notification that the status of the payroll service has changed. The host redraws its menus on it.
#include "api.h"

#include <cstdint>

class PAYROLL_API CNotifyPayrollSvcStatusChange {
public:
    explicit CNotifyPayrollSvcStatusChange(std::int32_t action = 0) : m_action(action) {}

    std::int32_t GetAction() const { return m_action; }
    void NotifyAll() const; // the host rebuilds its own status first

    // Whether a change is waiting to be announced.
    static bool GetIsUpdateFlag() { return s_isUpdate; }
    static void SetIsUpdateFlag(bool isUpdate) { s_isUpdate = isUpdate; }
    static bool s_isUpdate;

private:
    std::int32_t m_action;
};
