#pragma once
// The payroll items and employees of the example companies, with the rates that their paychecks are calculated from.
#include "app/example/example.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <string>
#include <vector>

namespace example {

constexpr std::int32_t daysInWeek = 7;
constexpr std::int16_t cityLocality = 12; // of the city's resident tax in the shipped tax table
constexpr std::int64_t healthPremiumCents = 42'50;
constexpr std::int64_t ownersSavingsCents = 500'00; // of each paycheck; the rest goes to the checking account

// An employee's bank. Account numbers count up from the first one, by the employee's position.
struct Bank {
    const char* name;
    const char* routingNumber;
    std::int32_t firstAccount;

    std::string AccountOf(std::int32_t position) const { return std::to_string(firstAccount + position); }
};
constexpr Bank savingsBank{"Harbor Savings", "021000021", 400'007'000};
constexpr Bank checkingBank{"First Mill Bank", "011401533", 400'001'000};

// Record numbers of the payroll items.
struct Items {
    std::int32_t salary, salarySick, salaryVacation, hourly, overtime, hourlySick, hourlyVacation;
    std::int32_t commission, bonus, tips, mileage;
    std::int32_t health, retirement, retirementMatch;
    std::int32_t federalWithholding, socialSecurity, socialSecurityCompany, medicare, medicareCompany, unemployment;
    std::int32_t stateWithholding, stateDisability, stateUnemployment, cityTax, otherLocalTax;
    std::int32_t directDeposit;
};

enum class Job : std::uint8_t { Owner, Baker, Clerk, Apprentice, Left, Seller, Driver, Helper };

struct Person {
    std::int32_t record = 0;
    Job job{};
    std::int64_t rate = 0; // cents an hour, or a pay period
    bool directDeposit = false;
    bool inactive = false;
    DateType32 hired, released;
};

struct Accounts {
    std::int32_t bank, expenses, liabilities, depositLiabilities, equity;
};

struct Company {
    Items items{};
    Accounts accounts{};
    std::vector<Person> people;
    std::int32_t treasury = 0, state = 0, insurer = 0; // vendors that are owed
    std::int32_t department = 0;                       // class of the paychecks
};

std::vector<Person> MakePeople(const Size& size, bool directDeposit, DateType32 first, DateType32 newest,
                               const Items& items);

} // namespace example
