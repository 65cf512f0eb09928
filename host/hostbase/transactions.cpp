#include "host/hostbase/transactions.h"

#include "host/small/statereset.h"
#include "host/storehost/companyfile.h"

namespace {
bool assertOnLocks = true;
}

bool TransactionManager::BeginTransaction() { return CompanyFile::Active() && CompanyFile::Active()->Begin(); }

bool TransactionManager::EndTransaction() { return CompanyFile::Active() && CompanyFile::Active()->End(); }

void TransactionManager::AbortTransaction() {
    if (CompanyFile::Active()) CompanyFile::Active()->Abort();
}

bool TransactionManager::AssertOnLocks() { return assertOnLocks; }
void TransactionManager::DisableLockAssertions() { assertOnLocks = false; }
void TransactionManager::EnableLockAssertions() { assertOnLocks = true; }

const StateReset stateReset(TransactionManager::EnableLockAssertions);
