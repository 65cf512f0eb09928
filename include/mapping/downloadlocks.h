#pragma once
// Locks on the records that a download will touch, taken before anything is written. False = somebody has one of them.
#include <cstdint>

class EdListInternalLockList;
class OEPayCheck;
class OEPayrollTx;
class TransLockList;

// The accounts that they name.
inline bool LockOfxPayrollTxRecords(const OEPayrollTx*, EdListInternalLockList*) { return false; }
inline bool LockOfxPayCheckRecords(const OEPayCheck*, EdListInternalLockList*) { return false; }
inline bool LockServiceLiabilityAccount(EdListInternalLockList*) { return false; }

// A transaction, by its own number, with all that it names.
inline bool ReadAndLockTransaction(std::uint32_t /*trans*/, EdListInternalLockList*, TransLockList*) { return false; }
