// The program and its state folder: first starts, a full disk, damaged files, reset, the log.
#include "app/host/localservice.h"
#include "app/host/wholefile.h"
#include "host/hostshell/application.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/statement.h"
#include "host/storehost/users.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

#include <sqlite3.h>
#include <sys/resource.h>

#include <future>
#include <set>

namespace {

namespace fs = std::filesystem;
using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

constexpr char bakeryUserId[] = "100200301";

class State : public TerminalTest {
public:
    ~State() override { CompanyFile::Close(); }

    void Put(const std::string& name, const std::string& text) const {
        const fs::path path = fs::path(state) / name;
        fs::create_directories(path.parent_path());
        std::ofstream(path) << text;
    }
    std::set<std::string> Files() const {
        std::set<std::string> names;
        for (const auto& entry : fs::recursive_directory_iterator(state)) {
            if (!entry.is_directory()) names.insert(entry.path().lexically_relative(state));
        }
        return names;
    }
    std::int32_t StatusAtService(const std::string& name) const {
        sqlite3* account = nullptr;
        sqlite3_open((state + "/service/" + bakeryUserId + ".account").c_str(), &account);
        std::int32_t status = -1;
        const auto take = [](void* to, int, char** values, char**) {
            *static_cast<std::int32_t*>(to) = std::atoi(values[0]);
            return 0;
        };
        const std::string query = "SELECT value FROM setting WHERE name = '" + name + "'";
        sqlite3_exec(account, query.c_str(), take, &status, nullptr);
        sqlite3_close(account);
        return status;
    }
    // No file of that run can grow beyond the size.
    Outcome RunWithFileLimit(const Arguments& args, rlim_t bytes) const {
        rlimit former{};
        getrlimit(RLIMIT_FSIZE, &former);
        const rlimit tight{bytes, former.rlim_max};
        const auto handler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &tight);
        const Outcome outcome = Run(args);
        setrlimit(RLIMIT_FSIZE, &former);
        std::signal(SIGXFSZ, handler);
        return outcome;
    }
};

TEST_F(State, ResetRemovesOnlyWhatTheProgramMade) {
    const std::set<std::string> own = {"service/notes.txt", "SharedInfo/notes.txt", "bakery.company.backup"};
    for (const std::string& name : own) Put(name, "mine");
    ASSERT_EQ(Run({}).code, 0);
    EXPECT_EQ(Run({"reset"}).code, 0);
    EXPECT_EQ(Files(), own);

    Put("application/letter.txt", "mine");
    const Outcome refused = Run({"show"});
    EXPECT_EQ(refused.code, 1);
    EXPECT_THAT(refused.text, HasSubstr("was not made by this program"));
    EXPECT_EQ(Run({"reset"}).code, 0);
    EXPECT_TRUE(Files().contains("application/letter.txt"));
}

TEST_F(State, ARunningStepIsASecondUserAndHoldsBackAReset) {
    Start({"update"});
    ASSERT_TRUE(Shows("PIN of the payroll service"));
    CompanyFile::Open(state + "/bakery.company");
    EXPECT_EQ(CountUsers(), 2);
    EXPECT_TRUE(MultiUserMode());
    CompanyFile::Close();

    SecondTerminal reset(state);
    reset.Start({"reset"});
    EXPECT_TRUE(reset.Shows("The reset waits"));
    EXPECT_TRUE(Files().contains("bakery.company"));
    Type(Pin() + "\n");
    EXPECT_EQ(End(), 0) << shown;
    EXPECT_EQ(reset.End(), 0);
    EXPECT_TRUE(fs::is_empty(state));
}

TEST_F(State, FirstStartsAtOnceMakeOneCompany) {
    std::vector<std::future<Outcome>> starts(4);
    for (auto& start : starts) start = std::async(std::launch::async, [this] { return Run({"show"}); });
    std::int32_t made = 0;
    for (auto& start : starts) {
        const Outcome outcome = start.get();
        EXPECT_EQ(outcome.code, 0) << outcome.text;
        made += outcome.Count("Making the example company");
    }
    EXPECT_EQ(made, 1);
    EXPECT_EQ(CompanyFile::Open(state + "/bakery.company").CheckIntegrity(), "");
    EXPECT_FALSE(MultiUserMode());
}

TEST_F(State, AFullDiskAtTheFirstStartLeavesNothingHalfMade) {
    bool started = false;
    for (rlim_t limit = 16; !started; limit += std::min<rlim_t>(limit * 15, 150'000)) {
        SCOPED_TRACE(limit);
        ASSERT_LT(limit, 10'000'000u);
        const Outcome outcome = RunWithFileLimit({"show"}, limit);
        started = outcome.code == 0;
        EXPECT_EQ(Files().contains("bakery.company"), started);
        EXPECT_EQ(outcome.Has("Free some space"), !started) << outcome.text;
    }
    const std::string settings = host::ReadFile(state + "/application/VXData.ini");
    EXPECT_THAT(Run({}).text, ContainsRegex("paychecks +6\n"));
    Run({"reset"});
    Run({"show"});
    EXPECT_EQ(settings, host::ReadFile(state + "/application/VXData.ini"));
}

TEST_F(State, ACatalogueThatWasChangedOrCutIsNotSignedAgain) {
    Run({"show"});
    const std::string name = "application/Components/Payroll/DEROzurirav.dat";
    const std::string good = host::ReadFile(state + "/" + name);
    for (const std::string& bad : {good + "[Extra]\nKey=1\n", good.substr(0, good.size() / 2), std::string()}) {
        Put(name, bad);
        const Outcome refused = Run({"send"});
        EXPECT_EQ(refused.code, 1);
        EXPECT_THAT(refused.text, HasSubstr("catalogue was changed or is damaged"));
        EXPECT_EQ(host::ReadFile(state + "/" + name), bad);
    }
    fs::remove(state + "/" + name); // as the message advises
    EXPECT_THAT(Run({"send"}).text, EndsWith("\nAll is sent.\n"));
}

TEST_F(State, EscapeCodesInTextsAreNotPrinted) {
    Run({"show"});
    CompanyFile::Open(state + "/bakery.company");
    RunSql("UPDATE name SET name = ? || name", std::string("\x1B[2J\xC2\x9B"));
    CompanyFile::Close();
    for (const char* step : {"show", "send", "\x1B[2J\xC2\x9B"}) { // through printf, std::cout and std::cerr
        const Outcome outcome = Run({step});
        EXPECT_TRUE(outcome.Has("�[2J�")) << outcome.text;
        EXPECT_FALSE(outcome.Has("\x1B") || outcome.Has("\xC2\x9B"));
    }
}

TEST_F(State, TheLogRecordsFailuresButNoPin) {
    EXPECT_EQ(Run({"send"}, "https://localhost:1/payroll").code, 1);
    EXPECT_EQ(Run({"send"}).code, 0);
    Put("bakery.company", "not a database");
    EXPECT_THAT(Run({"show"}).text, HasSubstr("./run reset"));
    const std::string log = host::ReadFile(state + "/payroll.log");
    EXPECT_THAT(log, HasSubstr("The server does not answer."));
    EXPECT_THAT(log, HasSubstr("is not a company file"));
    EXPECT_THAT(log, Not(HasSubstr(Pin())));
    EXPECT_EQ(fs::status(state + "/payroll.log").permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST_F(State, AFeatureChangesAtTheServiceToo) {
    constexpr auto terminated = static_cast<std::int32_t>(host::LocalService::Status::Terminated);
    ASSERT_EQ(Run({"send"}).code, 0);
    EXPECT_EQ(Run({"feature", "DD", "TERMINATED"}).code, 0);
    EXPECT_EQ(StatusAtService("direct deposit"), terminated);
    host::LocalService(state + "/service").SetServices(bakeryUserId, {}, host::LocalService::Status::Terminated);
    EXPECT_EQ(Run({"feature", "DD", "ACTIVE"}).code, 0);
    EXPECT_NE(StatusAtService("direct deposit"), terminated);
    EXPECT_EQ(StatusAtService("tax service"), terminated); // the service's own change stays

    const Outcome fixed = Run({"feature", "WC", "TERMINATED"});
    EXPECT_EQ(fixed.code, 1);
    EXPECT_THAT(fixed.text, HasSubstr("WC cannot be changed"));
}

TEST_F(State, HelpAndACompanyAloneAreUnderstood) {
    for (const Arguments& args : {Arguments{"help"}, {"--help"}, {"-h"}, {"garage", "--help"}}) {
        const Outcome help = Run(args);
        EXPECT_EQ(help.code, 0);
        EXPECT_TRUE(help.Has("PAYROLL_STATE") && help.Has("PAYROLL_TODAY")) << help.text;
    }
    for (const Arguments& args : {Arguments{"help", "void"}, {"void", "--help"}})
        EXPECT_TRUE(Run(args).Has("./run void NUMBER [COMPANY]\n\nVoids")) << args.front();
    EXPECT_TRUE(fs::is_empty(state));
    EXPECT_EQ(Run({"garage"}).code, 0);
    EXPECT_TRUE(Files().contains("garage.company") && !Files().contains("bakery.company"));
}

} // namespace
