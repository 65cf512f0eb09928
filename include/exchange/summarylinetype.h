#pragma once
// The lines in which the Send Center sums up what a payroll data request sends.
#include <cstdint>

enum SummaryLineType : std::int32_t {
    SummaryLinePaychecks = 0,
    SummaryLineTaxes = 1,
    SummaryLineDirectDeposit = 2,
    SummaryLineFunds = 3,
    SummaryLinePayrollData = 4,
    SummaryLineTaxAdjustments = 5,
    SummaryLineVendorPayments = 6,
    SummaryLineCloud = 7,
    SummaryLineCloudChanges = 8,
    SummaryLineMessage = 9,
};
