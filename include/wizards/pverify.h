#pragma once
// The employees' part of the host's data verification: year-to-date records, last paychecks and address lines. Findings
// go to ProblemCheckpoint; with `fix` set, what is wrong is repaired.
//
// The host passes every line that the year-to-date records count to AddEmpYTDTarg, enters each employee's last paycheck
// in the map, and then calls VerifyEmpYTDBal.
#include "api.h"
#include "wizards/ytdverifier.h"

#include <cstdint>

class TargType;

PAYROLL_API void AddEmpYTDTarg(const TargType& target, DateType32 date, VerifyEmpYTDMap& employees, std::int32_t year);
// Returns the employee's key in the map, and adds an empty entry if there is none.
PAYROLL_API std::int32_t GetEmpYTDIndex(const CName& employee, VerifyEmpYTDMap& employees);

// Checks the last paychecks too, but returns only whether the year-to-date records are right or were rebuilt.
PAYROLL_API bool VerifyEmpYTDBal(VerifyEmpYTDMap& employees, bool fix);
// Compares the stored address lines with the address fields. Always returns false.
PAYROLL_API bool VerifyEmpAddress(bool fix);
