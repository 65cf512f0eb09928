/*
 * Checks the basic services of the host: switches, files, paths, logs, the shared folder, progress
 * dialogs, error reports and sorted lists. Tests that touch the disk use InAppFolder, which makes
 * a temporary folder the application's folder and resets paths, remote values and simulated file
 * failures afterwards. Tests that talk to the user put a Watcher in place as the desk and compare
 * what it recorded. Switch values come from the settings file first and from the remote
 * configuration second.
 */
#include "host/hostbase/product.h"
#include "host/corekit/inifile.h"
#include "host/corekit/remoteconfig.h"
#include "host/desk/desk.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/files.h"
#include "host/hostbase/lists.h"
#include "host/hostbase/logfile.h"
#include "host/hostbase/sharedinfo.h"
#include "host/hostbase/switches.h"
#include "host/hostbase/working.h"
#include "host/storehost/companyfile.h"
#include "host/windows/messagequeue.h"
#include "resources/texts/mainworking.h"
#include "resources/texts/working.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

namespace {

// Uses a temporary folder as the application's folder.
class InAppFolder : public testing::Test {
protected:
    void SetUp() override {
        // mkdtemp replaces the six X in place, so the name has to be a writable string.
        std::string name = testing::TempDir() + "hostbase-XXXXXX";
        m_folder = mkdtemp(name.data());
        SetAppFolder(m_folder);
    }
    void TearDown() override {
        // The company file may lie in the temporary folder, so it is closed before the folder is
        // removed.
        CompanyFile::Close();
        FileSystem::ClearRemoteValues();
        ResetFileCalls();
        ResetPaths();
        std::filesystem::remove_all(m_folder);
    }
    void Setting(const char* section, const char* key, const char* value) {
        // A failed ASSERT leaves only this helper; the calling test would go on.
        ASSERT_TRUE(_UtilWritePrivateProfileString(section, key, value, GetVXDataIniFileName().c_str(), "", 0));
    }
    std::filesystem::path m_folder;
};

using Switches = InAppFolder;

TEST_F(Switches, SettingsFileComesBeforeRemoteConfiguration) {
    const KillSwitchHelper& switches = KillSwitchHelper::getInstance();
    EXPECT_FALSE(switches.IsFeatureEnabled("Hcm", "Diy"));
    EXPECT_EQ(switches.GetKeyValueFromIniOrDCE("Hcm", "Diy"), "");

    FileSystem::SetRemoteValue({"Hcm", "Diy"}, "true");
    EXPECT_TRUE(switches.IsFeatureEnabled("Hcm", "Diy"));
    // A "0" in the file is a decision and not a missing value, so it overrides the remote "true".
    Setting("Hcm", "Diy", "0");
    EXPECT_FALSE(switches.IsFeatureEnabled("Hcm", "Diy"));
    // Asks the remote configuration alone and so still finds "true".
    EXPECT_TRUE(switches.IsFeatureEnabledInDCE("Hcm", "Diy"));
}

TEST_F(Switches, OnlyTheseValuesAreOn) {
    // The whole value has to match: "yes" and "11" are off although "y" and "1" are on.
    const std::pair<const char*, bool> cases[] = {
        {"1", true}, {"y", true}, {"True", true}, {"0", false}, {"yes", false}, {"11", false}, {"", false}};
    for (const auto& [value, on] : cases) {
        Setting("Payroll", "DisableDisburseAdvice", value);
        EXPECT_EQ(KillSwitchHelper::getInstance().IsFeatureEnabled("Payroll", "DisableDisburseAdvice"), on) << value;
    }
}

TEST_F(Switches, AFailingRemoteConfigurationTurnsNothingOn) {
    FileSystem::FailRemoteReads();
    EXPECT_FALSE(KillSwitchHelper::getInstance().IsFeatureEnabled("Hcm", "Diy"));
}

TEST(TrackCode, KeepsOnlyLettersDigitsAndUnderscores) {
    // The empty part adds no second underscore.
    EXPECT_EQ(CTrackCode::CreateTrackCode("Pay roll", "", "a&b=1"), "Payroll_ab1");
}

using Files = InAppFolder;

TEST_F(Files, AreWrittenReadToTheEndAndDeleted) {
    GlueFSSpecTag spec;
    ASSERT_EQ(GlueMakeStartupFSSpec("Data\\Copy.dat", spec), 0);
    // Creating a file does not create its folder.
    EXPECT_EQ(GlueCreate(spec, 0), static_cast<std::int32_t>(ErrorPathNotFound));
    ASSERT_EQ(GlueCreateDir((AppFolder() + "Data").c_str()), 0);
    ASSERT_EQ(GlueCreate(spec, 0), 0);
    const std::string content(32768, 'x');
    {
        // The block closes the file, so that all of it is written before it is opened for reading.
        const GlueFile file(spec, GlueOpenForWriting);
        std::uint32_t count = content.size();
        ASSERT_EQ(GlueWrite(file.Handle(), content.data(), count), 0);
    }
    const GlueFile file(spec, GlueOpenForReading);
    std::string read(32768, ' ');
    std::uint32_t count = read.size();
    EXPECT_EQ(GlueRead(file.Handle(), read.data(), count), 0);
    EXPECT_EQ(read, content);
    // The count is both request and result, so it is set again before each read. At the end of the
    // file the read succeeds with a count of 0.
    count = read.size();
    EXPECT_EQ(GlueRead(file.Handle(), read.data(), count), 0);
    EXPECT_EQ(count, 0u);

    // Lets one read pass and fails the next with error 32. The deletion after that works again.
    FailFileCalls(32, 1, 1);
    count = 1;
    EXPECT_EQ(GlueRead(file.Handle(), read.data(), count), 0);
    EXPECT_EQ(GlueRead(file.Handle(), read.data(), count), 32);
    EXPECT_EQ(GetLastError(), 32u);
    EXPECT_EQ(GlueForceDelete(spec), 0);
    EXPECT_FALSE(GlueExists(spec));
    EXPECT_EQ(GlueDelete(spec), static_cast<std::int32_t>(ErrorFileNotFound));
}

TEST_F(Files, PipesAndDevicesAreNotOpened) {
    const std::string pipe = (m_folder / "Update.dat").string();
    // Opening a pipe that has no writer would block, and /dev/zero has no end, so neither may be
    // read as a file.
    ASSERT_EQ(mkfifo(pipe.c_str(), S_IRWXU), 0);
    EXPECT_FALSE(GlueFile(GlueFSSpecTag(pipe), GlueOpenForReading));
    EXPECT_FALSE(GlueFile(GlueFSSpecTag("/dev/zero"), GlueOpenForReading));
}

TEST(FileNames, AreSplitAndMerged) {
    Util::TString drive, folder, name, extension;
    GlueSplit("C:\\My.Data\\update3.dat", drive, folder, name, extension);
    // The dot in the folder name must not be taken for the start of the extension.
    EXPECT_EQ(drive + "|" + folder + "|" + name + "|" + extension, "C:|\\My.Data\\|update3|.dat");
    GlueSplitIntoPathAndFilename("D:\\a\\b.txt", folder, name);
    EXPECT_EQ(GlueMergePathAndFilename(folder.c_str(), name.c_str()), "D:\\a\\b.txt");
    EXPECT_EQ(GlueMergePathAndFilename("D:\\a", "b.txt"), "D:\\a\\b.txt");
    // With the three characters of the drive, 238 is the longest path allowed. One more gives an
    // empty text instead of a shortened path.
    EXPECT_EQ(GlueMergePathAndFilename("D:\\", std::string(235, 'x').c_str()).GetLength(), 238u);
    EXPECT_EQ(GlueMergePathAndFilename("D:\\", std::string(236, 'x').c_str()), "");
}

TEST_F(Files, LogFileWritesOnlyWhileOpen) {
    CLogFile log;
    log.Print("lost");
    ASSERT_TRUE(log.Open("Notes.txt"));
    log.Print("%s: %ld\n", "items", 3);
    log.Close();
    log.Print("lost");
    // A second Close has to be harmless.
    log.Close();
    EXPECT_EQ(ReadWholeFile(log.GetFileName().c_str()), "items: 3\n");
    ASSERT_TRUE(log.Open("Notes.txt"));
    log.Clear();
    log.Print("new");
    // Read while the log is still open, so Print may not hold text back until Close. Without Clear
    // the old line would precede the new one.
    EXPECT_EQ(ReadWholeFile(log.GetFileName().c_str()), "new");
}

using SharedFolder = InAppFolder;

TEST_F(SharedFolder, IsOneForAllCopiesOfACompany) {
    // Without a company file there is no folder to share.
    EXPECT_EQ(CSharedInfo(2).GetIniPath(), "");
    CompanyFile::Create((m_folder / "Company.vxw").string());
    const Util::TString first = CSharedInfo(2, nullptr).GetIniPath();
    EXPECT_FALSE(first.IsEmpty());
    CompanyFile::Close();
    CompanyFile::Create("C:\\Copy.vxw"); // the same folder, as the application writes it
    EXPECT_EQ(CSharedInfo(2).GetIniPath(), first);
}

TEST_F(SharedFolder, OfAnInMemoryFileIsRemovedOnClose) {
    CompanyFile::Create(":memory:");
    const CSharedInfo shared;
    // The folder and a file in it are created first, because the removal has to work on a folder
    // that is not empty.
    ASSERT_TRUE(CreateFolder(shared.GetFolder().c_str()));
    ASSERT_TRUE(CreateNewFile(shared.GetIniPath().c_str()));
    EXPECT_EQ(CSharedInfo().GetFolder(), shared.GetFolder());
    CompanyFile::Close();
    EXPECT_EQ(FileAttributes(shared.GetFolder().c_str()), noAttributes);
}

// A desk that records messages and progress and answers the cancel question from a flag. Forms,
// wizards and pages return at once, and dialogs count as declined.
class Watcher : public Desk {
public:
    std::int32_t Message(const Box& box) override {
        messages.push_back(box.text);
        return 0;
    }
    void Form(FormDriver&) override {}
    void Wizard(WizardDriver&) override {}
    void Page(PageDriver&) override {}
    bool Dialog(const std::string&, Values&) override { return false; }
    bool Working(const Progress& progress) override {
        steps.push_back(progress.done);
        return !cancel;
    }
    bool cancel = false;
    std::vector<std::int32_t> steps;
    std::vector<std::string> messages;
};

TEST(Working, NestsAndOnlySomeCanBeCancelled) {
    Watcher desk;
    const DeskInUse used(desk);
    std::vector<WorkingShown> ended;
    WatchWorkingDialogs(&ended);
    EXPECT_TRUE(Percent(1));
    // With no dialog open, Percent succeeds without asking the desk.
    EXPECT_TRUE(desk.steps.empty());

    bool served = false;
    // Progress also has to serve the message queue; this message is handled by the first Percent
    // inside a dialog.
    MessageQueue::Post([&] { served = true; });
    desk.cancel = true;
    {
        const WorkingDialog outer(text::ScanningTransactions, 0);
        // The desk already asks to cancel, but the outer dialog is not cancellable, so the work
        // goes on.
        EXPECT_TRUE(Percent(2));
        EXPECT_TRUE(served);
        {
            const WorkingDialog inner(text::CheckingPayroll, 10, WorkingStyle::Cancellable);
            EXPECT_FALSE(Percent(1, false));
        }
        EXPECT_TRUE(Percent(3));
    }
    EXPECT_EQ(OpenWorkingDialogs(), 0);
    // Steps add up within each dialog: the outer one stands at 2, the inner one starts afresh with
    // 1, and the outer one goes on from 2 to 2 + 3 = 5.
    EXPECT_EQ(desk.steps, (std::vector<std::int32_t>{2, 1, 5}));
    ASSERT_EQ(ended.size(), 2u);
    // Dialogs are listed as they close, so the outer one comes last.
    EXPECT_EQ(ended[1].entry, text::ScanningTransactions.entry);
    EXPECT_EQ(ended[1].steps, 5);
    // The list is local, so the watch has to end before it is destroyed.
    WatchWorkingDialogs(nullptr);
}

TEST(Errors, AreReportedAndTheCallerContinues) {
    Watcher desk;
    const DeskInUse used(desk);
    // Discards errors that earlier tests left behind; otherwise the count of three below would be
    // wrong.
    TakeReportedErrors();
    ErrorHandler(1816, Util::SourceContext(HERE), 210, 0, 0, LogErrorOnly);
    EXPECT_TRUE(desk.messages.empty());
    ErrorHandler(1048, Util::SourceContext(HERE), 342, 0, 0, LogAndShowError);
    // Even the fatal handler returns here, so code after such a call still runs.
    FatalErrorHandler(1708, Util::SourceContext(HERE), 315, 0);
    EXPECT_EQ(desk.messages.size(), 2u);
    const auto errors = TakeReportedErrors();
    ASSERT_EQ(errors.size(), 3u);
    EXPECT_EQ(errors[0].detail, 210);
    EXPECT_TRUE(errors[2].fatal);
}

TEST(Lists, SortWithAComparisonThatNeverReturnsEqual) {
    struct Entry {
        int date;
        char name;
    };
    // Breaks the usual rule that equal entries compare as 0: two entries with date 3 each claim to
    // come after the other. The sort still has to end and keep all four. The names are not
    // checked, so the order of equal dates stays open.
    USortListType<Entry> list([](const Entry& a, const Entry& b) { return a.date < b.date ? -1 : 1; });
    for (const Entry& entry : {Entry{3, 'a'}, {1, 'b'}, {3, 'c'}, {2, 'd'}}) list.Add(entry);
    std::string dates;
    USortListIterator<Entry> walk(list);
    for (Entry* entry = walk.First(); entry; entry = walk.Next()) dates += std::to_string(entry->date);
    EXPECT_EQ(dates, "1233");
}

} // namespace
