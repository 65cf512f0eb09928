#include "tests/storehost/otheruser.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/database.h"
#include "host/storehost/locks.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "tests/fixture/socketlines.h"
#include "tests/storehost/sample.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <sstream>
#include <thread>
#include <vector>

namespace {
using namespace std::chrono_literals;

constexpr int childLine = 3;
constexpr const char* childMark = "STORE_CHILD";

std::string YesNo(bool yes) { return yes ? "yes" : "no"; }

std::string Lock(std::istringstream& arguments, std::vector<LockHold>& holds) {
    std::uint32_t kind = 0, group = 0, record = 0;
    arguments >> kind >> group >> record;
    LockResult result = TakeLock({static_cast<LockKind>(kind), static_cast<std::uint16_t>(group), record});
    if (!result.hold) return "no " + std::to_string(result.status) + " " + result.holderName;
    holds.push_back(std::move(result.hold));
    return "yes";
}

// Locks every second transaction from `first` on, and returns how many locks it got.
std::string LockMany(std::istringstream& arguments, std::vector<LockHold>& holds) {
    std::uint32_t first = 0, count = 0, got = 0;
    arguments >> first >> count;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (holds.emplace_back(TakeLock({LockKind::Transaction, 0, first + 2 * i}).hold)) ++got;
    }
    return std::to_string(got);
}

std::string LockAndFreeForEver() {
    for (;;) {
        std::vector<LockHold> holds;
        std::istringstream arguments("1 500");
        LockMany(arguments, holds);
    }
}

std::string Insert(std::istringstream& arguments) {
    int count = 0;
    std::size_t size = 0;
    arguments >> count >> size;
    SampleRecord record;
    record.name = std::string(size, 'x');
    for (int i = 0; i < count; ++i) {
        if (Samples().Insert(record) == 0) return CompanyFile::LastError();
    }
    return "yes";
}

// Keeps inserting two records per transaction, so the stored count must always be even.
std::string PairsForEver() {
    for (SampleRecord record;;) {
        RollbackOnExit transaction;
        Samples().Insert(record);
        record.name.assign(5000, 'p');
        Samples().Insert(record);
        if (!transaction.Commit()) return CompanyFile::LastError();
    }
}

std::string CountUp(std::istringstream& arguments) {
    int times = 0;
    arguments >> times;
    CountTogether(times);
    return "yes";
}

// Converting an old file takes a while and leaves one record.
std::string ConvertSlowly() {
    CompanyFile::OnOldVersion([](std::int32_t) {
        Samples().Insert({});
        usleep(200000);
    });
    return "yes";
}

std::string LimitFiles(std::istringstream& arguments) {
    rlimit limit{};
    arguments >> limit.rlim_cur;
    limit.rlim_max = limit.rlim_cur;
    std::signal(SIGXFSZ, SIG_IGN);
    return YesNo(setrlimit(RLIMIT_FSIZE, &limit) == 0);
}

std::string Do(const std::string& command, std::vector<LockHold>& holds) {
    std::istringstream arguments(command);
    std::string verb, path, user;
    arguments >> verb;
    if (verb == "open" && arguments >> user && std::getline(arguments >> std::ws, path)) {
        return CompanyFile::Open(path, user), "yes";
    }
    if (verb == "close") return CompanyFile::Close(), "yes";
    if (verb == "lock") return Lock(arguments, holds);
    if (verb == "lockmany") return LockMany(arguments, holds);
    if (verb == "churn") return WriteLine(childLine, "yes"), LockAndFreeForEver();
    if (verb == "free") return holds.clear(), "yes";
    if (verb == "begin") return YesNo(CompanyFile::Active()->Begin());
    if (verb == "end") return YesNo(CompanyFile::Active()->End());
    if (verb == "endlater") return std::this_thread::sleep_for(1500ms), YesNo(CompanyFile::Active()->End());
    if (verb == "shorttimeout") return ActiveDatabase()->busyTimeout = 20ms, "yes";
    if (verb == "longtimeout") return ActiveDatabase()->busyTimeout = 5min, "yes";
    if (verb == "insert") return Insert(arguments);
    if (verb == "count") return std::to_string(Samples().Count());
    if (verb == "rename") return RunSql("UPDATE sample SET name = 'changed'"), "yes";
    if (verb == "convert") return ConvertSlowly();
    if (verb == "countup") return CountUp(arguments);
    if (verb == "pairs") return PairsForEver();
    if (verb == "limit") return LimitFiles(arguments);
    if (verb == "nobody") return YesNo(setgid(65534) == 0 && setuid(65534) == 0);
    return "unknown command";
}
} // namespace

void CountTogether(int times) {
    while (times > 0) {
        const LockResult lock = TakeLock({LockKind::ListElement, 1, 1});
        if (!lock.hold) continue;
        SampleRecord before;
        Samples().Load(1, before);
        SampleRecord now = before;
        ++now.big;
        if (Samples().Update(1, before, now)) --times;
    }
}

// Not a test: the main loop of the other process.
TEST(OtherUser, DISABLED_Works) {
    if (!std::getenv(childMark)) GTEST_SKIP();
    Samples();
    std::vector<LockHold> holds;
    for (std::string command = ReadLine(childLine); !command.empty(); command = ReadLine(childLine)) {
        try {
            WriteLine(childLine, Do(command, holds));
        } catch (const std::exception& error) {
            WriteLine(childLine, error.what());
        }
    }
    _exit(0);
}

OtherUser::OtherUser() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) std::abort();
    m_process = fork();
    if (m_process == 0) {
        dup2(ends[1], childLine);
        setenv(childMark, "1", 1);
        const int quiet = open("/dev/null", O_WRONLY);
        dup2(quiet, STDOUT_FILENO);
        execl("/proc/self/exe", "test", "--gtest_also_run_disabled_tests", "--gtest_filter=OtherUser.DISABLED_Works",
              nullptr);
        _exit(1);
    }
    close(ends[1]);
    m_line = ends[0];
}

OtherUser::~OtherUser() {
    Kill();
    close(m_line);
}

void OtherUser::Send(const std::string& command) { WriteLine(m_line, command); }

std::string OtherUser::Request(const std::string& command) {
    Send(command);
    return ReadLine(m_line);
}

void OtherUser::Kill() {
    if (m_process <= 0) return;
    kill(m_process, SIGKILL);
    waitpid(m_process, nullptr, 0);
    m_process = -1;
}
