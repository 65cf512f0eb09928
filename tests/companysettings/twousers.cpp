// Several users of one company file, each in a process of its own, take numbers and change preferences at the same
// time.
#include "host/companysettings/dynamicprefs.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/database.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

using namespace std::chrono_literals;

namespace {
constexpr std::uint32_t numbersEach = 150;

constexpr const char* users[] = {"first", "second", "third"};

std::filesystem::path ListOf(const std::filesystem::path& company, const std::string& user) {
    return company.parent_path() / (user + ".txt");
}

// Each user also changes a different preference, which the other users must not undo.
void Work(const std::filesystem::path& company, const std::string& user) {
    CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    std::ofstream taken(ListOf(company, user));
    for (const char* other : users) {
        while (!std::filesystem::exists(ListOf(company, other))) std::this_thread::sleep_for(1ms);
    }
    ActiveDatabase()->busyTimeout = 5min; // a change may wait long on a busy machine, and none may be refused
    for (std::uint32_t i = 1; i <= numbersEach; ++i, std::this_thread::sleep_for(1ms)) {
        taken << payroll.IncLocalNextPayCheckID() << '\n';
        const std::string round = std::to_string(i);
        if (user == "first") payroll.SetWendraToken(round);
        else if (user == "second") payroll.SetPrincipalName(round);
        else payroll.SetPrincipalTitle(round);
    }
}

pid_t Start(const std::filesystem::path& company, const char* user) {
    const pid_t process = fork();
    if (process != 0) return process;
    setenv("COMPANY_FILE", company.c_str(), 1);
    setenv("COMPANY_USER", user, 1);
    execl("/proc/self/exe", "test", "--gtest_also_run_disabled_tests", "--gtest_filter=OtherUser.DISABLED_TakesNumbers",
          "--gtest_brief=1", static_cast<char*>(nullptr));
    _exit(127);
}
} // namespace

TEST(OtherUser, DISABLED_TakesNumbers) {
    const char* company = std::getenv("COMPANY_FILE");
    const char* user = std::getenv("COMPANY_USER");
    if (!company || !user) GTEST_SKIP() << "started by the test below";
    CompanyFile::Open(company, user);
    Work(company, user);
    CompanyFile::Close();
}

TEST(SeveralUsers, GetEachNumberOnceAndKeepTheirOwnChanges) {
    std::string folder = (std::filesystem::temp_directory_path() / "users-XXXXXX").string();
    ASSERT_NE(mkdtemp(folder.data()), nullptr);
    const std::filesystem::path company = std::filesystem::path(folder) / "company.vxw";
    CompanyFile::Create(company);

    const pid_t others[] = {Start(company, "first"), Start(company, "second")};
    Work(company, "third");
    for (const pid_t process : others) {
        int status = -1;
        ASSERT_EQ(waitpid(process, &status, 0), process);
        EXPECT_EQ(status, 0);
    }

    std::vector<std::uint32_t> taken;
    for (const char* user : users) {
        std::ifstream list(ListOf(company, user));
        for (std::uint32_t number; list >> number;) taken.push_back(number);
    }
    std::ranges::sort(taken);
    ASSERT_EQ(taken.size(), 3 * numbersEach);
    for (std::uint32_t i = 0; i < taken.size(); ++i) ASSERT_EQ(taken[i], i + 1);

    const CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    const std::string last = std::to_string(numbersEach);
    EXPECT_EQ(payroll.GetLocalNextPayCheckID(), taken.size() + 1);
    EXPECT_EQ(payroll.GetWendraToken(), last);
    EXPECT_EQ(payroll.GetPrincipalName(), last);
    EXPECT_EQ(payroll.GetPrincipalTitle(), last);
    CompanyFile::Close();
    std::filesystem::remove_all(folder);
}
