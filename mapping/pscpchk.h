#pragma once
// Paychecks that the payroll service has changed.
class CCalcPayrollTransaction;
class CClass;
class EdListInternalLockList;
class OEPayCheckMod;
class TransLockList;

// Applies the change to the paycheck with its ID, or to a new one. Sets `created` if the paycheck was missing, also
// when the company takes no new paychecks. On false nothing was stored.
bool OfxPayCheckModToVXTrans(const OEPayCheckMod* change, TransLockList*, EdListInternalLockList*, bool& created);

// Returns the paycheck's class if all its lines have it, and otherwise none. An upload carries the class only then.
CClass CommonClass(CCalcPayrollTransaction& paycheck);
