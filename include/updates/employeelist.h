#pragma once
// The workflow message that lists all employees. It contains full social security and bank account numbers, so it must
// never be logged.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

// Hidden employees appear with their IDs only. Shows the working dialog. A failed read ends the list early, which a
// ReadWatch detects.
PAYROLL_API Util::TString SvcMsgGetEeListXML();

// Returns the DDInfo element of one direct deposit account. `accountType` is a DepositAccountKind.
PAYROLL_API Util::TString GetXMLDDInfo(Util::TString bankName, Util::TString routingNum, Util::TString accountNum,
                                       std::int16_t accountType);
