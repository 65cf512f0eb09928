#pragma once
// A liability adjustment that corrects the taxes or the wage bases of one employee and period.
#include "wizards/empamounts.h"

#include <string>
#include <vector>

struct CVfyAdjustment {
    enum class Kind : std::uint8_t { Taxes, WageBases };
    struct Line {
        const CCPayItem* item = nullptr;
        CVfyTaxAmounts change; // a positive tax is more tax, whoever pays it
    };

    // The last day of the period, but not after today; the first day of a period that has not begun.
    static DateType32 DateFor(DateType32 first, DateType32 last);

    // Records all lines or none; none if the employee's year has changed since it was loaded.
    bool Record(const CVfyEmpAmts& year) const;
    void WriteToLog(const CPayrollEmployee& employee) const;

    Kind kind = Kind::Taxes;
    DateType32 date;
    std::string memo;
    std::vector<Line> lines;
};
