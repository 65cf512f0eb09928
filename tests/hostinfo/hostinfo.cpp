#include "host/small/hostinfo.h"

#include "host/hostshell/application.h"
#include "host/storehost/companyfile.h"
#include "tests/hostshell/packages.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <filesystem>

namespace {

TEST(HostInfo, BacksUpTheOpenCompanyFileWithOwnerOnlyAccess) {
    const Publisher publisher;
    const ApplicationFolder folder(publisher);
    const std::size_t before = CreatedBackups().size();
    EXPECT_FALSE(DoBackup(3401));
    CompanyFile::Create("C:\\company.vxw").SetProperty("mark", "kept");
    const std::string guid = CompanyFile::Active()->Guid();
    AuditTrailSave::BackupCompanyFile(GetVXCurDataFSSpec());
    ASSERT_TRUE(DoBackup(3401));
    CompanyFile::Active()->SetProperty("mark", "changed");
    CompanyFile::Close();
    ASSERT_EQ(CreatedBackups().size(), before + 1);
    const std::string backup = CreatedBackups().back();
    struct stat info {};
    ASSERT_EQ(stat(NativePath(backup.c_str()).c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0600u);
    const CompanyFile& copy = CompanyFile::Open(backup);
    EXPECT_EQ(copy.GetProperty("mark"), "kept");
    EXPECT_EQ(copy.Guid(), guid);
    CompanyFile::Close();
}

TEST(HostInfo, AProcessThatIsKilledLeavesNothingThatLooksLikeABackup) {
    const Publisher publisher;
    const ApplicationFolder folder(publisher);
    const pid_t child = fork();
    if (child == 0) {
        CompanyFile::Create("C:\\company.vxw");
        AuditTrailSave::BackupCompanyFile(GetVXCurDataFSSpec());
        const rlimit twoPages{8192, 8192};
        setrlimit(RLIMIT_FSIZE, &twoPages);
        std::signal(SIGXFSZ, [](int) { std::raise(SIGKILL); });
        _exit(DoBackup(3401));
    }
    int status = 0;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    ASSERT_TRUE(WIFSIGNALED(status));
    for (const auto& entry : std::filesystem::directory_iterator(folder.Path()))
        EXPECT_NE(entry.path().extension(), ".backup");
}

TEST(HostInfo, CountsTheRecordsOfTheOpenFile) {
    F2Data data;
    GetF2Data(data);
    EXPECT_TRUE(data.totalEmployees.IsEmpty());
    CompanyFile::Create(":memory:");
    GetF2Data(data);
    EXPECT_EQ(data.totalEmployees.str(), "0");
    EXPECT_EQ(data.totalTransactions, 0);
    CompanyFile::Close();
}

} // namespace
