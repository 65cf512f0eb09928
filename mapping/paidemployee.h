#pragma once
// What an upload says about the employee on a paycheck and on its deposits.
#include <cstdint>
#include <string>

class CTransaction;

struct PaidEmployee {
    std::int16_t serviceId = 0;
    std::string name; // empty if the payee is not a valid employee
    std::string ssn;
};

// Returns the transaction's payee. An employee record is large and is needed for many paychecks, so it is read only
// once while an UploadLevel lives.
PaidEmployee PaidEmployeeOf(CTransaction& paycheck);
