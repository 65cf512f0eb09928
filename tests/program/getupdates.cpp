// ./run get-updates, and a change of the company's plan.
#include "app/example/services.h"
#include "app/host/localservice.h"
#include "app/host/staff.h"
#include "app/host/wholefile.h"
#include "tests/program/program.h"

namespace {

class GetUpdates : public ProgramTest {
public:
    std::string File(const std::string& name) const { return host::ReadFile(state + "/application/" + name); }
    bool Holds(const std::string& name, const std::string& part) const { return File(name).find(part) != part.npos; }

    void SetPlan(std::int32_t subtype) const {
        host::LocalService service(state + "/service");
        host::Staff(service, example::bakerySubscription.userId).SetPlan(subtype);
    }

    void ExpectNewTable(const Arguments& step = {"get-updates"}) const {
        const Outcome run = Run(step);
        EXPECT_EQ(run.code, 0) << run.text;
        EXPECT_TRUE(run.Has("Your payroll was updated.") && run.Has("No tax rate and no wage limit has changed.") &&
                    run.Has("Tax table 22451 is installed."))
            << run.text;
    }
};

TEST_F(GetUpdates, FailsWhileTheServiceIsDownThenInstallsTheTableOnce) {
    const Outcome down = Run({"get-updates"}, "https://localhost:1/");
    EXPECT_EQ(down.code, 1);
    EXPECT_TRUE(down.Has("cannot connect to the update service") && down.Has("Tax table 22450 stays in use."))
        << down.text;
    ExpectNewTable();
    const Outcome again = Run({"get-updates", "bookshop"});
    EXPECT_EQ(again.code, 0);
    EXPECT_TRUE(again.Has("Your payroll is up to date.") && !again.Has("No tax rate")) << again.text;
    EXPECT_EQ(Run({"get-updates"}, "https://localhost:1/").code, 1); // it asks every time
    EXPECT_TRUE(Run({"get-updates", "florist"}).Has("no payroll service"));
}

TEST_F(GetUpdates, InstallsTheTableThatASendHasDownloaded) {
    ASSERT_EQ(Run({"send"}).code, 0);
    EXPECT_TRUE(Holds("Components/Payroll/Staging/TaxTable.ini", "Version=22451"));
    EXPECT_TRUE(Holds("Components/Payroll/TaxTable.ini", "Version=22450"));
    ExpectNewTable();
}

TEST_F(GetUpdates, DownloadsADamagedTableAgain) {
    ASSERT_EQ(Run({"send"}).code, 0);
    std::filesystem::resize_file(state + "/application/Components/Payroll/Staging/TaxTable.ini", 900);
    const Outcome failed = Run({"get-updates"});
    EXPECT_EQ(failed.code, 1);
    EXPECT_TRUE(failed.Has("could not be installed") && failed.Has("Tax table 22450 stays in use.")) << failed.text;
    ExpectNewTable();
}

TEST_F(GetUpdates, ANewPlanFromTheServiceBringsStateFormsAndWorkersComp) {
    ASSERT_EQ(Run({"send"}).code, 0);
    SetPlan(1);
    ASSERT_EQ(Run({"update"}).code, 0);
    host::ReplaceFile(state + "/application/Channels.ini", "");
    Sql("UPDATE preferences SET WcExcludeOvertimePremium = 0");
    SetPlan(3);
    const Outcome run = Run({"update"});
    ASSERT_EQ(run.code, 0) << run.text;
    EXPECT_TRUE(Holds("Channels.ini", "[stateforms]")) << File("Channels.ini");
    EXPECT_EQ(Sql("SELECT WcExcludeOvertimePremium FROM preferences"), Arguments{"1"});
}

TEST_F(GetUpdates, APlanWithUsageReportingUpdatesOnceWhenTheCompanyOpensAndTheServiceRunsForIt) {
    ASSERT_EQ(Run({"send"}).code, 0);
    SetPlan(2);
    ASSERT_EQ(Run({"update"}).code, 0);
    const Outcome down = Run({"status"}, "https://localhost:1/");
    EXPECT_TRUE(down.Has("cannot connect to the update service")) << down.text;
    const Outcome first = Run({"status"});
    EXPECT_TRUE(first.code == 0 && first.Has("Your payroll was updated.")) << first.text;
    const Outcome second = Run({"status"});
    EXPECT_TRUE(second.code == 0 && !second.Has("Your payroll")) << second.text;
}

} // namespace
