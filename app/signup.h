#pragma once
#include <string>

// Whether the company has applied for both services and has neither yet. A failed first upload leaves the year's
// paychecks marked, and an ordinary send would take them for new payroll.
bool MustSignUpFirst();
// The same, and tells the user what to do first.
bool WaitsForSignUp(const std::string& company);
// Whether deposits or their voids wait then, which only direct deposit would take. Tells the user.
bool DepositsWaitForSignUp(const std::string& company);
// If the tax service is still pending, tells the user who pays the taxes until it is active, and how to go on with it.
void ReportPendingTaxService(const std::string& company);
