/*
 * Runs a seeded simulation in which two users work on one company file against a local service.
 * Commands pass through Do to CheckOutcome, which records each step and fails the test on a bad
 * outcome. The choices come from one generator, so adding, removing or reordering a Pick changes
 * what an existing seed does. At the end the destructor either prints how to repeat a failed run
 * or deletes its folder.
 */
#include "tests/simulation/harness.h"

#include "app/example/services.h"
#include "host/hostbase/clocktime.h"

#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <optional>
#include <stdexcept>

namespace {

using host::LocalService;

constexpr std::int64_t day = 86400;

std::optional<std::uint64_t> onlySeed;

std::string NewFolder() {
    std::string pattern = (std::filesystem::temp_directory_path() / "company-XXXXXX").string();
    // mkdtemp writes the final name over the X's in pattern, so the string returned below is the
    // real folder.
    if (!mkdtemp(pattern.data())) throw std::runtime_error("There is no temporary folder.");
    return pattern;
}

// The service closes at 5 p.m. Pacific time, which is 8 p.m. in New York, where the tests run.
DateType32 ServiceDay(std::int64_t now) {
    // Shifting by four hours turns closing time into midnight: 19:59 becomes 23:59 of the same
    // day, and 20:00 becomes 0:00 of the next.
    constexpr std::int64_t fromClosingToMidnight = 4 * 3600;
    return DateAndTimeToDate(static_cast<std::uint32_t>(now + fromClosingToMidnight));
}

void Subscribe(LocalService& service, Example kind) {
    constexpr auto active = LocalService::Status::Active;
    // The garage gets no subscription at all. Kinds that no test here names end up with the
    // bakery's.
    if (kind == Example::Garage) return;
    if (kind == Example::GarageWithDeposits || kind == Example::DepositsOnly)
        return service.SetServices(example::garageSubscription.userId, active, LocalService::Status::No);
    if (kind == Example::Bookshop)
        return service.SubscribeToEFile(example::bookshopSubscription.userId, example::bookshopSubscription.key);
    service.SetServices(example::bakerySubscription.userId, active, active);
    if (kind == Example::BakeryWithVendors) service.SetVendorDeposits(example::bakerySubscription.userId, active);
}

} // namespace

void UseOnlySeed(std::uint64_t seed) { onlySeed = seed; }

std::vector<std::uint64_t> Seeds(std::vector<std::uint64_t> fixed) { return onlySeed ? std::vector{*onlySeed} : fixed; }

// The folder must exist before the service that is placed in it, which the order of the member
// declarations ensures. The users come last because they are built from the completed m_office.
Harness::Harness(Example kind) : m_random(GetParam()), m_folder(NewFolder()), m_service(m_folder + "/service") {
    // This is noon in New York on 1 January. Pick(365) adds 0 to 364 whole days, so the start
    // stays within 2026, at 1 p.m. during daylight saving time.
    constexpr std::int64_t noon2026 = 1767286800;
    m_office = {.company = m_folder + "/Our Company.pay",
                .example = kind,
                .service = m_service.Address(),
                .authority = m_service.AuthorityPath(),
                .now = noon2026 + Pick(365) * day};
    Subscribe(m_service, kind);
    m_service.SignIn(authorization);
    m_users[0] = std::make_unique<User>(m_office, "Rosa", m_folder + "/rosa");
    m_users[1] = std::make_unique<User>(m_office, "Tomas", m_folder + "/tomas");
}

Harness::~Harness() {
    if (HasFailure()) {
        const char* const suite = testing::UnitTest::GetInstance()->current_test_suite()->name();
        std::cout << "Again: ./test simulation " << GetParam() << " --gtest_filter='" << suite << ".*'\n";
        std::cout << "The last steps:\n";
        for (const std::string& step : m_steps) std::cout << "  " << step << "\n";
        std::cout << "Files: " << m_folder << std::endl;
        return;
    }
    // The users go first, since their own folders lie inside the one being removed.
    for (auto& user : m_users) user.reset();
    std::filesystem::remove_all(m_folder);
}

// A deck of three gives each entry once in its first three deals and is refilled at the fourth.
// deck.all must not be empty, because Pick(0) would divide by zero.
std::string Harness::Deal(Deck& deck) {
    if (deck.left.empty()) deck.left = deck.all;
    const auto place = deck.left.begin() + Pick(std::ssize(deck.left));
    const std::string dealt = *place;
    deck.left.erase(place);
    return dealt;
}

// The trailing space lets the caller append the command itself, as in "fail write 2 " for a place
// drawn from 0 to places - 1.
std::string Harness::Fail(const std::string& failure, std::int64_t places) {
    return "fail " + failure + " " + std::to_string(Pick(places)) + " ";
}

void Harness::Note(const std::string& step) {
    constexpr std::size_t kept = 60;
    m_steps.push_back(step);
    if (m_steps.size() > kept) m_steps.pop_front();
    if (std::getenv("SIMULATION_TALKS")) std::cout << step << std::endl;
}

std::string Harness::CheckOutcome(User& user, const std::string& command, const std::string& outcome) {
    Note(user.Name() + ": " + command + " -> " + outcome);
    // The step is noted first so that m_steps.back() describes this command. The expectation does
    // not stop the test; the caller still gets the outcome.
    EXPECT_FALSE(outcome.starts_with("FAILED") || outcome == "CRASHED") << m_steps.back();
    return outcome;
}

std::string Harness::Do(User& user, std::string command) {
    command += " " + std::to_string(Pick(1'000'000'000));
    return CheckOutcome(user, command, user.Do(command));
}

std::string Harness::DoWithPause(User& user, const std::string& command, const std::vector<std::string>& meanwhile) {
    const std::string outcome = Do(user, command);
    if (outcome != pausedOutcome) return outcome;
    // The other user runs two to four commands before the paused one resumes.
    for (std::int64_t left = 2 + Pick(3); left > 0; --left) Do(OtherThan(user), OneOf(meanwhile));
    return CheckOutcome(user, "resumes", user.Resume());
}

void Harness::Misbehave(const std::string& fault, LocalService::Pass pass) {
    m_service.Misbehave(fault, 1, pass);
    Note("the service: " + fault);
}

void Harness::DaysPass(std::int64_t days) {
    m_office.now += days * day;
    Note(std::to_string(days) + " days pass");
}

void Harness::SetServiceClock() {
    // The service's clock keeps running. On a busy machine a request sent just before it closes could arrive too late.
    constexpr std::int64_t longestExchange = 600;
    // At 19:55 an exchange could cross the closing time, so the company's clock moves to 20:05.
    // The service day and the service's clock are both taken from the adjusted time and therefore
    // agree.
    if (ServiceDay(m_office.now) != ServiceDay(m_office.now + longestExchange)) m_office.now += longestExchange;
    m_serviceDay = ServiceDay(m_office.now);
    m_service.SetClock(m_office.now);
}
