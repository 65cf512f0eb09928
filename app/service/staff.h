#pragma once
// The changes that the provider's staff make in a company's account. Each is stored completely or not at all, and the
// company gets it with its next update. A change that the company could not apply throws std::runtime_error.
#include "app/service/records.h"

#include <cstdint>
#include <string>

class Account;

namespace staff {

// Stores the record under the next ID of its kind and returns that ID. What the record lacks is copied from the record
// with the ID `model`, unless that is 0.
std::int64_t Add(Account& account, OEDataObj& record, std::int64_t model);

// What the record lacks stays as it was. Creates the record if nothing has its ID.
void Change(Account& account, OEDataObj& record);

// Paychecks cannot be deleted, nor can an employee or payroll item that another record uses.
void Delete(Account& account, Kind kind, std::int64_t id);

// Pays the direct deposits of a paycheck back to the company. Returns the ID of that payroll transaction.
std::int64_t ReturnDeposit(Account& account, std::int64_t paycheck, const OEPayrollDateTime& date,
                           const std::string& reason);

} // namespace staff
