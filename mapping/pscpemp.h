#pragma once
// Employees as the payroll service knows them.
#include <memory>

class CPayrollEmployee;
class OEEmployee;
class OEEmployeeMod;

// --- upload. Null when it could not be made, which is reported.

std::unique_ptr<OEEmployee> VXEmployeeToOfxEmployee(const CPayrollEmployee& employee); // unknown to the service so far
// `hoursOnly` sends the balances of sick and vacation hours alone, with name, address and social security number when
// the other flag is set.
std::unique_ptr<OEEmployeeMod> VXEmployeeToOfxEmployeeMod(const CPayrollEmployee& employee, bool hoursOnly,
                                                          bool withAddressAndSsn);

bool IsSeasonalTagEnabled(); // whether the seasonal employee type is sent and received
