#pragma once
// Converts employees to OFX objects. The download is in pscpempdownload.h.
#include <memory>

class CPayrollEmployee;
class OEEmployee;
class OEEmployeeMod;

// --- upload. These report a failure and return null.

// For an employee who is new to the service.
std::unique_ptr<OEEmployee> VXEmployeeToOfxEmployee(const CPayrollEmployee& employee);
// `hoursOnly` sends the balances of sick and vacation hours alone, with name, address and social security number when
// the other flag is set.
std::unique_ptr<OEEmployeeMod> VXEmployeeToOfxEmployeeMod(const CPayrollEmployee& employee, bool hoursOnly,
                                                          bool withAddressAndSsn);

bool IsSeasonalTagEnabled(); // whether the seasonal employee type is sent and received
