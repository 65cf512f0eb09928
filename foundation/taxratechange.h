#pragma once
// A payroll item has a current rate, and former ones with the last day of each. Rates that were entered for single
// quarters count before them, but only in this file: the service does not know them.
#include "host/hostbase/dates.h"
#include "host/ledgerentries/payitem.h"

#include <cstdint>

// An upload carries at most this many former rates of an item, beginning with the oldest. ChangeTaxRate therefore keeps
// only the newest ones.
inline constexpr std::int16_t mostFormerRates = 4;

// Changes the rate from that day on, up to the next change that the item knows. Earlier days keep the rate that they
// have.
void ChangeTaxRate(CPayItem& item, BalType rate, DateType32 start);

// Stores the rates of the four quarters of that day's year. The service learns those up to the day's quarter as the
// item's former and current rates.
void SetQuarterlyTaxRates(CPayItem& item, const BalType (&rates)[4], DateType32 today);

// Returns the day after the last former rate's, or a zero date if the item has no former rate.
DateType32 StartOfCurrentRate(const CPayItem& item);
