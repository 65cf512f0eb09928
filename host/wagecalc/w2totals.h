#pragma once
// The sums behind the W-2 boxes, for any period and any set of employees:
//
//     SetupW2(begin, end);
//     for (each employee) CollectW2TrackingAmount(employee);
//     AdjustW2TrackingInfo();
//     ... GetW2Total, GetW2TaxLines ...
//     DestroyW2Data();
//
// Paychecks and adjustments count by their effective date. Taxes are negative, company-paid ones too.
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

#include <cstdint>
#include <span>

#pragma GCC visibility push(default)

class CPayrollEmployee;

// A code is a tracking type, for the amounts of its items, or a tracking type plus one of these.
inline constexpr std::int32_t w2WageBaseOf = 1000; // includes the tips
inline constexpr std::int32_t w2TipsOf = 3000;

struct W2TaxLine {
    std::int32_t item = 0;
    BalType amount;
    BalType wageBase;
};

bool SetupW2(DateType32 begin, DateType32 end); // returns false, with nothing to collect, if a read fails
void CollectW2TrackingAmount(const CPayrollEmployee& employee);
void AdjustW2TrackingInfo(); // turns what was collected into the results; a failed read shows on a ReadWatch
BalType GetW2Total(std::int32_t code);
std::span<const W2TaxLine> GetW2TaxLines(); // one for each state or local tax that has lines
void DestroyW2Data();

#pragma GCC visibility pop
