#pragma once
// Keeps the host's menu for vendor direct deposit in step with the company's status.
#include "api.h"

#include <cstdint>

class StateReset;

class PAYROLL_API CDirectDepositConstrictorManager {
public:
    static CDirectDepositConstrictorManager* GetInstance();
    static void Release() {} // the instance lives as long as the library

    std::uint8_t SetConstrictors(); // once the menus exist; always returns 0
    void UpdateConstrictorStatus(); // after a company file was opened or closed, or its service has changed

private:
    CDirectDepositConstrictorManager();
    ~CDirectDepositConstrictorManager() = default;

    static const StateReset m_stateReset;
    std::uint32_t m_id = 0;
    const char* m_name = "SendDirectDepositForVendorAllowed";
};
