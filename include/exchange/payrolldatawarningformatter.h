#pragma once
// What the Send Center shows in place of the confirmation when the payroll service responds with a warning.
#include "exchange/summarytextformatter.h"

class OEWarning;

class PAYROLL_API PayrollDataWarningResponseFormatter : public CWendraDataFormatter {
public:
    using CWendraDataFormatter::CWendraDataFormatter; // with a PayrollDataWarningResponseSummary

    // These return the warning's body and title for the item ServerWarning at index 0, otherwise "".
    std::string GetResponseDetail(std::int32_t item, std::int32_t index) override;
    std::string GetResponseSummary(std::int32_t item, std::int32_t index) override;

private:
    const OEWarning* WarningOf(std::int32_t item, std::int32_t index) const;
};
