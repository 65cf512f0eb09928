#pragma once
// Paychecks that the payroll service has changed.
class EdListInternalLockList;
class OEPayCheckMod;
class TransLockList;

// Applies the change to the company file and sets `created` if the paycheck was missing. Returns false on failure.
inline bool OfxPayCheckModToVXTrans(const OEPayCheckMod*, TransLockList*, EdListInternalLockList*, bool& /*created*/) {
    return false;
}
