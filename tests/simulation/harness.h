#pragma once
// What the simulations share: a company with two users, its local service, the random choices, and the record of the
// last steps, which a failure prints. The test's parameter is the seed.
#include "app/host/localservice.h"
#include "host/hostbase/dates.h"
#include "tests/simulation/user.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <random>
#include <string>
#include <vector>

void UseOnlySeed(std::uint64_t seed); // call it before InitGoogleTest
std::vector<std::uint64_t> Seeds(std::vector<std::uint64_t> fixed);

class Harness : public testing::TestWithParam<std::uint64_t> {
protected:
    // Its entries are dealt in random order, each once before any comes again, so that every seed meets all of them.
    struct Deck {
        std::vector<std::string> all;
        std::vector<std::string> left = {};
    };

    explicit Harness(Example kind);
    ~Harness() override;

    std::int64_t Pick(std::int64_t count) {
        return static_cast<std::int64_t>(m_random() % static_cast<std::uint64_t>(count));
    }
    template <class List>
    const auto& OneOf(const List& list) {
        return list[static_cast<std::size_t>(Pick(static_cast<std::int64_t>(std::size(list))))];
    }
    std::string Deal(Deck& deck);
    User& RandomUser() { return *m_users[static_cast<std::size_t>(Pick(2))]; }
    User& OtherThan(const User& user) { return &user == m_users[0].get() ? *m_users[1] : *m_users[0]; }
    // Returns the start of a command that fails at one of its first `places` events.
    std::string Fail(const std::string& failure, std::int64_t places);

    void Note(const std::string& step);
    std::string CheckOutcome(User& user, const std::string& command, const std::string& outcome);
    std::string Do(User& user, std::string command);
    // If the command pauses, the other user runs some of `meanwhile`. Returns the final outcome.
    std::string DoWithPause(User& user, const std::string& command, const std::vector<std::string>& meanwhile);
    void Misbehave(const std::string& fault, host::LocalService::Pass pass);
    void DaysPass(std::int64_t days);
    // Sets the service's clock to the company's time. Call it before each exchange with the service.
    void SetServiceClock();

    std::mt19937_64 m_random;
    std::string m_folder;
    host::LocalService m_service;
    Office m_office;
    DateType32 m_serviceDay; // the service counts what arrives after it has closed to the next day
    std::array<std::unique_ptr<User>, 2> m_users;

private:
    std::deque<std::string> m_steps;
};
