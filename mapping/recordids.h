#pragma once
// Finding records by their number at the payroll service. The object stands on the record found, or on none: for 0 and
// for numbers that no record can have, too.
// False = a read failed, so the record may exist although none was found; a ReadWatch sees that failure too.

#include <cstdint>

class CCPayItem;
class CPayrollEmployee;
class OEString;

bool VXWendraPayItemIDToPayItem(CCPayItem& item, std::int32_t id);
bool VXWendraPayItemIDToPayItem(CCPayItem& item, const OEString& id);
bool VXWendraEmpIDToEmp(CPayrollEmployee& employee, std::int32_t id);
bool VXWendraEmpIDToEmp(CPayrollEmployee& employee, const OEString& id);
