#pragma once
// Queries about the payroll data in the company file.
#include "api.h"
#include "host/corekit/baltype.h"
#include "host/hostbase/dates.h"

#include <cstdint>

class CCPayItem;
class DQEWrapper;

// Vendor direct deposits that are waiting to be sent: whether any is due, and their total number.
PAYROLL_API std::uint8_t ExistPendingDD4VChecks();
PAYROLL_API std::int32_t NumberOfPendingDD4VChecks();
PAYROLL_API void PrepareQueryForDD4VChecks(DQEWrapper& query);
PAYROLL_API void PrepareQueryForDD4VBillPaymentChecks(DQEWrapper& query);

PAYROLL_API bool ExistPendingUsageDataPaychecks();

// These return 0 and leave the date unchanged if there is no payroll data.
PAYROLL_API std::uint8_t GetEarliestPayrollDate(DateType32* date);
PAYROLL_API std::uint8_t GetLatestPayrollDate(DateType32* date);

PAYROLL_API BalType GetTipsIncomeSubjectToTax(std::int32_t taxPayItem, std::uint32_t transaction);
bool IsReportedTipsForTax(std::int32_t payItem, std::int32_t taxPayItem);
PAYROLL_API std::uint8_t HasPayrollBeenUsed(DateType32 since);
PAYROLL_API void GetEmployeeCount(std::int32_t& active, std::int32_t& inactive);
PAYROLL_API bool AnyPayrollItemsExist();

// Whether a line of that item is a tax or other liability that the service handles. A line is left out when its
// major-item flag is not 0: of a company-paid pair only one line counts.
PAYROLL_API std::uint8_t PSIsOnServiceTaxItem(const CCPayItem& item, std::uint8_t majorItem);
