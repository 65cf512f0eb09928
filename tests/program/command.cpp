// The step "command", and the tracking lines that the program keeps.
#include "tests/program/program.h"

#include <gmock/gmock.h>

#include <iterator>

namespace {

namespace fs = std::filesystem;
using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

using CommandStep = ProgramTest;

TEST_F(CommandStep, PrintsTheResult) {
    struct Case {
        Arguments arguments;
        std::int32_t code;
        const char* text;
    };
    const Case cases[] = {
        {{"command", "process_payroll_usage_data", "sendUsageData=true", "garage"}, 0, "_data succeeded with result 0"},
        {{"command", "vxw:payroll_post_send_result", "ResultCode=0", "garage"}, 0, "succeeded with result 1"},
        {{"command", "vxw:payroll_post_send_result", "ResultCode=1", "garage"}, 0, "succeeded with result 0"},
        {{"command", "vxw:send_payroll_balance_file", "garage"}, 1, "failed with result 0x80004005"},
        {{"command", "vxbrowser", "url=https://localhost:1/", "garage"}, 1, "its page could not be shown"},
        {{"command", "employee_domain", "context=DashboardPayEmp", "garage"}, 0, "Tomas Berg"},
        {{"command", "backuponly_wizard", "garage"}, 0, "is backed up as"},
        {{"command", "vxw:nothing", "garage"}, 2, "There is no command \"vxw:nothing\"."},
        {{"command", "vxw:vxhelp", "garag"}, 2, "\"garag\" is neither"},
        {{"command", "garage"}, 2, "command needs a name"},
    };
    for (const Case& one : cases) {
        const Outcome outcome = Run(one.arguments);
        EXPECT_EQ(outcome.code, one.code) << one.text;
        EXPECT_THAT(outcome.text, HasSubstr(one.text));
    }
}

TEST_F(CommandStep, UpdateServiceSendsThePayrollAndLeavesItsPerformanceLines) {
    Run({"show"});
    std::ofstream(state + "/application/Components/Payroll/PAYSTAT.DAT", std::ios::app)
        << "\n[PayrollPerformance]\nEnablePerformanceMonitor=1\n";
    const Outcome sent = Run({"command", "vxw:update_service"});
    EXPECT_EQ(sent.code, 0);
    EXPECT_THAT(sent.text, EndsWith("All is sent.\nvxw:update_service succeeded with result 0.\n"));

    const std::string path = state + "/tracking.log";
    EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    std::ifstream file(path);
    const std::string lines(std::istreambuf_iterator<char>(file), {});
    for (const char* figure : {"numberOfPendingEmployees_Ofx=8, ", "noOfDeletedPayChecks_Ofx=0, ",
                               "isDisasterRecovery_Ofx=0, ", "SendToHalvernReturnValue=TRUE, ", "totalEmployees=8, "}) {
        EXPECT_THAT(lines, HasSubstr(figure));
    }
    for (const std::string step : {"OpeningSendCenter_Ofx", "SendPaychecktoPSP_Ofx", "GetResponseFromServer_Ofx_2",
                                   "AddingEmployeesInfo_Ofx", "AddingOfPayrollRun_Ofx", "AddingOfDisburseAdvice_Ofx"}) {
        EXPECT_THAT(lines, ContainsRegex("DataType=CompanyPerfData, [^\n]*" + step + "(_1)?=[0-9.e-]*[1-9]"));
    }
    EXPECT_THAT(lines, Not(HasSubstr(Pin())));

    EXPECT_EQ(Run({"reset"}).code, 0);
    EXPECT_FALSE(fs::exists(path));
}

} // namespace
