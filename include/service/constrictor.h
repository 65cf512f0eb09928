#pragma once
// Keeps the host's menu for vendor direct deposit in step with the company's status.
#include "api.h"

#include <cstdint>

class StateReset;

class PAYROLL_API CDirectDepositConstrictorManager {
public:
    static CDirectDepositConstrictorManager* GetInstance();

    std::uint8_t SetConstrictors(); // once the menus exist; always returns 0
    void UpdateConstrictorStatus(); // after a company file was opened or closed, or its service has changed

private:
    CDirectDepositConstrictorManager();

    static const StateReset m_stateReset;
    std::uint32_t m_id = 0;
    const char* m_name = "SendDirectDepositForVendorAllowed";
};
