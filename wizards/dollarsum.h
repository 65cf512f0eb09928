#pragma once
// The totals are doubles, in dollars. Every sum is rounded to the cent, so that binary errors cannot add up and the
// result does not depend on the order of the lines.
#include <cmath>

inline double RoundToCent(double dollars) {
    constexpr double centsInDollar = 100;
    return std::round(dollars * centsInDollar) / centsInDollar + 0.0; // adding zero turns -0.0 into 0.0
}

inline void AddDollars(double& sum, double amount) {
    if (amount != 0) sum = RoundToCent(sum + amount);
}
