// The bookshop's two users pay taxes and file forms while computers fail, responses get lost or come twice, and one
// user locks the checks that the other needs. The agencies acknowledge or reject, and months pass. At no time may a
// payment be made twice, be deleted after the engine took it, or be reported wrongly. After one good synchronisation
// the engine and the company file hold the same payments and forms.
#include "app/example/services.h"
#include "tests/simulation/harness.h"
#include "tests/simulation/paymentbooks.h"

#include <gmock/gmock.h>

#include <map>

namespace {

class TaxSimulation : public Harness {
public:
    TaxSimulation() : Harness(Example::Bookshop) {}

protected:
    // Returns the failure to put before the command.
    std::string Prepare(const std::string& trouble, User& other) {
        // The ranges match what a command reaches: as a whole, and from its first request on.
        static const std::map<std::string, std::pair<std::int64_t, std::int64_t>> reach{
            {"write", {50, 30}}, {"refuse", {10, 6}}, {"begin", {8, 6}},
            {"end", {8, 6}},     {"lock", {3, 2}},    {"read", {200, 60}}};
        if (const auto found = reach.find(trouble); found != reach.end()) {
            if (Pick(3) == 0) return Fail(trouble, found->second.first);
            return "fail posted 0 " + Fail(trouble, found->second.second);
        }
        if (trouble == "pause") return Fail(trouble, Pick(3) == 0 ? 2 : 1);
        if (trouble == "offline") return Fail(trouble, 1);
        if (trouble == "hold" || trouble == "token") Do(other, trouble);
        else Misbehave(trouble, host::LocalService::Pass::EFile);
        return "";
    }

    void ExchangeWithTrouble() {
        static constexpr std::array verbs{"tax", "tax", "tax", "form", "form", "sync"};
        User& user = RandomUser();
        std::string failures = Prepare(Deal(m_troubles), OtherThan(user));
        if (Pick(3) == 0) failures += Prepare(OneOf(m_troubles.all), OtherThan(user));
        const std::string verb = OneOf(verbs);
        const std::size_t before = Held().size();
        SetServiceClock();
        const std::string outcome = DoWithPause(user, failures + verb, {"hold", "hold", "sync", "tax"});
        m_service.Behave();

        const auto held = Held();
        const std::size_t taken = held.size() - before;
        const bool reportsNothing = verb == "sync" || outcome.starts_with("not sent") || outcome.starts_with("stopped");
        EXPECT_LE(taken, reportsNothing ? 0u : 1u) << outcome;
        EXPECT_GE(taken, !reportsNothing && outcome.starts_with("done") ? 1u : 0u) << outcome;
        EXPECT_EQ(TaxViolations(m_office.company, held), Entries());
        if (Pick(2)) Do(RandomUser(), "look"); // closes the windows that hold locks
    }

    // Most decisions are rejections, since they leave something to pay and file.
    void AgenciesDecide() {
        const bool acknowledge = Pick(5) == 0;
        m_service.DecideForAgency(m_userId, "", acknowledge);
        Note(acknowledge ? "the agencies acknowledge" : "the agencies reject");
    }

    void SynchroniseAndCompare() {
        for (const auto& user : m_users) Do(*user, "look");
        EXPECT_EQ(Do(RandomUser(), "sync"), "done: ");
        EXPECT_EQ(Differences({TaxEntriesOfFile(m_office.company), {}}, TaxEntriesOfService(Held())), "");
        // The bookshop's paychecks are marked, and are not sent here.
        EXPECT_THAT(LeftOvers(m_office.company), testing::Each(testing::StartsWith("still marked")));
    }

private:
    std::vector<host::EFileSubmission> Held() const { return m_service.EFileSubmissions(m_userId); }

    const std::string m_userId = example::bookshopSubscription.userId;
    Deck m_troubles{{"write", "write",     "write",   "write",   "refuse",  "refuse",   "begin",   "end",
                     "lock",  "read",      "read",    "pause",   "pause",   "offline",  "hold",    "token",
                     "token", "wrong-pin", "gateway", "gateway", "missing", "no-token", "several", "cut"}};
};

TEST_P(TaxSimulation, EachPaymentAndFormIsHeldOnceAfterFailures) {
    constexpr std::int32_t rounds = 6, exchangesPerRound = 8; // together they use each trouble twice
    for (std::int32_t round = 1; round <= rounds && !HasFailure(); ++round) {
        SCOPED_TRACE("seed " + std::to_string(GetParam()) + ", round " + std::to_string(round));
        DaysPass(30 + Pick(25));
        for (std::int32_t i = 0; i < exchangesPerRound && !HasFailure(); ++i) {
            ExchangeWithTrouble();
            if (Pick(3) == 0) AgenciesDecide();
        }
        SynchroniseAndCompare();
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, TaxSimulation, testing::ValuesIn(Seeds({1, 2})), testing::PrintToStringParamName());

} // namespace
