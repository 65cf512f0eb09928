// ./run get-updates FOLDER
#include "app/host/channels.h"
#include "app/host/localservice.h"
#include "app/host/wholefile.h"
#include "tests/program/program.h"

namespace {

class UpdateDisk : public ProgramTest {
public:
    void Expect(const Outcome& run, std::int32_t code, const Arguments& parts) const {
        EXPECT_EQ(run.code, code) << run.text;
        for (const std::string& part : parts) EXPECT_TRUE(run.Has(part)) << part << " is missing in\n" << run.text;
    }

    const std::string install = "form 32630\nInstall\n";
};

TEST_F(UpdateDisk, OfTheLocalServiceIsInstalledAfterTheConfirmationAndAgain) {
    const Arguments step{"get-updates", state + "/service/update-disk"};
    Expect(Run(step), 1, {"Nothing was installed.", "Tax table 22450 stays in use."});
    Expect(Pipe(step, install + "box 73\n"), 0,
           {"Your payroll was updated.", "It has the rates and limits of the shipped table.",
            "Tax table 22451 is installed."});
    Expect(Pipe(step, install + "box 74\n", "https://localhost:1/"), 0, {"Your payroll is up to date."});
    Expect(Run({"get-updates", state + "/nowhere"}), 2, {"neither an example company nor a folder"});
    Expect(Run({"get-updates", state}), 2, {"is no update disk"});
    Expect(Run({"reset"}), 0, {});
    EXPECT_FALSE(std::filesystem::exists(step[1]));
}

TEST_F(UpdateDisk, ThatIsOlderCanBeInstalledAndOneThatIsDamagedCannot) {
    const std::string disk = state + "/old disk";
    {
        host::LocalService service(state + "/service");
        host::Channels(service).WriteDisk(disk, 22449);
    }
    const Arguments step{"get-updates", disk, "garage"};
    host::ReplaceFile(disk + "/NewInfo.html", "<p>News of last year</p>");
    Expect(
        Pipe(step, "form 32640\npress 101\n" + install + "box 73\n"), 0,
        {"News of last year", "older than your tax table", "Tax table 22449 is installed.", "older than table 22450"});

    std::filesystem::remove(disk + "/NewInfo.html");
    std::filesystem::resize_file(disk + "/Payroll/PAYRL[22449].vxc", 900);
    Expect(Pipe(step, install + "box 10200/0\nClose\n"), 1,
           {"was not installed", "is damaged", "Tax table 22449 stays in use."});
    std::filesystem::resize_file(disk + "/update3.dat", 90);
    Expect(Run(step), 1, {"The update file cannot be read.", "Nothing was installed."});
    Expect(Run({"get-updates"}), 0, {"Tax table 22451 is installed."});
}

TEST_F(UpdateDisk, ItsPageRunsNoCommand) {
    const std::string disk = state + "/service/update-disk";
    std::filesystem::create_directories(disk);
    host::ReplaceFile(disk + "/NewInfo.html", "<a href=\"vxw:update_service\">More news</a>");
    const Outcome run = Pipe({"get-updates", disk}, "form 32640\npress 101\npage\n1\n");
    Expect(run, 1, {"This link cannot be followed"});
    EXPECT_FALSE(run.Has("Payroll Run Summary")) << run.text;
}

TEST_F(UpdateDisk, TheCopyOfAKilledInstallIsNotImportedInPlaceOfADamagedPackage) {
    const std::string disk = state + "/disk";
    ASSERT_EQ(Run({"status"}).code, 0);
    {
        host::LocalService service(state + "/service");
        host::Channels(service).WriteDisk(disk, 22452);
        host::ReplaceFile(state + "/application/PAYRL[22449].vxc", host::Channels(service).PayrollPackage(22449));
    }
    host::ReplaceFile(disk + "/Payroll/PAYRL[22452].vxc", "damaged");
    Expect(Pipe({"get-updates", disk}, install + "box 10200/0\nClose\n"), 1, {"Tax table 22450 stays in use."});
}

} // namespace
