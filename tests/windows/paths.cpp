#include "host/windows/paths.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>
#include <fstream>

namespace fs = std::filesystem;

namespace {

class Paths : public testing::Test {
public:
    void SetUp() override {
        std::string name = (fs::temp_directory_path() / "paths-XXXXXX").string();
        folder = mkdtemp(name.data());
        fs::create_directories(folder / "Components/Payroll");
        fs::create_directories(folder / "disk");
        std::ofstream(folder / "Components/Payroll/PayStat.dat") << "a\r\nb";
        SetAppFolder(folder.string());
    }
    void TearDown() override {
        ResetPaths();
        fs::remove_all(folder);
    }
    fs::path folder;
};

TEST_F(Paths, FindsFilesIgnoringCase) {
    const fs::path file = folder / "Components/Payroll/PayStat.dat";
    EXPECT_EQ(AppFolder(), "C:\\");
    EXPECT_EQ(NativePath("c:\\COMPONENTS\\payroll\\PAYSTAT.DAT"), file);
    EXPECT_EQ(NativePath((AppFolder() + "components/Payroll\\.\\paystat.dat").c_str()), file);
    EXPECT_EQ(NativePath(("\\" + file.string()).c_str()), file);
    EXPECT_EQ(NativePath("C:\\components\\New\\File.Txt"), folder / "Components/New/File.Txt");
    // The spelling as written wins over another one of the same name.
    std::ofstream(folder / "Components/Payroll/PAYSTAT.DAT") << "other";
    EXPECT_EQ(NativePath("C:\\components\\payroll\\PayStat.dat"), file);
    EXPECT_EQ(ReadWholeFile("C:\\components\\payroll\\PayStat.dat"), "a\r\nb");
}

TEST_F(Paths, MapsEachDriveToItsFolder) {
    SetDrives(
        {{"D:\\", folder / "disk", DriveCdRom}, {"C:\\", folder}, {"E:\\", folder / "disk", DriveRemovable, false}});
    EXPECT_EQ(NativePath("D:\\..\\..\\Update3.dat"), folder / "disk/Update3.dat");
    EXPECT_EQ(HostPath(folder / "disk/Update3.dat"), "D:\\Update3.dat");
    EXPECT_EQ(HostPath(folder / "Components"), "C:\\Components");
    EXPECT_EQ(HostPath("/elsewhere/x"), "\\elsewhere\\x");
    EXPECT_EQ(NativePath("F:\\x"), fs::path());
    EXPECT_EQ(NativePath("E:\\x"), fs::path());
    EXPECT_EQ(GetDriveTypeA("d:\\"), 5u);
    EXPECT_EQ(GetDriveTypeA("F:\\"), 1u);
    ASSERT_TRUE(Drives());
    EXPECT_EQ(Drives()->front().root, "C:\\");
    RefuseDrives(true);
    EXPECT_FALSE(Drives());
}

TEST_F(Paths, SetsTheLastErrorWhenAFileOperationFails) {
    const auto error = [](bool done) { return done ? 0 : GetLastError(); };
    EXPECT_EQ(error(CreateNewFile("C:\\new.txt")), 0u);
    EXPECT_EQ(error(CreateNewFile("C:\\NEW.txt")), 80u);
    EXPECT_EQ(error(CreateNewFile("C:\\none\\new.txt")), 3u);
    EXPECT_EQ(error(CreateFolder("C:\\components")), 80u);
    EXPECT_EQ(error(CreateFolder("C:\\Fresh")), 0u);
    EXPECT_EQ(error(ReadWholeFile("C:\\missing").has_value()), 2u);
    EXPECT_EQ(error(ReadWholeFile("Q:\\missing").has_value()), 3u);
    EXPECT_EQ(error(ReadWholeFile("C:\\Fresh").has_value()), 5u);
    EXPECT_EQ(FileAttributes("C:\\fresh"), 0x10u);
    EXPECT_EQ(FileAttributes("C:\\new.txt"), 0x80u);
    EXPECT_EQ(FileAttributes("C:\\missing"), noAttributes);
    EXPECT_EQ(FileAttributes(nullptr), noAttributes);
    EXPECT_TRUE(IsFile("C:\\new.txt"));
    EXPECT_FALSE(IsFile("C:\\fresh"));
    EXPECT_FALSE(IsFile("C:\\missing"));
}

TEST_F(Paths, ReadsNoPipeNoDeviceAndNoHugeFile) {
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    fs::create_symlink("/dev/null", folder / "device");
    std::ofstream(folder / "huge") << "x";
    fs::resize_file(folder / "huge", (256 << 20) + 1);
    for (const char* path : {"C:\\pipe", "C:\\device", "C:\\huge"})
        EXPECT_FALSE(ReadWholeFile(path).has_value()) << path;
}

TEST_F(Paths, KeepsItsTemporaryFolderPrivate) {
    ASSERT_EQ(TempFolder(), "C:\\Temp\\");
    struct stat info {};
    ASSERT_EQ(stat(NativePath("C:\\Temp").c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0700u);
    SetTempFolder("");
    EXPECT_EQ(TempFolder(), "");
}

} // namespace
