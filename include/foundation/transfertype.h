#pragma once
// The kind of an exchange with the payroll service.
#include <cstdint>

enum PayrollServiceTransferType : std::int32_t {
    DefaultTransfer = 0,
    DirectDepositTransfer = 1,
    OstrelTransfer = 2,
    BalanceFileTransfer = 3,
    CloudTransfer = 4,
    BackgroundTransfer = 5, // usage data and background sends
    PinCheckTransfer = 6,   // signs on and nothing else
};
