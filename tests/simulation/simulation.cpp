// A company goes through random edits, voids, deletions and sends by two users, while computers fail, connections are
// cut, replies get lost or garbled, and one user locks records that the other needs. After each round, one successful
// send must recover from all failures: the service has the same data as the company file, and nothing is left over.
//
//     test_simulation         runs a few fixed seeds
//     test_simulation SEED    runs only that seed
#include "app/host/localservice.h"
#include "tests/simulation/books.h"
#include "tests/simulation/user.h"

#include <gmock/gmock.h>

#include <unistd.h>
#include <array>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <iostream>
#include <random>
#include <set>
#include <stdexcept>

namespace {

using host::LocalService;

std::vector<std::uint64_t> seeds{1, 2, 3, 4, 5, 6, 7, 8, 12};
constexpr std::int32_t rounds = 4;

// Creates the folder in memory if possible, since every write is synced.
std::string NewFolder() {
    const bool inMemory = !std::getenv("TMPDIR") && access("/dev/shm", W_OK) == 0;
    std::string pattern = (inMemory ? "/dev/shm" : std::filesystem::temp_directory_path().string()) + "/companyXXXXXX";
    if (!mkdtemp(pattern.data())) throw std::runtime_error("There is no temporary folder.");
    return pattern;
}

class Simulation : public testing::TestWithParam<std::uint64_t> {
public:
    Simulation() : m_random(GetParam()), m_folder(NewFolder()), m_service(m_folder + "/service") {
        constexpr std::int64_t day = 86400, noon2026 = 1767286800;
        m_office = {.company = m_folder + "/Our Company.pay",
                    .cloud = GetParam() % 4 == 0,
                    .service = m_service.Address(),
                    .authority = m_service.AuthorityPath(),
                    .now = noon2026 + Pick(365) * day};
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

    // Runs a send with a random failure while the other user keeps working.
    void SendWithFailure() {
        User& sender = RandomUser();
        User& other = &sender == m_users[0].get() ? *m_users[1] : *m_users[0];
        std::string command = "send";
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
        if (otherSends) Do(other, "send");
        CheckOutcome(sender, command, sender.WaitForOutcome());
        m_service.Behave();
        for (const std::string& company : m_service.Companies())
            m_withdrawn.merge(WithdrawalsOfService(m_service.Holdings(company)));
        if (Pick(2)) Do(RandomUser(), "update"); // if this wrongly frees a paycheck, the next step may delete it
        for (std::int64_t left = Pick(4); left > 0; --left) Do(RandomUser(), "regret");
    }

    void SuccessfulSend() {
        for (const auto& user : m_users) Do(*user, "look"); // closes the windows that hold locks
        User& sender = RandomUser();
        m_service.SetClock(m_office.now);
        EXPECT_TRUE(Do(sender, "send").starts_with("sent, status 1"));
        for (const auto& user : m_users) EXPECT_EQ(Do(*user, "look"), "nothing waits");
    }

    void Compare() {
        const std::vector<std::string> companies = m_service.Companies();
        ASSERT_EQ(companies.size(), 1u);
        const Books file = EntriesOfFile(m_office.company, m_office.cloud);
        const host::ServiceHoldings held = m_service.Holdings(companies[0]);
        EXPECT_EQ(Differences(file, EntriesOfService(held)), "");
        // The comparison above would also pass if a withdrawal had been overwritten.
        EXPECT_THAT(WithdrawalsOfService(held), testing::IsSupersetOf(m_withdrawn));
        EXPECT_EQ(LeftOvers(m_office.company), Entries());
    }

private:
    std::mt19937_64 m_random;
    std::string m_folder;
    LocalService m_service;
    Office m_office;
    std::array<std::unique_ptr<User>, 2> m_users;
    std::deque<std::string> m_steps;
    std::set<std::string> m_withdrawn; // every withdrawal seen at the service so far
};

TEST_P(Simulation, ServiceMatchesCompanyFileAfterFailures) {
    for (std::int32_t round = 1; round <= rounds && !HasFailure(); ++round) {
        SCOPED_TRACE("seed " + std::to_string(GetParam()) + ", round " + std::to_string(round));
        Work();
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
