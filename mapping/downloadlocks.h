#pragma once
// Locks on the records that a download will touch, taken before anything is written, so that it finds all of them free
// or changes nothing. They stay in the caller's lists. False = somebody has one of them, and the user will hear who.
#include <cstdint>

class CAccnt;
class CCPayItem;
class EdListInternalLockList;
class OEPayCheck;
class OEPayrollTx;
class OEString;
class TransLockList;

bool LockAccountWithRetry(const CAccnt& account, EdListInternalLockList* records); // waits a moment for its holder
bool LockPayItemAccounts(const CCPayItem& item, EdListInternalLockList* records);
bool LockPayItemAccountsByOfxID(const OEString& id, EdListInternalLockList* records);

// The accounts that they name, themselves or through their payroll items.
bool LockOfxPayrollTxRecords(const OEPayrollTx* transaction, EdListInternalLockList* records);
bool LockOfxPayCheckRecords(const OEPayCheck* paycheck, EdListInternalLockList* records);
bool LockServiceLiabilityAccount(EdListInternalLockList* records);

// A transaction, by its own number, with all that it names.
bool ReadAndLockTransaction(std::uint32_t trans, EdListInternalLockList* records, TransLockList* transactions,
                            std::int32_t mode = 0);
