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

constexpr std::size_t movesPerWalk = 25, movesPerCheck = 5;
const std::string check = "check", checkWithConfirmation = "check with confirmation";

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
            walk.emplace(company, seed);
            for (const Move& move : moves) {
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
            failure.kind = failure.text = error.what();
        }
        if (walk) failure.commands = walk->Commands();
        if (std::getenv("SIMULATION_TALKS")) std::cout << "!!! " << failure.text << std::endl;
        return failure;
    }

    // Leaves out moves, first many at once, as long as the walk fails in the same way.
    Failure Shorten(Moves moves, Failure failure) const {
        moves.resize(failure.movesPlayed);
        std::int32_t triesLeft = 40; // each takes as long as a walk
        for (std::size_t length = moves.size() / 2; length > 0; length /= 2) {
            for (std::size_t start = 0; start + length <= moves.size() && triesLeft > 0; --triesLeft) {
                Moves shorter = moves;
                const auto first = shorter.begin() + static_cast<std::ptrdiff_t>(start);
                shorter.erase(first, first + static_cast<std::ptrdiff_t>(length));
                const std::optional<Failure> again = Play(shorter);
                if (again && again->kind == failure.kind) {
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

std::string NameOf(const testing::TestParamInfo<std::tuple<std::string, std::uint64_t>>& info) {
    return std::get<0>(info.param) + std::to_string(std::get<1>(info.param));
}

INSTANTIATE_TEST_SUITE_P(
    Companies, AnyOrder,
    testing::Combine(testing::Values("bakery", "garage", "bookshop", "florist", "cafe"), testing::ValuesIn(Seeds({1}))),
    NameOf);

const std::array<std::string, 3> companies{"florist", "cafe", "bookshop"};

// Each seed takes the three companies together through all departures.
class Return : public AnyOrder {
protected:
    Moves RandomMoves() const {
        constexpr std::size_t absences = 2;
        const std::string pause = "deposits pause"; // the only one that includes the return
        std::vector departures{
            "leaves by feature"s, "leaves by update"s, "is cancelled"s, "is cancelled, keeping marks"s, pause,
            "tax service ends"s};
        // "other copy" restores the backup.
        std::vector work{"void"s, "lost response"s, "other copy"s, "edits"s, "delete"s};
        std::mt19937_64 random(seed);
        std::ranges::shuffle(departures, random);
        const auto place = std::ranges::find(companies, company) - companies.begin();
        std::ranges::rotate(work, work.begin() + place);

        std::vector<std::string> names{"other copy", "pay"};
        if (company != "cafe") names.insert(names.begin(), "returns by page"); // the cafe has signed up
        for (std::size_t i = 0; i < absences; ++i) {
            const std::string& departure = departures[static_cast<std::size_t>(place) * absences + i];
            std::vector absence{departure};
            if (departure != pause) absence.push_back(random() % 2 ? "returns by page" : "returns by wizard");
            for (std::size_t one = i; one < work.size(); one += absences)
                absence.insert(absence.begin() + static_cast<std::ptrdiff_t>(random() % absence.size()), work[one]);
            names.insert(names.end(), absence.begin(), absence.end());
            names.push_back(check);
        }
        // A backup that was restored last can learn of the end of its services only with that check.
        names.insert(names.end(), {"returns by page", checkWithConfirmation});
        Moves moves;
        for (const std::string& name : names) moves.push_back({name, random()});
        return moves;
    }
};

TEST_P(Return, ToTheServicesLeavesTheYearAsItWasPaid) { ExpectSuccess(RandomMoves()); }

INSTANTIATE_TEST_SUITE_P(Companies, Return,
                         testing::Combine(testing::ValuesIn(companies), testing::ValuesIn(Seeds({1}))), NameOf);

} // namespace
