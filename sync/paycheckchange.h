#pragma once
// Loads, locks, edits, saves and releases one stored paycheck. The lock is released only after the host transaction
// ends, so that no other user edits the old state in between.
#include "host/hostbase/writelockguard.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"

#include <cstdint>
#include <memory>

// Nothing was changed unless the result is Done.
enum class PaycheckChange : std::uint8_t {
    Done,
    NotLoaded, // the paycheck is missing or unreadable
    InUse,     // another user has locked it
    Declined,  // the edit returned false
    NotSaved,
};

// `edit` gets the CPaycheck in its latest stored state. Whatever else it writes, such as an ID counter, is stored or
// rolled back together with the paycheck.
template <class Edit>
PaycheckChange ChangePaycheck(std::uint32_t record, Edit edit) {
    std::unique_ptr<CPaycheck> paycheck;
    // Record 0 would create a new paycheck.
    if (record == 0 || CPaycheck::Create(record, std::make_unique<TXNConfirm>(), paycheck) < 0)
        return PaycheckChange::NotLoaded;
    const WriteLockGuard lock(*paycheck);
    if (!lock) return PaycheckChange::InUse;
    RollbackOnExit transaction;
    if (!transaction) return PaycheckChange::NotSaved;
    const ReadWatch reads;
    if (!edit(*paycheck)) return PaycheckChange::Declined;
    return !reads.Failed() && paycheck->Save() >= 0 && transaction.Commit()
               ? PaycheckChange::Done
               : PaycheckChange::NotSaved;
}
