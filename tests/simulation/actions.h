#pragma once
// What a user does with the company, each by its word and a number that decides the rest: which record, which value.
// Between two orders he may keep windows open, with what he has changed there and with their locks.
#include "app/host/edits.h"
#include "tests/fixture/scripteddesk.h"

#include <cstdint>
#include <functional>
#include <istream>
#include <random>
#include <string>
#include <vector>

class Actions {
public:
    Actions();
    // "VERB NUMBER", before it any number of failures: "fail write 12 void 4711". Answers what came of it.
    std::string Do(std::istream& order);

private:
    struct Window {
        bool locked;
        std::function<std::string()> close; // saves it first
    };
    std::int64_t Pick(std::int64_t count) {
        return static_cast<std::int64_t>(m_random() % static_cast<std::uint64_t>(count));
    }
    std::uint32_t PickRecord(const std::string& question); // 0 = there is none

    std::string Pay();
    std::string PayAgency();
    std::string Change();
    std::string Void();
    std::string Delete();
    std::string Regret();
    std::string VoidOne(std::uint32_t record);
    std::string DeleteOne(std::uint32_t record);
    std::string Hire();
    std::string EditPerson();
    std::string Dismiss();
    std::string EditItem();
    std::string MakeItem();
    std::string DropItem();
    std::string Open();
    std::string Close();
    std::string Send();
    std::string Update();
    std::string Look();

    ScriptedDesk m_desk;
    std::mt19937_64 m_random;
    std::vector<Window> m_windows;
};
