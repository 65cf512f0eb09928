#pragma once
// What a host needs for a sign-up screen of its own: the start of the tax service, and an employee's wages of the year.
#include "api.h"
#include "host/corekit/baltype.h"

#include <cstdint>

class CName;

// Returns the quarter of the suggested activation date, 0 to 3, plus 4 if it is not in this year.
PAYROLL_API std::int32_t GetQTStartFiling();

enum QuarterStartResult : std::int32_t {
    StartNotStored = -1, // a read or write failed
    StartsThisQuarter = 0,
    StartHasLaterPayroll = 100,  // stored, but there is payroll after today's quarter
    StartBarredByNextYear = 200, // not stored: there is payroll in the next year
    StartsNextYear = 300,
    StartsNextQuarter = 400,
};
// Stores the start in the company preferences: today if `quarter` (0 to 3) is today's, else the first day of the next
// quarter. Returns a QuarterStartResult.
PAYROLL_API std::int32_t IsQTStartCorrect(std::int32_t quarter);

enum EmpYTDInfoType : std::int32_t { YTDWageBase = 1, YTDTipsWageBase = 2, YTDAmount = 3 };
// Sums this year's records of the employee's wage items. `which` is an EmpYTDInfoType.
PAYROLL_API BalType GetEmpYTDInfo(const CName& employee, std::int32_t which);

// Converts the stored balancing amounts of a file of an older data version. It may be called again for the same file.
// Returns false if a read or write fails.
PAYROLL_API bool WendraUpdateData(std::uint32_t dataVersion);
