// A company goes through random edits, voids, deletions and sends by two users, while computers fail, connections are
// cut, replies get lost or garbled, and one user locks records that the other needs. Meanwhile the provider's staff
// change the bakery's records, and days pass. After each round a user who follows the messages must be able to send.
// Then the service has the same data as the company file, nobody was paid twice, and nothing is left over.
//
//     test_simulation         runs a few fixed seeds
//     test_simulation SEED    runs only that seed
#include "app/example/services.h"
#include "app/host/localservice.h"
#include "exchange/psstat.h"
#include "tests/simulation/books.h"
#include "tests/simulation/provider.h"
#include "tests/simulation/user.h"

#include <gmock/gmock.h>

#include <unistd.h>
#include <array>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <random>
#include <set>
#include <stdexcept>

namespace {

using host::LocalService;

std::vector<std::uint64_t> seeds{1, 2, 3, 4, 5, 6, 7, 8, 12};
constexpr std::int32_t rounds = 4;
constexpr std::int64_t day = 86400;

// Creates the folder in memory if possible, since every write is synced.
std::string NewFolder() {
    const bool inMemory = !std::getenv("TMPDIR") && access("/dev/shm", W_OK) == 0;
    std::string pattern = (inMemory ? "/dev/shm" : std::filesystem::temp_directory_path().string()) + "/companyXXXXXX";
    if (!mkdtemp(pattern.data())) throw std::runtime_error("There is no temporary folder.");
    return pattern;
}

class Simulation : public testing::TestWithParam<std::uint64_t> {
public:
    Simulation()
        : m_random(GetParam()),
          m_folder(NewFolder()),
          m_service(m_folder + "/service"),
          m_provider(m_service, example::bakerySubscription.userId) {
        constexpr std::int64_t noon2026 = 1767286800;
        m_office = {.company = m_folder + "/Our Company.pay",
                    .cloud = GetParam() % 4 == 0,
                    .service = m_service.Address(),
                    .authority = m_service.AuthorityPath(),
                    .now = noon2026 + Pick(365) * day};
        if (!m_office.cloud)
            m_service.SetServices(
                example::bakerySubscription.userId, LocalService::Status::Active, LocalService::Status::Active);
        m_users[0] = std::make_unique<User>(m_office, "Rosa", m_folder + "/rosa");
        m_users[1] = std::make_unique<User>(m_office, "Tomas", m_folder + "/tomas");
    }
    ~Simulation() override {
        if (HasFailure()) {
            std::cout << "Again: ./test simulation " << GetParam() << "\nThe last steps:\n";
            for (const std::string& step : m_steps) std::cout << "  " << step << "\n";
            std::cout << "Files: " << m_folder << std::endl;
            return;
        }
        for (auto& user : m_users) user.reset();
        std::filesystem::remove_all(m_folder);
    }

protected:
    std::int64_t Pick(std::int64_t count) {
        return static_cast<std::int64_t>(m_random() % static_cast<std::uint64_t>(count));
    }
    template <class List>
    const auto& OneOf(const List& list) {
        return list[static_cast<std::size_t>(Pick(static_cast<std::int64_t>(std::size(list))))];
    }
    User& RandomUser() { return *m_users[static_cast<std::size_t>(Pick(2))]; }
    User& OtherThan(const User& user) { return &user == m_users[0].get() ? *m_users[1] : *m_users[0]; }

    void Note(const std::string& step) {
        constexpr std::size_t kept = 60;
        m_steps.push_back(step);
        if (m_steps.size() > kept) m_steps.pop_front();
        if (std::getenv("SIMULATION_TALKS")) std::cout << step << std::endl;
    }
    std::string CheckOutcome(User& user, const std::string& command, const std::string& outcome) {
        Note(user.Name() + ": " + command + " -> " + outcome);
        EXPECT_FALSE(outcome.starts_with("FAILED") || outcome == "CRASHED") << m_steps.back();
        return outcome;
    }
    std::string Do(User& user, std::string command) {
        command += " " + std::to_string(Pick(1'000'000'000));
        return CheckOutcome(user, command, user.Do(command));
    }

    std::string RandomEdit() {
        static constexpr std::array verbs{
            "pay",    "pay",     "pay",  "change",   "change",   "change", "void", "void",  "delete", "delete", "hire",
            "person", "dismiss", "item", "makeitem", "dropitem", "open",   "open", "close", "agency", "agency"};
        return OneOf(verbs);
    }
    // The ranges match what a command reaches: an edit writes about thirty times, a send shows about a hundred steps.
    std::string RandomFailure(bool sends) {
        struct Kind {
            const char* name;
            std::int64_t ofEdits, ofSends;
        };
        static constexpr std::array<Kind, 8> kinds{
            {{"write", 26, 26},
             {"write", 26, 26},
             {"refuse", 20, 60},
             {"begin", 4, 20},
             {"end", 4, 20},
             {"lock", 3, 30},
             {"step", 1, 110},
             {"cancel", 1, 110}}};
        const Kind& kind = kinds[static_cast<std::size_t>(Pick(sends ? 8 : 6))];
        return std::string("fail ") + kind.name + " " + std::to_string(Pick(sends ? kind.ofSends : kind.ofEdits)) + " ";
    }

    void Work() {
        for (std::int64_t left = 4 + Pick(12); left > 0; --left)
            Do(RandomUser(), (Pick(4) == 0 ? RandomFailure(false) : "") + RandomEdit());
    }

    // The garage would take none of the staff's changes.
    void TimePasses() {
        for (std::int64_t left = m_office.cloud || Pick(2) ? 0 : 1 + Pick(4); left > 0; --left)
            Note("the staff: " + m_provider.Work(m_random(), m_office.now));
        if (Pick(4) != 0) return;
        const std::int64_t days = 1 + Pick(Pick(2) ? 12 : 75);
        m_office.now += days * day;
        Note(std::to_string(days) + " days pass");
    }

    void Observe() {
        for (const std::string& company : m_service.Companies()) {
            const host::ServiceHoldings held = m_service.Holdings(company);
            m_withdrawn.merge(WithdrawalsOfService(held));
            m_deposits.Observe(held, m_provider.Added());
        }
    }

    // Runs a send with a random failure while the other user keeps working.
    void SendWithFailure() {
        User& sender = RandomUser();
        User& other = OtherThan(sender);
        std::string command = "send";
        if (Pick(2)) Do(sender, "postpone");
        bool otherSends = Pick(3) == 0;
        switch (Pick(5)) {
        case 0:
        case 1: command = RandomFailure(true) + command; break;
        case 2: // the worst case: the service has accepted the data, but the company gets no confirmation
            m_service.Misbehave("cut", 1, LocalService::Pass::Data);
            Note("the service: its response to the data is lost");
            break;
        default: {
            const std::string fault = OneOf(m_service.Misbehaviours());
            const auto pass = static_cast<LocalService::Pass>(1 + Pick(2));
            m_service.Misbehave(fault, 1, pass);
            Note("the service: " + fault + (pass == LocalService::Pass::Data ? " with the data" : " at first"));
            if (fault != "silence" && fault != "endless") break;
            command = "fail step " + std::to_string(Pick(40)) + " " + command; // ends a send that would hang
            otherSends = false;
        }
        }
        command += " " + std::to_string(Pick(1'000'000'000));
        m_service.SetClock(m_office.now);
        sender.Post(command);
        for (std::int64_t left = Pick(4); left > 0; --left) Do(other, RandomEdit());
        Observe();
        if (otherSends) Do(other, "send");
        CheckOutcome(sender, command, sender.WaitForOutcome());
        m_service.Behave();
        Observe();
        TimePasses();
        m_service.SetClock(m_office.now);
        if (Pick(2)) Do(RandomUser(), "update"); // if this wrongly frees a paycheck, the next step may delete it
        for (std::int64_t left = Pick(4); left > 0; --left) Do(RandomUser(), "regret");
    }

    void SuccessfulSend() {
        for (const auto& user : m_users) Do(*user, "look"); // closes the windows that hold locks
        User& sender = RandomUser();
        m_service.SetClock(m_office.now);
        const auto stopped = [](PSStatErrCode code) { return "not sent, status " + std::to_string(code) + ":"; };
        std::string outcome = Do(sender, "send");
        // At worst the first reason comes again, for paychecks that an update has freed.
        for (std::int32_t triesLeft = 4; triesLeft > 0 && !outcome.starts_with("sent"); --triesLeft) {
            if (outcome.starts_with("too late")) Do(sender, "postpone");
            else if (outcome.starts_with(stopped(PSStatNeedsSingleUser))) OtherThan(sender).Kill();
            else if (!outcome.starts_with(stopped(PSStatSuccessWithText))) break;
            outcome = Do(sender, "send");
        }
        EXPECT_THAT(outcome, testing::StartsWith("sent, status 1"));
        EXPECT_THAT(outcome, testing::Not(testing::HasSubstr("could not get the payroll update")));
        Observe();
        for (const auto& user : m_users) EXPECT_EQ(Do(*user, "look"), "nothing waits");
    }

    void Compare() {
        const std::vector<std::string> companies = m_service.Companies();
        ASSERT_EQ(companies.size(), 1u);
        const Books file = EntriesOfFile(m_office.company, m_office.cloud, m_provider.Added());
        const host::ServiceHoldings held = m_service.Holdings(companies[0]);
        EXPECT_EQ(Differences(file, EntriesOfService(held, m_provider.Added())), "");
        // The comparison above would also pass if a withdrawal had been overwritten.
        EXPECT_THAT(WithdrawalsOfService(held), testing::IsSupersetOf(m_withdrawn));
        EXPECT_EQ(LeftOvers(m_office.company), Entries());
        EXPECT_EQ(m_deposits.Withdrawn(), m_deposits.Ordered());
        std::ifstream log(m_folder + "/service/service.log");
        EXPECT_TRUE(log);
        for (std::string line; std::getline(log, line);)
            EXPECT_THAT(line, testing::Not(testing::HasSubstr("disburse advice")));
    }

private:
    std::mt19937_64 m_random;
    std::string m_folder;
    LocalService m_service;
    Provider m_provider;
    Office m_office;
    std::array<std::unique_ptr<User>, 2> m_users;
    std::deque<std::string> m_steps;
    std::set<std::string> m_withdrawn; // every withdrawal seen at the service so far
    Deposits m_deposits;
};

TEST_P(Simulation, ServiceMatchesCompanyFileAfterFailures) {
    for (std::int32_t round = 1; round <= rounds && !HasFailure(); ++round) {
        SCOPED_TRACE("seed " + std::to_string(GetParam()) + ", round " + std::to_string(round));
        Work();
        TimePasses();
        for (std::int64_t left = 1 + Pick(4); left > 0; --left) {
            SendWithFailure();
            if (Pick(2)) Work();
        }
        SuccessfulSend();
        Compare();
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, Simulation, testing::ValuesIn(seeds), testing::PrintToStringParamName());

} // namespace

int main(int count, char** arguments) {
    if (count > 1 && arguments[1] == std::string(userOption)) return RunAsUser(count, arguments);
    if (count > 1 && arguments[1][0] != '-') seeds = {std::strtoull(arguments[1], nullptr, 10)};
    testing::InitGoogleTest(&count, arguments);
    return RUN_ALL_TESTS();
}
