// What somebody who lacks the PIN can do to a company through its account at the service.
#include "tests/localservice/company.h"
#include "tests/program/program.h"

namespace {

TEST_F(ProgramTest, APaycheckPlantedWithoutThePinIsNotBookedAndBlocksNothing) {
    const std::string bakeryId = "100200301";
    ASSERT_EQ(Run({"send"}).code, 0);
    {
        const LocalService service(state + "/service");
        Company stranger(service, bakeryId);
        stranger.pin = "^@~*";
        stranger.token = std::to_string(service.Holdings(bakeryId).token);
        auto* const run = new OEPayrollRun;
        run->SetDatePayChecks(sample::Day(30));
        run->AppendPayCheck(Paycheck(7, 1));
        auto* const data = new OEPayrollRq;
        data->AppendPayrollRun(run);
        stranger.SendData(data);
        ASSERT_EQ(service.Holdings(bakeryId).next.paycheck, 8);
    }
    const Outcome paid = Run({"pay"});
    EXPECT_EQ(paid.code, 0) << paid.text;
    EXPECT_TRUE(paid.Has("All is sent."));
    EXPECT_TRUE(paid.Has("paychecks                          12\n")) << "the planted one is not the company's";
    EXPECT_TRUE(paid.Has("added without a PIN      people 0, payroll items 0, paychecks 1\n")) << paid.text;
}

} // namespace
