#pragma once
// Verifies the year's payroll taxes without showing the checkup, and gives the results by employee, payroll item and
// period. Like the checkup, VerifInit books the wage bases that are wrong.
//
// Employees and items are numbered from 0. Item j is the payroll item of index position j + 1; a position may be
// unused, and then has an empty name and no problem. Quarters are numbered from 0. With a null handle or a number out
// of range a function writes nothing and returns 1, which is also the value for a problem; the two counts return 0.
#include "api.h"
#include "host/corekit/baltype.h"
#include "wizards/checkupresults.h"

#include <cstdint>

// With `perQuarter` the results are those "ForQtr", else those for the prior and the current quarter. An ID that is no
// employee's, such as 0, takes all employees. Returns null if the verification cannot start. The handle points to the
// CWizPayDiag that has run, which tells what it booked and what it could not compute.
PAYROLL_API void* VerifInit(std::uint8_t perQuarter, std::int32_t employeeId);
PAYROLL_API std::int32_t VerifTerminate(void* pVerif); // returns 1, or 0 for null

inline constexpr std::int32_t verifNameSize = 58; // of the two name buffers
PAYROLL_API std::int32_t VerifGetNumOfEmployees(void* pVerif);
PAYROLL_API std::int32_t VerifGetEmpName(void* pVerif, std::int32_t employee, char* name);
PAYROLL_API std::int32_t VerifGetNumOfPIForEe(void* pVerif, std::int32_t employee);
PAYROLL_API std::int32_t VerifGetPIName(void* pVerif, std::int32_t employee, std::int32_t item, char* name);
PAYROLL_API std::int32_t VerifGetPIRates(void* pVerif, std::int32_t employee, std::int32_t item, BalType* fourRates);

// The amounts are set only for items with a problem. Taxes are positive, whoever pays them.
PAYROLL_API std::int32_t VerifGetAmountsForPriorQtr(void* pVerif, std::int32_t employee, std::int32_t item,
                                                    BalType* tax, BalType* expectedTax, BalType* wageBase,
                                                    BalType* expectedWageBase);
PAYROLL_API std::int32_t VerifGetAmountsForCurrentQtr(void* pVerif, std::int32_t employee, std::int32_t item,
                                                      BalType* tax, BalType* expectedTax, BalType* wageBase,
                                                      BalType* expectedWageBase);
PAYROLL_API std::uint8_t VerifGetAmountsForQtr(void* pVerif, std::int32_t employee, std::int32_t item, BalType* tax,
                                               BalType* expectedTax, BalType* wageBase, BalType* expectedWageBase,
                                               std::int32_t quarter);

// These return CheckupProblem bits.
PAYROLL_API std::int32_t VerifGetPbTypeForPriorQtr(void* pVerif, std::int32_t employee, std::int32_t item);
PAYROLL_API std::int32_t VerifGetPbTypeForCurrentQtr(void* pVerif, std::int32_t employee, std::int32_t item);
PAYROLL_API std::int32_t VerifGetPbTypeForQtr(void* pVerif, std::int32_t employee, std::int32_t item,
                                              std::int32_t quarter);

PAYROLL_API std::uint8_t VerifIsEePbForPriorQtr(void* pVerif, std::int32_t employee);
PAYROLL_API std::uint8_t VerifIsEePbForCurrentQtr(void* pVerif, std::int32_t employee); // underpayments only
PAYROLL_API std::uint8_t VerifIsEePbForQtr(void* pVerif, std::int32_t employee, std::int32_t quarter);
PAYROLL_API std::uint8_t VerifIsPIProblemForPriorQtr(void* pVerif, std::int32_t employee, std::int32_t item);
PAYROLL_API std::uint8_t VerifIsPIProblemForCurrentQtr(void* pVerif, std::int32_t employee, std::int32_t item);
PAYROLL_API std::uint8_t VerifIsPIProblemForQtr(void* pVerif, std::int32_t employee, std::int32_t item,
                                                std::int32_t quarter);
