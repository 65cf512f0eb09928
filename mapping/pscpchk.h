#pragma once
// Paychecks that the payroll service has changed.
class EdListInternalLockList;
class OEPayCheckMod;
class TransLockList;

// Into the company file; `created` is set when it had no such paycheck. False = not applied.
inline bool OfxPayCheckModToVXTrans(const OEPayCheckMod*, TransLockList*, EdListInternalLockList*, bool& /*created*/) {
    return false;
}
