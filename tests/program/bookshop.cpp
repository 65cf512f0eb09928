// The bookshop uploads its payroll in the background, as the signed-in user.
#include "app/host/localservice.h"
#include "app/host/wholefile.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

class Bookshop : public ProgramTest {
public:
    std::string Step(const Arguments& arguments) {
        const Outcome outcome = Run(arguments);
        EXPECT_EQ(outcome.code, 0) << outcome.text;
        return outcome.text;
    }
    std::size_t PaychecksAtTheService() {
        return host::LocalService(state + "/service").Holdings("100200303").paychecks.size();
    }
    std::string Tracking() { return host::ReadFile(state + "/tracking.log"); }
};

} // namespace

TEST_F(Bookshop, TheCommandUploadsTheHistoryAndANewPayrollFollows) {
    EXPECT_THAT(Step({"send", "bookshop"}), HasSubstr("./run send bookshop uploads the next batch."));
    for (std::int32_t runsLeft = 12; Tracking().find("NonDDState=HISTORICAL") == std::string::npos; --runsLeft) {
        ASSERT_GT(runsLeft, 0);
        Step({"command", "vxw:process_payroll_nondd_data", "bookshop"});
    }
    const std::size_t history = PaychecksAtTheService();
    EXPECT_GT(history, 100u);
    EXPECT_THAT(Step({"pay", "bookshop"}), HasSubstr("All is sent."));
    EXPECT_EQ(PaychecksAtTheService(), history + 4);
    EXPECT_THAT(Tracking(), HasSubstr("POST_PAYCHECK_CREATION"));
    Step({"update", "bookshop"});

    const fs::path secret = state + "/authorization";
    EXPECT_EQ(fs::status(secret).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    const std::string header = host::ReadFile(secret);
    const std::string token = header.substr(header.rfind(' ') + 1, 20);
    EXPECT_THAT(Tracking() + host::ReadFile(state + "/payroll.log") + host::ReadFile(state + "/service/service.log"),
                Not(HasSubstr(token)));
}
