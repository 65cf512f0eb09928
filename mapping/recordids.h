#pragma once
// Finds records by their service ID. The object is positioned on the record found, or on none (also for 0 and for IDs
// out of range). The functions return false if a read failed, so that the record may exist although none was found; a
// ReadWatch sees that failure too.

#include <cstdint>

class CCPayItem;
class CPayrollEmployee;
class OEString;

bool VXWendraPayItemIDToPayItem(CCPayItem& item, std::int32_t id);
bool VXWendraPayItemIDToPayItem(CCPayItem& item, const OEString& id);
bool VXWendraEmpIDToEmp(CPayrollEmployee& employee, std::int32_t id);
bool VXWendraEmpIDToEmp(CPayrollEmployee& employee, const OEString& id);
