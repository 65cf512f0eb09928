#pragma once
// Converts payroll items to OFX objects and back.
#include "host/hostbase/enums.h"
#include "host/ofxmodel/codes.h"

#include <memory>

class CCPayItem;
class CPayItem;
class EdListWriteLockList;
class OEPayrollItem;
class OEPayrollItemMod;
class OEStateTaxDesc;
struct EdListLock;

enum : OEFederalTax {
    OEFederalWithholding = 0,
    OESocialSecurityCompany = 1,
    OESocialSecurityEmployee = 2,
    OEMedicareCompany = 3,
    OEMedicareEmployee = 4,
    OEFederalUnemployment = 5,
    OEEarnedIncomeCredit = 6,
};
enum : OEStateTax {
    OEStateWithholding = 0,
    OEUnemploymentCompany = 1,
    OEUnemploymentEmployee = 2,
    OEDisabilityCompany = 3,
    OEDisabilityEmployee = 4,
};

// --- upload. These report a failure and return null.

// For an item that is new to the service.
std::unique_ptr<OEPayrollItem> VXPayrollItemToOfxPayrollItem(const CPayItem& item);
std::unique_ptr<OEPayrollItemMod> VXPayrollItemToOfxPayrollItemMod(const CPayItem& item);

// Identifies the tax of an item; also used for tax liabilities.
std::unique_ptr<OEStateTaxDesc> VXPayItemToOfxStateTaxDesc(const CPayItem& item);
OEFederalTax VXSpecialPayItemToOfxFederalTax(VxEnumerations::SpecialPayItemType special);

// --- download. The names of accounts and agencies must have been resolved (see predownload.h).

// Applies a modification to the item with its service ID, else to the one with its special type or locality, else to a
// new one. An existing item stays locked in `locks`, if given. Returns the stored item, or null if nothing was stored.
std::unique_ptr<CCPayItem> OfxPayrollItemModToVXPayrollItem(const OEPayrollItemMod* change, EdListWriteLockList* locks,
                                                            EdListLock* listLock, bool& created);
// Sets the fields that the modification carries, without saving the item.
bool OfxPayrollItemModSetVXPayrollItem(const OEPayrollItemMod* change, CCPayItem& item);

// Logs an error and returns 0 for an unknown type.
VxEnumerations::SpecialPayItemType OfxPayrollItemSpecialTypeToVXSpecialPayItemType(OEPayrollItemSpecialType type);
// Whether a company has only one item of this special type, so that it can be found without its service ID.
bool IsUniqueSpecialItem(VxEnumerations::SpecialPayItemType special);
bool OfxTaxItemLacksLiabilityAccount(const OEPayrollItem* item);
