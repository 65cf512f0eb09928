#pragma once
// Applies downloaded employees to the company file. What a modification doesn't carry stays as it is; a marker clears
// a text.
#include "host/corekit/tstring.h"

#include <memory>

class CName;
class CPayrollEmployee;
class EdListWriteLockList;
class OEEmployeeMod;
struct EdListLock;

// Stores the modification in the employee who has its service ID, or in a new one, which sets `created`. With
// `hoursOnly` the employee must exist, and only sick and vacation hours are applied. Returns the saved, unlocked
// record. After a failure it returns null, and nothing was stored except new custom field definitions. The record's own
// write lock is taken, so the caller's locks are not consulted.
std::unique_ptr<CPayrollEmployee> OfxEmployeeModToVXPayrollEmployee(
    const OEEmployeeMod* change, EdListWriteLockList* locks, EdListLock* listLock, bool& created, bool hoursOnly);

// Returns the full name that the record has once the modification is applied, or "" if that leaves it alone.
Util::TString OfxEmployeeModToVXFullName(const OEEmployeeMod& change, const CName& stored);

// Whether the modification carries a full name that is not made of the first and last name.
bool IsListedUnderOtherName(const OEEmployeeMod& change);
