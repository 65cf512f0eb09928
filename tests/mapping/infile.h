#pragma once
// Builds, from the rows of the company file, the elements that the payroll service must receive for a record.
// Nothing here uses the conversions under test.
#include "host/wagecalc/employee.h"
#include "tests/mapping/sent.h"

#include <cstdint>

namespace infile {

using sent::Elements;

// The rows of one employee in the company file.
struct Rows {
    explicit Rows(std::uint32_t record);
    std::uint32_t record;
    NameRecord name;
    EmployeeRecord pay;
    HrData hr;
};

void AddAddress(const Rows& rows, Elements& to);
void AddIdentity(const Rows& rows, Elements& to);
Elements Employee(const Rows& rows);

Elements PayItem(std::uint32_t record);
Elements Transaction(std::uint32_t record); // a liability transaction
Elements Paycheck(std::uint32_t record);    // or an opening balance; without the text of its paystub
// The sum of a payroll item's earlier lines for that paycheck's employee and year.
std::int64_t CentsBefore(std::uint32_t paycheck, std::uint32_t payItem);

} // namespace infile
