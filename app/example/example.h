#pragma once
// The example companies that the program, the tests and the benchmarks share. They are made by code, the same each
// time but for the dates, and are no sample files: everything that works for a real company works for them.
//
// The bakery has people of every kind, payroll items of every type, a quarter of paychecks, the payments of what was
// owed for it, vendors and workers comp codes. Its newest payroll is dated a week ahead. The garage is smaller, and
// nobody there is paid by direct deposit. Nor is anybody at the bookshop, which has two years of payroll and has
// not paid last month's liabilities.
// At the florist, as at the bakery, people have bank accounts and payrolls have deposits.
// The cafe has paid by check every other Friday since October of last year, and has nothing dated ahead.
//
// Their taxes are right by the shipped tax table. A company with a year of payroll or more has people who reach each
// wage limit in the middle of a quarter.
#include "host/hostbase/dates.h"

#include <cstdint>
#include <string>
#include <vector>

namespace example {

constexpr std::int32_t payPeriodDays = 14;

struct Size {
    std::int32_t employees = 8;
    std::int32_t payDates = 7; // every two weeks, back from the newest one
    DateType32 newest;         // without it a week from today, and all pay dates are moved to business days
};

// These create the company file and leave it open. They throw StoreError if it cannot be written.
void MakeBakery(const std::string& path, const Size& size = {});
void MakeGarage(const std::string& path, const Size& size = {5, 4, {}});
void MakeBookshop(const std::string& path, const Size& size = {6, 53, {}});
void MakeFlorist(const std::string& path, const Size& size = {5, 4, {}});
void MakeCafe(const std::string& path);

// The pay dates of a size, oldest first.
std::vector<DateType32> PayDates(const Size& size);

} // namespace example
