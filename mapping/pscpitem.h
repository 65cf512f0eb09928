#pragma once
// Payroll items as the payroll service knows them.
#include "host/hostbase/enums.h"
#include "host/ofxmodel/codes.h"

#include <memory>

class CPayItem;
class OEPayrollItem;
class OEPayrollItemMod;
class OEStateTaxDesc;

// --- upload. Null when it could not be made, which is reported.

std::unique_ptr<OEPayrollItem> VXPayrollItemToOfxPayrollItem(const CPayItem& item); // unknown to the service so far
std::unique_ptr<OEPayrollItemMod> VXPayrollItemToOfxPayrollItemMod(const CPayItem& item);

// Which tax an item is; also for tax liabilities.
std::unique_ptr<OEStateTaxDesc> VXPayItemToOfxStateTaxDesc(const CPayItem& item);
OEFederalTax VXSpecialPayItemToOfxFederalTax(VxEnumerations::SpecialPayItemType special); // 0 for all others
