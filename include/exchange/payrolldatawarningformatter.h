#pragma once
// What the Send Center shows in place of the confirmation when the payroll service has answered with a warning.
#include "exchange/summarytextformatter.h"

class OEWarning;

class PAYROLL_API PayrollDataWarningResponseFormatter : public CWendraDataFormatter {
public:
    // Its body and its title, for item ServerWarning with index 0; "" for all others.
    std::string GetResponseDetail(std::int32_t item, std::int32_t index) override;
    std::string GetResponseSummary(std::int32_t item, std::int32_t index) override;

private:
    const OEWarning* WarningOf(std::int32_t item, std::int32_t index) const;
};
