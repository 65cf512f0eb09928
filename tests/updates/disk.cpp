// Updates from a disk that the local service has written.
#include "app/host/channels.h"
#include "app/host/localservice.h"
#include "app/host/wholefile.h"
#include "host/commandhub/runner.h"
#include "host/corekit/files.h"
#include "host/hostbase/working.h"
#include "host/hostshell/delivery.h"
#include "host/hostshell/deliverymanager.h"
#include "host/hostshell/permissions.h"
#include "host/wagecalc/installers.h"
#include "host/windows/clock.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"
#include "host/windows/screen.h"
#include "resources/forms.h"
#include "resources/messages.h"
#include "resources/texts/files.h"
#include "resources/texts/updateresults.h"
#include "resources/texts/warnings.h"
#include "tests/updates/updatetest.h"
#include "updates/disksettings.h"
#include "updates/diskupdate.h"
#include "updates/updatedescription.h"
#include "updates/updatedialog.h"
#include "updates/updatedigest.h"

#include <random>

namespace {

namespace fs = std::filesystem;
using Entries = std::vector<std::int32_t>;

constexpr char packageName[] = "PAYRL[22451].vxc";
constexpr std::int32_t failure = text::DiskUpdateFailed.entry;
constexpr std::int32_t updated = message::UpdatedFromDisk.number;
constexpr std::int32_t nothingNew = message::NothingNewOnDisk.number;

std::string Channel(const std::string& file = packageName, const std::string& alias = "_PAYROLL",
                    const std::string& more = "<Version>22451</Version>") {
    return "<Channel><Name>Taxes</Name><Alias>" + alias + "</Alias><File>" + file + "</File>" + more + "</Channel>";
}

std::string Description(const std::string& channels = Channel(), const std::string& path = "Payroll\\",
                        const std::string& head = "<Format>1.0</Format>", const std::string& release = "VX34") {
    return "<LundaDiskUpdate>" + head + "<ChannelUpdates><Date>01/15/2025</Date><Product><Release>" + release +
           "</Release><Path>" + path + "</Path>" + channels + "</Product></ChannelUpdates></LundaDiskUpdate>";
}

// Drive D: holds the newer tax table. The user installs whatever is offered, and chooses no other file.
class Disk : public UpdateTest {
public:
    Disk() {
        channels.Trust(Folder());
        channels.WriteDisk(disk, newer);
        SetDrives({{"C:\\", Folder()}, {"D:\\", disk, DriveCdRom}});
        desk.AllowBoxes();
        desk.OnPage([](PageDriver& page) { page.Close(); });
        desk.OnForm(form::InstallFrom::Id, [](FormDriver& form) { form.Press(FormButton::Cancel); });
        desk.OnForm(form::ConfirmInstall::Id, [this](FormDriver& form) {
            shownAsOlder = form.IsShown(form::ConfirmInstall::Older) && !form.IsShown(form::ConfirmInstall::Newer);
            form.Press(FormButton::Ok);
        });
    }

    // Returns the numbers of the messages that were shown.
    Entries Install() {
        desk.boxes.clear();
        result = DoLundaDiskUpdateFromDisk(nullptr, false);
        host::RunMessages();
        EXPECT_EQ(OpenWorkingDialogs(), 0);
        Entries entries;
        for (const Box& box : desk.boxes)
            entries.push_back(box.text.starts_with("The payroll update was not installed") ? failure : box.entry);
        return entries;
    }

    void Describe(const std::string& text) { WriteFile("disk/update3.dat", text); }
    void PutPackage(const std::string& bytes, const std::string& name = packageName) {
        WriteFile("disk/Payroll/" + name, bytes);
    }
    static bool BackgroundIsOn() { return DeliveryService::Value("DeliveryService", "Background") != "0"; }

    fs::path disk = Folder() / "disk";
    host::LocalService service{Folder() / "service"};
    host::Channels channels{service};
    bool result = false;
    bool shownAsOlder = false;
};

TEST_F(Disk, InstallsAfterTheConfirmationAndAgain) {
    std::vector<std::string> shown;
    std::int16_t button = FormButton::Cancel;
    desk.OnForm(form::ConfirmInstall::Id, [&](FormDriver& form) {
        namespace object = form::ConfirmInstall;
        shown = {form.Text(object::Path),     form.Text(object::InstalledTable), form.Text(object::DiskTable),
                 form.Text(object::LastDate), form.Text(object::DiskDate),       form.Cell(object::Contents, 0, 0)};
        EXPECT_TRUE(form.IsShown(object::Newer) && !form.IsShown(object::Older));
        form.Press(button);
    });
    EXPECT_EQ(Install(), Entries());
    EXPECT_TRUE(result);
    EXPECT_EQ(TableVersion(), shipped);
    EXPECT_EQ(
        shown, (std::vector<std::string>{"D:\\update3.dat", "22450", "22451", "N/A", "03/04/2025", "Tax table 22451"}));

    button = FormButton::Ok;
    EXPECT_EQ(Install(), Entries{updated});
    EXPECT_EQ(TableVersion(), newer);
    EXPECT_EQ(desk.pages.size(), 1u);
    EXPECT_EQ(lastInstallFrom.Read(), "D:\\update3.dat");

    EXPECT_EQ(Install(), Entries{nothingNew});
    EXPECT_TRUE(result && BackgroundIsOn());
    EXPECT_EQ(shown.at(3), "03/04/2025");

    lastFormsInstallDate.Write("03/04/2025");
    EXPECT_EQ(Install(), Entries{updated});
    EXPECT_EQ(lastFormsInstallDate.Read(), "");

    SetPermission(ProgramFeature::PayrollSetup, 1, false);
    EXPECT_EQ(Install(), Entries());
    EXPECT_FALSE(result);
}

TEST_F(Disk, AnOlderOneIsShownAsOlderAndCanBeInstalled) {
    ASSERT_EQ(Install(), Entries{updated});
    channels.WriteDisk(disk, shipped - 1);
    EXPECT_EQ(Install(), Entries{updated});
    EXPECT_TRUE(shownAsOlder);
    EXPECT_EQ(TableVersion(), shipped - 1);

    fs::remove(Folder() / "Components/Payroll/TaxTable.ini");
    ASSERT_FALSE(LoadTaxTable());
    EXPECT_EQ(Install(), Entries{updated});
    EXPECT_FALSE(shownAsOlder); // than no table at all
}

TEST_F(Disk, OneWithoutATaxTableIsNeitherOlderNorNewer) {
    Describe(Description(Channel("HELP1[1].vxc", "_HELP1")));
    PutPackage(channels.Sign({"Help1", "1", {{"Components\\help.htm", "help"}}}), "HELP1[1].vxc");
    bool compared = true;
    desk.OnForm(form::ConfirmInstall::Id, [&](FormDriver& form) {
        compared = form.IsShown(form::ConfirmInstall::Older) || form.IsShown(form::ConfirmInstall::Newer);
        form.Press(FormButton::Cancel);
    });
    Install();
    EXPECT_FALSE(compared);
}

TEST_F(Disk, AnEFileComponentThatIsNotInstalledIsAFailure) {
    const auto addBadPackage = [this] {
        WriteFile("efile.package", "x");
        DeliveryService::AddPending("C:\\efile.package", "efile");
    };
    addBadPackage();
    EXPECT_EQ(Install(), Entries{failure});
    EXPECT_FALSE(result);

    SetDataSetting("Addresses", "UpdateHost", ("localhost:" + std::to_string(service.Port())).c_str());
    channels.PublishNewestTaxTable();
    addBadPackage();
    EXPECT_FALSE(DoLundaDiskUpdateFromDld(false));
    EXPECT_TRUE(desk.boxes.back().text.starts_with("The payroll update was not installed"));
}

TEST_F(Disk, AWrongDescriptionDoesNotPassAnOlderTableOffAsANewerOne) {
    constexpr char olderName[] = "OLDER[22449].vxc";
    PutPackage(channels.PayrollPackage(shipped - 1), olderName);
    std::string shown;
    desk.OnForm(form::ConfirmInstall::Id, [&](FormDriver& form) {
        shown = form.Text(form::ConfirmInstall::DiskTable);
        form.Press(FormButton::Cancel);
    });
    for (const std::string& entries : {Channel(olderName), Channel() + Channel(olderName, "_GUIDE")}) {
        Describe(Description(entries));
        EXPECT_EQ(Install(), Entries());
        EXPECT_EQ(shown, std::to_string(shipped - 1)) << entries;
    }
}

TEST_F(Disk, BadDescriptionsAndFileNamesAreRefused) {
    const std::string package = channels.PayrollPackage(newer);
    for (const char* name : {"PAYRL22451.vxc", "PAYRL", "../OUTSD[1].vxc", "ABCDE[/1.vxc"}) PutPackage(package, name);
    const Entries unreadable{text::DescriptionUnreadable.entry};
    const Entries noFolder{text::UpdateFolderMissing.entry, failure};
    const Entries wrongName{text::WrongUpdateFileName.entry, failure};
    const std::pair<std::string, Entries> cases[] = {
        {"", unreadable},
        {Description(Channel(), "Payroll\\", "<Format>1.00</Format>"), unreadable},
        {Description(Channel(), "Payroll\\", "<Format>1.0</Format><Hash>1</Hash>"), unreadable},
        {Description(Channel(packageName, "_KESH")), unreadable},
        {Description("<Channel><Name>No file</Name><Alias>_PAYROLL</Alias></Channel>"), unreadable},
        {Description(Channel(), "Payroll\\", "<Format>1.0</Format>", "VX2002"), {text::UpdateForOtherVersion.entry}},
        {Description(Channel(), "Missing\\"), noFolder},
        {Description(Channel(), "Payroll\\..\\Payroll\\"), noFolder},
        {Description(Channel(), "../Payroll/"), noFolder},
        {Description(Channel(), "\\Payroll\\"), noFolder},
        {Description(Channel(), "D:\\Payroll\\"), noFolder},
        {Description(Channel("PAYRL22451.vxc")), wrongName},
        {Description(Channel("PAYRL")), wrongName},
        {Description(Channel("ABCDE[/1.vxc")), wrongName},
        {Description(Channel("ABCDE[\\..\\..\\OUTSD[1].vxc")), wrongName},
        {Description(Channel("FIRST[1].vxc") + Channel("OTHER[1].vxc")), {text::UpdateFileMissing.entry, failure}},
    };
    for (const auto& [description, messages] : cases) {
        Describe(description);
        EXPECT_EQ(Install(), messages) << description;
        EXPECT_EQ(result, messages.back() != failure) << description;
    }
    EXPECT_EQ(std::ranges::count(desk.forms, form::ConfirmInstall::Id), 0);
    EXPECT_EQ(TableVersion(), shipped);
}

TEST_F(Disk, ABadPackageInstallsNothingAndTheOtherChannelsGoOn) {
    const std::string good = channels.PayrollPackage(newer);
    std::string changed = good;
    changed[changed.size() / 2] ^= 1;
    host::LocalService stranger(Folder() / "stranger");
    const std::string packages[] = {
        changed,
        good.substr(0, good.size() - 1),
        "no package",
        host::Channels(stranger).PayrollPackage(newer),
        channels.Sign({"Guide", "1", {{"Components\\Payroll\\PAYSTAT.DAT", ""}}}),
        channels.Sign({"Payroll", "22451", {{"Components\\..\\VXData.ini", ""}}}),
    };
    const std::string status = host::ReadFile(Folder() / "Components/Payroll/PAYSTAT.DAT");
    Describe(Description(Channel() + Channel("HELP1[1].vxc", "_HELP1")));
    PutPackage(channels.Sign({"Help1", "1", {{"Components\\help.htm", "help"}}}), "HELP1[1].vxc");
    for (const std::string& package : packages) {
        PutPackage(package);
        EXPECT_EQ(Install(), Entries{failure});
        EXPECT_FALSE(result);
        EXPECT_EQ(TableVersion(), shipped);
        EXPECT_EQ(host::ReadFile(Folder() / "Components/Payroll/PAYSTAT.DAT"), status);
        EXPECT_TRUE(fs::remove(Folder() / "Components/help.htm") && BackgroundIsOn());
    }
    EXPECT_EQ(lastUpdateDiskDate.Read(), "");
    PutPackage(good);
    EXPECT_EQ(Install(), Entries{updated});
}

// A damaged description either installs nothing, or still names the same channel entry and installs that.
TEST_F(Disk, AMutatedDescriptionNeverInstallsAnythingElse) {
    const std::string valid = host::ReadFile(disk / "update3.dat");
    const std::string pieces[] = {
        "",
        "<",
        ">",
        "&",
        "\\",
        "..\\",
        "%n%s",
        "9999999999",
        "\xff",
        std::string(1, '\0'),
        "<Channel>",
        "</Product>",
        std::string(400, 'x')};
    std::int32_t installs = 0, refusals = 0;
    for (std::uint32_t seed = 1; seed <= 300; ++seed) {
        std::mt19937 random(seed);
        std::string text = valid;
        for (auto changes = 1 + random() % 2; changes > 0; --changes) {
            const std::size_t at = random() % text.size();
            const std::size_t length = random() % 4;
            text.replace(at, length, pieces[random() % std::size(pieces)]);
        }
        SCOPED_TRACE("seed " + std::to_string(seed) + ":\n" + text);
        Describe(text);
        DeliveryService::GetScript().calls.clear();
        const Entries messages = Install();
        ASSERT_FALSE(messages.empty());
        if (messages.back() != updated && messages.back() != nothingNew) {
            ++refusals;
            ASSERT_EQ(DeliveryService::GetScript().calls, std::vector<std::string>());
            continue;
        }
        ++installs;
        CUpdateDataType read;
        read.path = "D:\\update3.dat";
        ASSERT_TRUE(ReadLundaDiskUpdateFile(read));
        const CChannel& channel = read.products.at(0).channels.at(0);
        ASSERT_EQ(channel.file + channel.version + channel.name, std::string(packageName) + "22451Tax table 22451");
        ASSERT_EQ(TableVersion(), newer);
    }
    EXPECT_GT(installs, 0);
    EXPECT_GT(refusals, installs);
}

TEST_F(Disk, TheChecksumIsSignedAndCountsThePatchThatIsDropped) {
    std::uint32_t sum = 0;
    std::string file = "PATCH[";
    while (sum <= INT32_MAX) {
        file += '1';
        sum = 2 * (ComputeUpdateTextDigest("Taxes") + ComputeUpdateTextDigest(file)) +
              ComputeUpdateTextDigest("_PATCH") + ComputeUpdateTextDigest("_EPATCH");
    }
    const auto read = [&](const std::string& hash) -> std::string {
        Describe(Description(Channel(file, "_PATCH", "") + Channel(file, "_EPATCH", ""), "Payroll\\",
                             "<Format> 1.0 </Format><Hash>" + hash + "</Hash>"));
        CUpdateDataType update;
        update.path = "D:\\update3.dat";
        if (!ReadLundaDiskUpdateFile(update)) return "refused";
        std::string kept;
        for (const CChannel& one : update.products.at(0).channels) kept += one.alias + one.version + one.value;
        return kept;
    };
    EXPECT_EQ(read(std::to_string(static_cast<std::int32_t>(sum))), "_PATCHN/A1");
    EXPECT_EQ(read(std::to_string(sum)), "refused");
    CAppParameters::Set("bel_stratum");
    EXPECT_EQ(read(""), "_EPATCHN/A1");
}

TEST_F(Disk, AFailureOfTheDeliveryServiceOrTheInstallerIsReportedAndBackgroundDownloadsGoOn) {
    for (const char* call : {"GetGlobalBackgroundDownloadEnabled", "SetCommitBackgroundState", "CancelUpdates",
                             "GetUpdateNowBusy", "ResetChannel", "UpdateNow", "GetError", "DeleteOtherCopies"}) {
        DeliveryService::GetScript().failures = {{call, E_FAIL}};
        EXPECT_EQ(Install(), Entries{failure}) << call;
        EXPECT_TRUE(!result && BackgroundIsOn()) << call;
    }
    DeliveryService::GetScript().failures.clear();
    GetInstallerScript().taxTableStatus = VXPTaxComplianceInstaller::Failed;
    EXPECT_EQ(Install(), (Entries{text::DiskTaxTableNotInstalled.entry, failure}));
    EXPECT_EQ(desk.pages.back(), "help:HAP_PAYROLL_UPDATE_ERROR_PSXXX");
    EXPECT_EQ(lastUpdateDiskDate.Read(), "");

    GetInstallerScript() = {};
    GetInstallerScript().hasNewForms = true;
    GetInstallerScript().formsResult = FormsInUse;
    DeliveryService::GetScript().errors = {{"Payroll", 15203}}; // counts as success
    DeliveryService::GetScript().busyPolls = 3;
    EXPECT_EQ(Install(), (Entries{text::DiskFormsInUse.entry, updated}));

    desk.OnForm(form::ConfirmInstall::Id, [](FormDriver& form) {
        form.Press(FormButton::Ok);
        MessageQueue::PostQuit();
    });
    EXPECT_EQ(Install(), Entries{failure});
    EXPECT_TRUE(BackgroundIsOn());
    EXPECT_EQ(MessageQueue::GetMessageA(), MessageQueue::Quit);
}

// An install that is killed leaves the same state.
TEST_F(Disk, BackgroundDownloadsThatStayedOffAreSwitchedOnByTheNextInstall) {
    MessageQueue::BeforeEach([] { DeliveryService::GetScript().failures = {{"SetCommitBackgroundState", E_FAIL}}; });
    EXPECT_EQ(Install(), Entries{failure});
    EXPECT_FALSE(BackgroundIsOn());
    MessageQueue::BeforeEach({});
    DeliveryService::GetScript().failures.clear();
    channels.WriteDisk(disk, newer + 1);
    EXPECT_EQ(Install(), Entries{updated});
    EXPECT_TRUE(BackgroundIsOn());

    DeliverySystemServiceManager manager; // what the user has switched off stays off
    manager.SetGlobalBackgroundDownloadEnabled(false);
    manager.SetCommitBackgroundState();
    channels.WriteDisk(disk, newer + 2);
    EXPECT_EQ(Install(), Entries{updated});
    EXPECT_FALSE(BackgroundIsOn());
}

TEST_F(Disk, AFileInUseIsCopiedAtMostTwice) {
    Util::RefuseFile(Util::FileOperation::Copy, ErrorInUse, 2);
    EXPECT_EQ(Install(), (Entries{text::UpdateFileNotCopied.entry, text::CopiedFileMissing.entry, failure}));
    EXPECT_EQ(Clock::Slept(), 2000);
    Util::RefuseFile(Util::FileOperation::Attributes, ErrorAccessDenied);
    EXPECT_EQ(Install(), (Entries{text::UpdateFileProtected.entry, failure}));
    Util::RefuseFile(Util::FileOperation::Copy, ErrorInUse, 1);
    EXPECT_EQ(Install(), Entries{updated});
    Util::RefuseFile(Util::FileOperation::Copy, ErrorInUse, 2);
    EXPECT_EQ(Install(), (Entries{text::UpdateFileNotCopied.entry, failure})); // the last install's copy is there
}

TEST_F(Disk, TheCopyOfAnEarlierInstallIsNotImportedInPlaceOfADamagedPackage) {
    Util::RefuseFile(Util::FileOperation::Attributes, ErrorAccessDenied);
    ASSERT_EQ(Install(), (Entries{text::UpdateFileProtected.entry, failure}));
    EXPECT_TRUE(fs::exists(Folder() / packageName));
    PutPackage("damaged", "PAYRL[22452].vxc");
    Describe(Description(Channel("PAYRL[22452].vxc")));
    EXPECT_EQ(Install(), Entries{failure});
    EXPECT_EQ(TableVersion(), shipped);
}

TEST_F(Disk, TheProgressOfHugeValuesDoesNotOverflow) {
    std::string entries = Channel(packageName, "_PAYROLL", "<Value>-5</Value>");
    for (std::int32_t count = 0; count < 150; ++count)
        entries += Channel(packageName, "_GUIDE", "<Value>99999999999999999999</Value>");
    Describe(Description(entries));
    Install();
    ASSERT_FALSE(desk.steps.empty());
    for (const Progress& step : desk.steps) ASSERT_TRUE(step.total == INT32_MAX && step.done >= 0);
}

TEST_F(Disk, WhatIsNewIsOfferedOnceAndAnotherFileCanBeChosen) {
    WriteFile("disk/NewInfo.html", "disk");
    WriteFile("disk/Payroll/NewInfo.html", "product");
    std::vector<std::int16_t> buttons{
        FormButton::Ok, form::ConfirmInstall::OtherFile, FormButton::Ok, form::WhatsNew::Link};
    const auto press = [&](FormDriver& form) {
        form.Press(buttons.back());
        buttons.pop_back();
    };
    desk.OnForm(form::WhatsNew::Id, press);
    desk.OnForm(form::ConfirmInstall::Id, press);
    desk.OnForm(form::InstallFrom::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
    EXPECT_EQ(Install(), Entries{updated});
    EXPECT_EQ(desk.forms, (std::vector<std::int16_t>{form::WhatsNew::Id, form::WhatsNew::Id, form::ConfirmInstall::Id,
                                                     form::InstallFrom::Id, form::ConfirmInstall::Id}));
    EXPECT_EQ(desk.pages.at(0), "D:\\NewInfo.html");
}

TEST_F(Disk, AFolderIsChosenInTheFormAndRememberedUntilItFails) {
    SetDrives({{"C:\\", Folder()}, {"E:\\", disk, DriveRemovable, false}, {"F:\\", disk, DriveFixed, false}});
    std::int32_t shown = 0;
    desk.OnForm(form::InstallFrom::Id, [&](FormDriver& form) {
        const auto choose = [&](const char* folder, const char* name) {
            form.Type(form::InstallFrom::Folder, folder);
            form.Type(form::InstallFrom::FileName, name);
            form.Press(FormButton::Ok);
        };
        if (++shown == 1) {
            for (const char* folder : {"", "disk", "X:", "E:", "F:", "C:\\disk"}) choose(folder, "update3.txt");
        }
        if (shown == 2) choose("C:\\", "update3");
        if (shown == 3) choose("C:\\disk", "UPDATE3.");
        if (shown > 3) form.Press(FormButton::Cancel);
    });
    EXPECT_EQ(Install(), (Entries{text::FolderAndNameNeeded.entry, text::FolderNeedsDrive.entry,
                                  text::FolderUnusable.entry, text::DriveEmpty.entry, text::DriveNotReady.entry,
                                  text::WrongDescriptionName.entry, text::DescriptionMissing.entry, updated}));
    EXPECT_EQ(Install(), Entries{nothingNew});
    EXPECT_EQ(shown, 3);
    PutPackage("damaged");
    EXPECT_EQ(Install(), Entries{failure});
    EXPECT_EQ(lastInstallFrom.Read(), "");
}

TEST_F(Disk, BrowsingAsksForAMissingDiskAndTakesTheChosenFile) {
    SetDrives({{"C:\\", Folder()}, {"E:\\", disk, DriveCdRom, false}});
    desk.OnForm(form::InsertDisk::Id, [](FormDriver& form) {
        form.Press(FormButton::Ok);
        EXPECT_TRUE(form.IsOpen());
        form.Press(FormButton::Cancel);
    });
    desk.OnForm(form::InstallFrom::Id, [&](FormDriver& form) {
        desk.OnDialog("file", [](Values&) { return false; });
        form.Type(form::InstallFrom::Folder, "E:");
        form.Press(form::InstallFrom::Browse);
        EXPECT_EQ(form.Text(form::InstallFrom::Folder), CurrentFolder() + '\\');
        desk.OnDialog("file", [](Values& values) { return values["path"] = "C:\\disk\\chosen", true; });
        form.Type(form::InstallFrom::Folder, "C:");
        form.Press(form::InstallFrom::Browse);
        form.Press(FormButton::Ok);
    });
    CInstallUpdateDlg dialog;
    EXPECT_TRUE(dialog.Show());
    EXPECT_EQ(std::ranges::count(desk.forms, form::InsertDisk::Id), 1);
    EXPECT_EQ(dialog.Path(), "C:\\disk\\chosen.dat");
    EXPECT_EQ(OpenPictures(), 0);
}

TEST_F(Disk, TheDownloadEntryNeverReportsAFailedInstallAsUpToDate) {
    SetDataSetting("Addresses", "UpdateHost", ("localhost:" + std::to_string(service.Port())).c_str());
    channels.PublishNewestTaxTable();
    GetInstallerScript().taxTableStatus = VXPTaxComplianceInstaller::Failed;
    EXPECT_TRUE(DoLundaDiskUpdateFromDld(false));
    ASSERT_EQ(desk.boxes.size(), 1u);
    EXPECT_NE(desk.boxes[0].text.find("could not be installed"), std::string::npos);

    GetInstallerScript() = {};
    EXPECT_TRUE(DoLundaDiskUpdateFromDld(false));
    EXPECT_EQ(TableVersion(), newer);
    EXPECT_EQ(desk.boxes.back().entry, text::PayrollWasUpdated.entry);
    EXPECT_TRUE(DoLundaDiskUpdateFromDld(false));
    EXPECT_EQ(desk.boxes.back().entry, nothingNew);

    DeliveryService::GetScript().failures = {{"ResetChannel", E_FAIL}};
    EXPECT_FALSE(DoLundaDiskUpdateFromDld(false));
    EXPECT_TRUE(desk.boxes.back().text.starts_with("The payroll update was not installed"));
}

TEST_F(Disk, ADeveloperCanSimulateAFailure) {
    for (const std::string value : {"y", " Y "}) {
        desk.OnForm(form::DataViewer::Id, [&](FormDriver& form) {
            form.Type(form::DataViewer::First, "ShowDiskUpdateError=N\n ShowDiskUpdateError=" + value);
            form.Press(FormButton::Ok);
        });
        EXPECT_EQ(SimulateDiskUpdateError(), value != "y");
    }
}

} // namespace
