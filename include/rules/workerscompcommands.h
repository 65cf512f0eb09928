#pragma once
// The commands that WorkersCompManager adds to the host's command map, besides the one for the setup wizard.
#include "api.h"
#include "host/commandhub/command.h"

#include <cstdint>

// Opens the web page of a related service. Its arguments may come from a link:
//     ap                                  the page: "IHB" health benefits, "LLP" labor law posters, "WC" insurance
//     tcode                               a path segment to append
//     utmsource, utmmedium, utmcampaign   tracking values; the last two count only with the first
//     bparams                             the options of the host's browser window
//     url                                 the address to use if the services catalogue has none
class PAYROLL_API BeyondPayrollGenericWebCommand : public VXCommand {
public:
    static constexpr char name[] = "vxw:beyond_payroll_generic_web";

    BeyondPayrollGenericWebCommand() : VXCommand(name, "Launch the labor law poster and health benefit webpage") {}
    std::int32_t Execute(const CArguments& arguments, const VXCommandMap*) const override;
    bool IsExecutableFromModalState(const CArguments&, const VXCommandMap*) const override { return true; }
};

// Opens the host's summary report. Two menus offer it, under different conditions.
class PAYROLL_API WorkersCompSummaryMenuCommand : public VXCommand {
public:
    std::int32_t Execute(const CArguments&, const VXCommandMap*) const override;

protected:
    WorkersCompSummaryMenuCommand(const char* fullName, const char* constrictor)
        : VXCommand(fullName, "", "", "", "", constrictor, "") {}
};

class PAYROLL_API WorkersCompSummaryReportEmpCommand : public WorkersCompSummaryMenuCommand {
public:
    static constexpr char name[] = "vxw:workers_comp_summary_menu_emp";
    explicit WorkersCompSummaryReportEmpCommand(const char* constrictor)
        : WorkersCompSummaryMenuCommand(name, constrictor) {}
};

class PAYROLL_API WorkersCompSummaryReportRptCommand : public WorkersCompSummaryMenuCommand {
public:
    static constexpr char name[] = "vxw:workers_comp_summary_menu_rpt";
    explicit WorkersCompSummaryReportRptCommand(const char* constrictor)
        : WorkersCompSummaryMenuCommand(name, constrictor) {}
};
