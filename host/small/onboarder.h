#pragma once
// The interface of the payroll setup interview, a library that is loaded at run time and may be missing. Tests put its
// entry points into the LibraryTable.
//
// A result text is ["ERROR:" or "COMMAND:"] text [one separator, "PAYROLLTRACK:", name=value pairs]. Whoever receives a
// BSTR through a pointer frees it.
#include "host/corekit/tstring.h"
#include "host/windows/results.h"

#include <cstdint>

#pragma GCC visibility push(default)

// The numeric results are 0 for success.
class PayrollSetupIface {
public:
    using eSessionType = std::int32_t; // the interview defines the values

    virtual bool IsSessionSupported(eSessionType kind) = 0;
    virtual std::int32_t GetCurrentSessionType(eSessionType* kind) = 0;
    virtual std::int32_t Initialize(eSessionType kind) = 0;
    virtual std::int32_t GetAvailablePanelFlows(BSTR* flows) = 0; // a text that contains their names
    virtual std::int32_t RunPanelFlow(BSTR flow, BSTR* result) = 0;
    virtual std::int32_t ForceSessionType(eSessionType kind, std::int32_t value) = 0;
    virtual bool IsSessionForced() = 0;

protected:
    ~PayrollSetupIface() = default; // the interview's object is given back with ReleasePayrollSetup
};

// The library's name and the signatures of its entry points.
namespace onboarder {
inline constexpr char library[] = "Components\\Payroll\\Setup\\onboarder.dll";
using LaunchManagedApp = std::int32_t(Util::TString application, Util::TString launchOptions, BSTR* result);
using GetNewPayrollSetup = std::int32_t(PayrollSetupIface** interview);
using ReleasePayrollSetup = std::int32_t(PayrollSetupIface* interview);
} // namespace onboarder

#pragma GCC visibility pop
