#pragma once
// Converts payroll items to OFX objects.
#include "host/hostbase/enums.h"
#include "host/ofxmodel/codes.h"

#include <memory>

class CPayItem;
class OEPayrollItem;
class OEPayrollItemMod;
class OEStateTaxDesc;

// --- upload. These report a failure and return null.

// For an item that is new to the service.
std::unique_ptr<OEPayrollItem> VXPayrollItemToOfxPayrollItem(const CPayItem& item);
std::unique_ptr<OEPayrollItemMod> VXPayrollItemToOfxPayrollItemMod(const CPayItem& item);

// Identifies the tax of an item; also used for tax liabilities.
std::unique_ptr<OEStateTaxDesc> VXPayItemToOfxStateTaxDesc(const CPayItem& item);
OEFederalTax VXSpecialPayItemToOfxFederalTax(VxEnumerations::SpecialPayItemType special); // 0 for all others
