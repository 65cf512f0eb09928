// ./run get-updates, and a change of the company's plan.
#include "app/example/services.h"
#include "app/host/localservice.h"
#include "app/host/staff.h"
#include "app/host/wholefile.h"
#include "host/windows/descriptor.h"
#include "tests/program/program.h"

#include <sys/file.h>

namespace {

class GetUpdates : public ProgramTest {
public:
    static constexpr char pageOfNewTable[] = "It has the rates and limits of the shipped table.";

    std::string File(const std::string& name) const { return host::ReadFile(state + "/application/" + name); }
    bool Holds(const std::string& name, const std::string& part) const { return File(name).find(part) != part.npos; }

    void SetPlan(std::int32_t subtype) const {
        host::LocalService service(state + "/service");
        host::Staff(service, example::bakerySubscription.userId).SetPlan(subtype);
    }

    void ExpectNewTable(const Arguments& step = {"get-updates"}) const {
        const Outcome run = Run(step);
        EXPECT_EQ(run.code, 0) << run.text;
        EXPECT_TRUE(run.Has("Your payroll was updated.") && run.Has(pageOfNewTable) &&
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
    EXPECT_TRUE(again.Has("Your payroll is up to date.") && !again.Has(pageOfNewTable)) << again.text;
    EXPECT_EQ(Run({"get-updates"}, "https://localhost:1/").code, 1); // it asks every time
    EXPECT_TRUE(Run({"get-updates", "florist"}).Has("no payroll service"));
}

TEST_F(GetUpdates, InstallsTheTableThatASendHasDownloaded) {
    ASSERT_EQ(Run({"send"}).code, 0);
    EXPECT_TRUE(Holds("Components/Payroll/Staging/TaxTable.ini", "Version=22451"));
    EXPECT_TRUE(Holds("Components/Payroll/TaxTable.ini", "Version=22450"));
    ExpectNewTable();
}

TEST_F(GetUpdates, FetchesThePackageAgainWhenItsFilesWereChanged) {
    const std::string folder = state + "/application/Components/Payroll/";
    ASSERT_EQ(Run({"send"}).code, 0);
    std::string staged = File("Components/Payroll/Staging/TaxTable.ini");
    host::ReplaceFile(folder + "Staging/TaxTable.ini", staged.replace(staged.find("6.2%"), 1, "9"));
    ExpectNewTable();
    EXPECT_FALSE(Holds("Components/Payroll/TaxTable.ini", "9.2%"));

    host::ReplaceFile(folder + "TaxTable.ini", staged); // sound, and of the newest version
    ExpectNewTable();
    EXPECT_FALSE(Holds("Components/Payroll/TaxTable.ini", "9.2%"));

    for (const char* file : {"TaxTable.ini", "PAYSTAT.DAT"}) std::filesystem::remove(folder + file);
    ExpectNewTable(); // the shipped files have taken their place

    host::ReplaceFile(folder + "TaxTable.ini", "damaged");
    host::ReplaceFile(folder + "PAYSTAT.DAT", "[DATVersion]\nVersion=34\n");
    ExpectNewTable();
}

TEST_F(GetUpdates, ADamagedTableStopsThePayrollUntilTheUpdate) {
    ASSERT_EQ(Run({"send"}).code, 0);
    host::ReplaceFile(state + "/application/Components/Payroll/TaxTable.ini", "damaged");
    const Outcome refused = Run({"pay"});
    EXPECT_TRUE(refused.code == 1 && refused.Has("Get payroll updates") && refused.Has("No paycheck was written"))
        << refused.text;
    ExpectNewTable();
    EXPECT_EQ(Run({"pay"}).code, 0);
}

// Such a company gets no updates.
TEST_F(GetUpdates, ACompanyWithoutAServiceGetsTheShippedTableInPlaceOfADamagedOne) {
    ASSERT_EQ(Run({"show", "florist"}).code, 0);
    const std::string table = state + "/application/Components/Payroll/TaxTable.ini";
    host::ReplaceFile(table, "damaged");
    const Outcome refused = Run({"checkup", "florist"});
    EXPECT_TRUE(refused.code == 1 && refused.Has("Delete " + table)) << refused.text;
    std::filesystem::remove(table);
    EXPECT_EQ(Run({"checkup", "florist"}).code, 0);
}

TEST_F(GetUpdates, SeesTheTableThatAnotherStepInstalledWhileItWaited) {
    const std::string table = "Components/Payroll/TaxTable.ini";
    ASSERT_EQ(Run({"status"}).code, 0);
    const std::string older = File(table);
    ExpectNewTable();
    SecondTerminal waiting(state);
    {
        const Descriptor turn((state + "/service.lock").c_str(), O_RDWR);
        ASSERT_EQ(flock(turn.Number(), LOCK_EX), 0);
        waiting.Start({"get-updates"});
        ASSERT_TRUE(waiting.Shows("This one waits")) << waiting.shown;
        host::ReplaceFile(state + "/application/" + table, older);
    }
    EXPECT_EQ(waiting.End(), 0) << waiting.shown;
    EXPECT_TRUE(Holds(table, "Version=22451"));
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
