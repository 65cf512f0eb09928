#pragma once
// Workflow messages about the company, its payroll service and the application. They have no failure result: a host
// that must know whether all data was read uses a ReadWatch.
#include "api.h"
#include "host/corekit/tstring.h"

// During a send these two contain the PIN. They must never be logged.
PAYROLL_API Util::TString SvcMsgGetCoInfoXML(); // ends with the product and service messages
PAYROLL_API Util::TString SvcMsgGetPayrollServiceInfoXML();

PAYROLL_API Util::TString SvcMsgGetProductInfoXML();
// Returns the developer switches of the section "MessageExchange" in the data settings file.
PAYROLL_API Util::TString SvcMsgGetLauncherOptionsXML();
