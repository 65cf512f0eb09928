#pragma once
// Records as the rows of the company file have them, in the elements with which they must reach the payroll service.
// Nothing here is made with the conversions that are tried.
#include "host/wagecalc/employee.h"
#include "tests/mapping/sent.h"

#include <cstdint>

namespace infile {

using sent::Elements;

// An employee as the rows of the company file have it.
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
Elements Transaction(std::uint32_t record); // of liabilities
Elements Paycheck(std::uint32_t record);    // or an opening balance; without the text of its paystub

} // namespace infile
