#pragma once
// Finding records by their number at the payroll service. The object stands on the record found, or on none: for 0 and
// for numbers that no record can have, too.

#include <cstdint>

class CCPayItem;
class CPayrollEmployee;
class OEString;

void VXWendraPayItemIDToPayItem(CCPayItem& item, std::int32_t id);
void VXWendraPayItemIDToPayItem(CCPayItem& item, const OEString& id);
void VXWendraEmpIDToEmp(CPayrollEmployee& employee, std::int32_t id);
void VXWendraEmpIDToEmp(CPayrollEmployee& employee, const OEString& id);
