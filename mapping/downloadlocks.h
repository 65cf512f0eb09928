#pragma once
// Locks the records that a download will change before anything is written, so that it gets all of them or changes
// nothing. The locks are kept in the caller's lists. The functions return false if a read fails, or if another user
// holds a record (the user is informed).
#include <cstdint>

class CAccnt;
class CCPayItem;
class EdListInternalLockList;
class OEPayCheck;
class OEPayrollTx;
class OEString;
class TransLockList;

// Waits briefly if the record is locked.
bool LockAccountWithRetry(const CAccnt& account, EdListInternalLockList* records);
bool LockPayItemAccounts(const CCPayItem& item, EdListInternalLockList* records);
bool LockPayItemAccountsByOfxID(const OEString& id, EdListInternalLockList* records);

// These lock the accounts that the objects name, directly or through their payroll items.
bool LockOfxPayrollTxRecords(const OEPayrollTx* transaction, EdListInternalLockList* records);
bool LockOfxPayCheckRecords(const OEPayCheck* paycheck, EdListInternalLockList* records);
bool LockServiceLiabilityAccount(EdListInternalLockList* records);

// Locks a transaction, given by its record number, and all records that it names.
bool ReadAndLockTransaction(std::uint32_t trans, EdListInternalLockList* records, TransLockList* transactions,
                            std::int32_t mode = 0);
// These lock the stored transactions with the service ID of a change, if there are any.
bool LockStoredPaycheck(const OEPayCheck& change, EdListInternalLockList* records, TransLockList* transactions);
bool LockStoredPayrollTxs(const OEPayrollTx& change, EdListInternalLockList* records, TransLockList* transactions);
