#pragma once
// How a verification of payroll taxes is started, and the bits in which it reports.
#include <cstdint>

enum class CheckupStartMode : std::int32_t {
    Wizard = 0,     // the current quarter is not verified for an employee whose earlier ones need a correction
    AllPeriods = 1, // it is verified in any case
};

// The result of a period, and the problem mask of a run: the largest result of its periods, plus Completed.
namespace CheckupResult {
enum : std::int32_t { Underpaid = 2, OtherProblem = 4, Completed = 8 };
}

// The problem type of a payroll item in a period.
namespace CheckupProblem {
enum : std::int32_t {
    Released = 1, // the employee has a release date
    Overpaid = 2,
    PriorPeriod = 4, // the period ended before today
    NotVerified = 8, // because an earlier period has a problem
    Underpaid = 16,  // in the current period, and the employee can still make it up
};
}
