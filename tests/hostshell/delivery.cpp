#include "host/hostshell/delivery.h"

#include "host/corekit/inifile.h"
#include "host/hostshell/deliverymanager.h"
#include "host/windows/clock.h"
#include "host/windows/messagequeue.h"
#include "tests/hostshell/packages.h"

#include <gtest/gtest.h>

namespace {

class Delivery : public testing::Test {
public:
    void SetUp() override { Clock::Stop({2024, 3, 9, 17, 0, 0}); }
    void TearDown() override {
        DeliveryService::Reset();
        Clock::Reset();
    }
    bool IsThere(const std::string& name) const { return std::filesystem::exists(folder.Path() / name); }

    Publisher publisher;
    ApplicationFolder folder{publisher};
    DeliverySystemServiceManager manager;
};

TEST_F(Delivery, InstallsAPendingPackageAndRemembersIt) {
    const std::string binary("a\n\0b", 4);
    const std::string path = folder.Write(
        "one.package",
        publisher.Package(
            "Payroll", "22403",
            {{"Components\\Payroll\\PAYSTAT.DAT", "[DATVersion]\nVersion=1\n"}, {"components\\x.bin", binary}}));
    DeliveryService::AddPending(path, "Payroll");
    std::int32_t count = -1;
    ASSERT_EQ(manager.GetInstallPending("Payroll", &count), 0);
    EXPECT_EQ(count, 1);
    ASSERT_EQ(manager.GetInstallPending("fedforms", &count), 0);
    EXPECT_EQ(count, 0);
    ASSERT_EQ(manager.Install(), 0);
    EXPECT_EQ(ReadWholeFile("C:\\Components\\Payroll\\paystat.dat"), "[DATVersion]\nVersion=1\n");
    EXPECT_EQ(ReadWholeFile("C:\\Components\\x.bin"), binary);
    EXPECT_FALSE(IsThere("one.package"));
    manager.GetInstallPending("Payroll", &count);
    EXPECT_EQ(count, 0);
    char text[100];
    ASSERT_EQ(manager.GetLastUpdate("Payroll", text, sizeof text), 0);
    EXPECT_STREQ(text, "2024_03_09");
    ASSERT_EQ(manager.GetEdition("Payroll", text, sizeof text), 0);
    EXPECT_STREQ(text, "22403");
    manager.ResetChannel("Payroll");
    EXPECT_EQ(DeliveryService::KnownEdition("Payroll"), "");
    DeliveryService::Reset(); // a new process
    manager.GetEdition("Payroll", text, sizeof text);
    EXPECT_STREQ(text, "22403");
}

TEST_F(Delivery, WritesNothingOfAForeignPackage) {
    const std::pair<std::string, std::string> good{"Components\\good.txt", "good"};
    const std::string whole = publisher.Package("Payroll", "1", {good});
    std::string changed = whole;
    changed[changed.size() - 1] ^= 1;
    const std::string packages[] = {
        "",
        "no package",
        whole.substr(0, 18) + std::string(128, '0') + whole.substr(146),
        whole.substr(0, 18) + '\n' + whole.substr(147),
        changed,
        whole.substr(0, whole.size() - 1),
        Publisher().Package("Payroll", "1", {good}),
        publisher.Package("efile", "1", {good}),
        publisher.Package("Payroll", "1", {good, {"Channels.pub", "mine"}}),
        publisher.Package("Payroll", "1", {good, {"Components\\..\\Channels.pub", "mine"}}),
        publisher.Package("Payroll", "1", {good, {"Components\\a/../../Channels.pub", "mine"}}),
        publisher.Package("Payroll", "1", {good, {"C:\\Components\\x", "mine"}}),
        publisher.Package("Payroll", "1", {good, {"Components\\C:\\x", "mine"}}),
        publisher.Package("Payroll", "1", {good, {"Components\\", "mine"}}),
    };
    for (const std::string& package : packages) {
        const std::string path = folder.Write("bad.package", package);
        DeliveryService::AddPending(path, "Payroll");
        EXPECT_EQ(manager.Install(), static_cast<std::int32_t>(0x80073BC3u)) << &package - packages;
        EXPECT_FALSE(IsThere("Components")) << &package - packages;
        EXPECT_FALSE(IsThere("bad.package"));
        EXPECT_TRUE(DeliveryService::Pending("").empty());
    }
    EXPECT_EQ(ReadWholeFile("C:\\Channels.pub"), publisher.PublicKey());
}

TEST_F(Delivery, KeepsAPackageWhoseFilesCannotBeWritten) {
    folder.Write("Components", "a file where the folder should be");
    const std::string path = folder.Write("one.package", publisher.Package("Payroll", "2", {{"Components\\a", "b"}}));
    DeliveryService::AddPending(path, "Payroll");
    EXPECT_LT(manager.Install(), 0);
    EXPECT_EQ(DeliveryService::Pending("Payroll").size(), 1u);
    std::filesystem::remove(folder.Path() / "Components");
    EXPECT_EQ(manager.Install(), 0);
}

TEST_F(Delivery, ChangesNoFileIfOneCannotBeReplaced) {
    std::filesystem::create_directories(folder.Path() / "Components/folder");
    folder.Write("Components/a", "old");
    // The first case fails while the files are prepared, the second after three of them were renamed.
    for (const char* last : {"Components\\folder", "Components\\c"}) {
        const std::string package = publisher.Package(
            "Payroll", "2", {{"Components\\a", "new"}, {"Components\\b", "new"}, {"Components\\c", ""}, {last, ""}});
        EXPECT_LT(DeliveryService::InstallPackage(folder.Write("one.package", package), "Payroll"), 0);
        EXPECT_EQ(ReadWholeFile("C:\\Components\\a"), "old");
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path() / "Components"), {}), 2) << last;
        EXPECT_EQ(DeliveryService::Value("Payroll", "Edition"), "");
    }
}

TEST_F(Delivery, TakesAnOlderEditionOnlyFromADisk) {
    const auto install = [&](const char* edition, DeliveryService::Source source = DeliveryService::Source::Download) {
        const std::string package = publisher.Package("Payroll", edition, {{"Components\\a", edition}});
        return DeliveryService::InstallPackage(folder.Write("one.package", package), "Payroll", source);
    };
    ASSERT_EQ(install("5"), 0);
    EXPECT_EQ(install("5"), 0);
    ASSERT_EQ(manager.ResetChannel("Payroll"), 0);
    EXPECT_EQ(DeliveryService::Value("Payroll", "LastUpdate"), "");
    EXPECT_EQ(install("4"), DeliveryService::foreignPackage);
    EXPECT_EQ(ReadWholeFile("C:\\Components\\a"), "5");
    EXPECT_EQ(install("4", DeliveryService::Source::Disk), 0);
    EXPECT_EQ(DeliveryService::KnownEdition("Payroll"), "4");
}

TEST_F(Delivery, FetchesAChannelAgainWhoseFilesWereChanged) {
    const std::string package = publisher.Package("Payroll", "2", {{"Components\\a", "signed"}});
    for (const char* damaged : {"Components/a", "Packages/Payroll.package"}) {
        ASSERT_EQ(DeliveryService::InstallPackage(folder.Write("one.package", package), "Payroll"), 0);
        EXPECT_EQ(DeliveryService::KnownEdition("Payroll"), "2");
        folder.Write(damaged, "changed");
        EXPECT_EQ(DeliveryService::KnownEdition("Payroll"), "") << damaged;
    }
}

TEST_F(Delivery, ReportsSettingsThatCannotBeWritten) {
    const std::string path = folder.Write("one.package", publisher.Package("Payroll", "2", {{"Components\\a", "b"}}));
    DeliverySystemServiceManagerChannel channel;
    channel.SetCurrentChannel("efile");
    channel.SetChannelActive(true);
    RefuseSettingWrites();
    EXPECT_LT(channel.SetCommitService("efile"), 0);
    EXPECT_LT(manager.SetCommitBackgroundState(), 0);
    EXPECT_LT(manager.ResetChannel("Payroll"), 0);
    EXPECT_LT(DeliveryService::InstallPackage(path, "Payroll"), 0);
    EXPECT_FALSE(IsThere("Components"));
}

TEST_F(Delivery, ImportsTheLatestCopyAsAMessage) {
    folder.Write("old.dat", publisher.Package("efile", "1", {{"Components\\e.txt", "old"}}));
    folder.Write("new.dat", publisher.Package("efile", "2", {{"Components\\e.txt", "new"}}));
    std::filesystem::last_write_time(
        folder.Path() / "old.dat", std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    bool busy = false;
    std::int32_t error = -1;
    ASSERT_EQ(manager.UpdateNow("cmd=importvxcfileonly~efile"), 0);
    ASSERT_EQ(manager.GetUpdateNowBusy(&busy), 0);
    EXPECT_TRUE(busy);
    MessageQueue::RunWaiting();
    manager.GetUpdateNowBusy(&busy);
    EXPECT_FALSE(busy);
    EXPECT_EQ(ReadWholeFile("C:\\Components\\e.txt"), "new");
    EXPECT_EQ(manager.GetError("efile", &error), 0);
    EXPECT_EQ(error, 0);

    folder.Write("bad.dat", Publisher().Package("efile", "3", {{"Components\\e.txt", "bad"}}));
    manager.UpdateNow("cmd=importvxcfileonly~efile");
    MessageQueue::RunWaiting();
    manager.GetError("efile", &error);
    EXPECT_EQ(error, 15299);
    EXPECT_LT(manager.UpdateNow("cmd=other~efile"), 0);
}

TEST_F(Delivery, CommitsChannelFlagsTogether) {
    DeliverySystemServiceManagerChannel channel;
    channel.SetCurrentChannel("efile");
    channel.SetChannelBackgroundDownloadEnabled(true);
    channel.SetChannelActive(true);
    EXPECT_EQ(DeliveryService::Value("efile", "Background"), "");
    EXPECT_EQ(channel.SetCommitService("efile"), 0);
    EXPECT_EQ(DeliveryService::Value("efile", "Background"), "1");
    EXPECT_EQ(DeliveryService::Value("efile", "Active"), "1");
    bool on = false;
    manager.SetGlobalBackgroundDownloadEnabled(false);
    manager.GetGlobalBackgroundDownloadEnabled(&on);
    EXPECT_TRUE(on);
    manager.SetCommitBackgroundState();
    manager.GetGlobalBackgroundDownloadEnabled(&on);
    EXPECT_FALSE(on);
}

TEST_F(Delivery, FollowsAScript) {
    DeliveryService::GetScript().pending["Payroll"] = 1;
    DeliveryService::GetScript().failures["ResetChannel"] = -5;
    std::int32_t count = 0;
    manager.GetInstallPending("Payroll", &count);
    EXPECT_EQ(count, 1);
    manager.GetInstallPending("Payroll", &count);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(manager.ResetChannel("Payroll"), -5);
    EXPECT_EQ(DeliveryService::GetScript().calls.back(), "ResetChannel Payroll");
    DeliveryService::SetPatchChannel("R5");
    EXPECT_EQ(DeliverySystemChannelMap::Instance().MapPatchNameInChannelList("Patch~Payroll~Patches").str(),
              "R5~Payroll~Patches");
}

} // namespace
