// Each example company goes through the steps of the program in an order that nobody planned. A failure prints the
// shortest sequence of commands that still fails.
#include "tests/simulation/harness.h"
#include "tests/simulation/walk.h"

#include <algorithm>
#include <array>
#include <optional>

namespace {

using namespace std::string_literals;
using Moves = std::vector<Move>;

// A walk has 25 random moves with a check after every fifth, then the end of deposits and a last
// check: 32 entries in all.
constexpr std::size_t movesPerWalk = 25, movesPerCheck = 5;
// These two names are handled by Play itself and do not reach Walk::Play.
const std::string check = "check", checkWithConfirmation = "check with confirmation";

// The kind decides whether two failures are the same; the text is for the reader. movesPlayed
// includes the move that failed.
struct Failure {
    std::string kind;
    std::string text;
    std::vector<std::string> commands;
    std::size_t movesPlayed = 0;
};

class AnyOrder : public testing::TestWithParam<std::tuple<std::string, std::uint64_t>> {
protected:
    const std::string company = std::get<0>(GetParam());
    const std::uint64_t seed = std::get<1>(GetParam());

    Moves RandomMoves() const {
        std::mt19937_64 random(seed);
        const std::vector<std::string> names = Walk::Names(company);
        Moves moves;
        for (std::size_t i = 1; i <= movesPerWalk; ++i) {
            // Values in braces are evaluated from left to right, so the name is drawn before the
            // move's seed and a walk can be repeated from its own seed.
            moves.push_back({names[random() % names.size()], random()});
            if (i % movesPerCheck == 0) moves.push_back({check});
        }
        moves.push_back({endOfDeposits});
        moves.push_back({check});
        return moves;
    }

    std::optional<Failure> Play(const Moves& moves) const {
        Failure failure;
        std::optional<Walk> walk;
        try {
            // Built inside the try block, so that a company that cannot even be set up is reported
            // as well, with no moves played and no commands.
            walk.emplace(company, seed);
            for (const Move& move : moves) {
                // Counted before the move is played, so that cutting the list to this length keeps
                // the failing move.
                ++failure.movesPlayed;
                const bool needsConfirmation = move.name == checkWithConfirmation;
                if (move.name == check || needsConfirmation) walk->PayAndCompare(needsConfirmation);
                else walk->Play(move);
            }
            return {};
        } catch (const Finding& finding) {
            failure.kind = finding.Kind();
            failure.text = finding.what();
        } catch (const std::exception& error) {
            // Other exceptions have no kind, so their message serves as one. Shortening then
            // accepts only failures with the very same message.
            failure.kind = failure.text = error.what();
        }
        if (walk) failure.commands = walk->Commands();
        if (std::getenv("SIMULATION_TALKS")) std::cout << "!!! " << failure.text << std::endl;
        return failure;
    }

    // Leaves out moves, first many at once, as long as the walk fails in the same way.
    Failure Shorten(Moves moves, Failure failure) const {
        // What follows the failing move was never played and can go without a try.
        moves.resize(failure.movesPlayed);
        std::int32_t triesLeft = 40; // each takes as long as a walk
        // A list of 20 moves is tried without runs of 10, then 5, 2 and 1. The tries are shared by
        // all lengths, so a long list may use them up before single moves are reached.
        for (std::size_t length = moves.size() / 2; length > 0; length /= 2) {
            for (std::size_t start = 0; start + length <= moves.size() && triesLeft > 0; --triesLeft) {
                Moves shorter = moves;
                const auto first = shorter.begin() + static_cast<std::ptrdiff_t>(start);
                shorter.erase(first, first + static_cast<std::ptrdiff_t>(length));
                const std::optional<Failure> again = Play(shorter);
                if (again && again->kind == failure.kind) {
                    // The start stays where it is, because the moves after the gap have slid into
                    // it and are tried next. Only a run that is needed for the failure is stepped
                    // over.
                    failure = *again;
                    moves = shorter;
                    moves.resize(again->movesPlayed);
                } else {
                    start += length;
                }
            }
        }
        return failure;
    }

    void ExpectSuccess(const Moves& moves) const {
        const std::optional<Failure> first = Play(moves);
        if (!first) return;
        // The whole shortening happens only after a failure; a walk that succeeds is played once.
        const Failure failure = Shorten(moves, *first);
        std::string commands;
        for (const std::string& command : failure.commands) commands += "  " + command + "\n";
        const std::string test = testing::UnitTest::GetInstance()->current_test_info()->test_suite_name();
        ADD_FAILURE() << failure.text << "\nAgain: ./test simulation " << seed << " --gtest_filter='" << test << ".*"
                      << company << "*'\nThe shortest sequence that fails:\n"
                      << commands;
    }
};

TEST_P(AnyOrder, OfStepsLeavesAUserAbleToPayAndTheServiceWithTheSamePayroll) { ExpectSuccess(RandomMoves()); }

// Gives names such as "bakery1", which the filter in the failure message finds by the company.
std::string NameOf(const testing::TestParamInfo<std::tuple<std::string, std::uint64_t>>& info) {
    return std::get<0>(info.param) + std::to_string(std::get<1>(info.param));
}

INSTANTIATE_TEST_SUITE_P(
    Companies, AnyOrder,
    testing::Combine(testing::Values("bakery", "garage", "bookshop", "florist", "cafe"), testing::ValuesIn(Seeds({1}))),
    NameOf);

// The position in this list decides which departures a company gets. The tests of Return take
// their companies from here, so the search for the position succeeds.
const std::array<std::string, 4> companies{"florist", "cafe", "bookshop", "garage"};

// Each seed takes the companies together through all departures.
class Return : public AnyOrder {
protected:
    // Hides the method of the base class, which is not virtual. Tests of Return call this one
    // because they are derived from Return.
    Moves RandomMoves() const {
        std::vector departures{
            "leaves by feature"s,           "leaves by update"s, "leaves by update"s, "is cancelled"s,
            "is cancelled, keeping marks"s, "deposits pause"s,   "tax service ends"s, "tax service ends"s};
        std::mt19937_64 random(seed);
        // The shuffle is the first use of the generator, so all companies with the same seed see
        // the same order and can divide it without overlap.
        std::ranges::shuffle(departures, random);
        // Eight departures for four companies make two each. The bookshop, at place 2, takes the
        // entries 4 and 5. A changed list has to remain a multiple of the number of companies, or
        // some departures are left out.
        const std::size_t absences = departures.size() / companies.size();
        const auto place = static_cast<std::size_t>(std::ranges::find(companies, company) - companies.begin());

        Names names{"other copy"};                                // restores the backup from the second time on
        if (company != "cafe") Append(names, WayByPages(random)); // the cafe has signed up
        names.push_back("pay");
        for (std::size_t i = 0; i < absences; ++i) {
            const std::string& departure = departures[place * absences + i];
            // This departure brings the company back by itself, so only work and checks follow it.
            // After the others, one return in four goes by the wizard and the rest by the pages.
            const bool includesReturn = departure == "deposits pause";
            names.push_back(departure);
            Append(names, includesReturn      ? WithWork({check}, random)
                          : random() % 4 == 0 ? WithWork({"returns by wizard"}, random)
                                              : WayByPages(random));
            names.push_back(check);
        }
        // A backup that was restored last can learn of the end of its services only with that check.
        Append(names, {"returns by page", checkWithConfirmation});
        Moves moves;
        for (const std::string& name : names) moves.push_back({name, random()});
        return moves;
    }

private:
    using Names = std::vector<std::string>;

    static void Append(Names& names, const Names& more) { names.insert(names.end(), more.begin(), more.end()); }

    // To both services.
    static Names WayByPages(std::mt19937_64& random) {
        Names names{"applies"};
        // An application that was turned down is followed by a new one, so the way can still lead
        // to a return.
        if (random() % 3 == 0) Append(names, {"is turned down", "applies"});
        if (random() % 3 == 0) names.push_back("tax service starts");
        if (random() % 2 == 0) names.push_back(check); // with direct deposit alone, as a rule
        if (random() % 3 == 0)
            Append(names, {"first upload fails", random() % 2 ? "tax service starts" : "pay", check});
        if (random() % 2 == 0) names.push_back("void before the first upload");
        names.push_back("returns by page");
        return WithWork(names, random);
    }

    // What the company does meanwhile.
    static Names WithWork(Names names, std::mt19937_64& random) {
        // Repeated entries raise the odds: "edits" is three of the thirteen.
        static const std::array work{
            "void"s, "void"s, "delete"s, "withdraws payroll"s, "edits"s,         "edits"s,     "edits"s,
            "pay"s,  "send"s, "update"s, "days pass"s,         "lost response"s, "other copy"s};
        for (std::size_t left = 4; left > 0; --left) {
            // The place is always before an existing name, so the last name stays last. Work put
            // around "returns by wizard" thus happens before the return, while the company is
            // still away.
            const auto place = static_cast<std::ptrdiff_t>(random() % names.size());
            names.insert(names.begin() + place, work[random() % work.size()]);
        }
        return names;
    }
};

TEST_P(Return, ToTheServicesLeavesTheYearAsItWasPaid) { ExpectSuccess(RandomMoves()); }

INSTANTIATE_TEST_SUITE_P(Companies, Return,
                         testing::Combine(testing::ValuesIn(companies), testing::ValuesIn(Seeds({1}))), NameOf);

} // namespace
