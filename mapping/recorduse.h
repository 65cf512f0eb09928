#pragma once
// Tells whether a list record is in use. A caller that acts on "not used" checks a ReadWatch.
#include <cstdint>
#include <span>
#include <unordered_set>

class CCPayItem;
class CPayrollEmployee;

// Pending paychecks count as transactions.
bool IsUsedByTransaction(const CPayrollEmployee& employee);
bool IsUsedByTransaction(const CCPayItem& item);
bool IsAnyPayItemUsedByTransaction(std::span<const std::int32_t> items); // by record number, in one search

// Returns the record numbers of the payroll items in the setup of any employee.
std::unordered_set<std::int32_t> PayItemsOfEmployees();
