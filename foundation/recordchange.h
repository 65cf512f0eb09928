#pragma once
// Changes one record of the company file. The record is locked, then changed and written inside a host transaction. The
// lock is released only after the transaction ends, so that no other user edits the old state in between.
#include "host/hostbase/writelockguard.h"
#include "host/journalengine/change.h"
#include "host/recordstore/element.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"

#include <cstdint>

enum class RecordChange : std::uint8_t {
    Done,       // also when nothing had to be written
    InUse,      // another user has locked the record
    NotStarted, // no host transaction could be begun
    Failed,     // nothing was changed
};

// Changes a list record. `edit` modifies the object, which holds the latest stored state. If `edit` returns false,
// everything is rolled back.
template <class Element, class Edit>
RecordChange ChangeRecord(Element& record, Edit edit) {
    const ReadWatch reads; // taking the lock reads the record again, and an edit may read more
    const WriteLockGuard lock(record);
    if (!lock) return reads.Failed() ? RecordChange::Failed : RecordChange::InUse;
    RollbackOnExit transaction;
    if (!transaction) return RecordChange::NotStarted;
    if (!edit() || reads.Failed() || (record.NeedsToBeWritten() && !record.WriteToDisk(WriteChanged))) {
        transaction.Rollback();
        record.ClearNeedsToBeWritten();
        return RecordChange::Failed;
    }
    const bool committed = transaction.Commit();
    record.ClearNeedsToBeWritten(); // a later write must not store unwritten or rolled-back changes
    return committed ? RecordChange::Done : RecordChange::Failed;
}

// Changes a line of a stored transaction, or its header. Returns false if the line is missing or locked, if the write
// fails or if `edit` returns false.
template <class Edit>
bool ChangeLine(std::uint32_t line, TViewType view, Edit edit) {
    constexpr std::int32_t notificationMode = 1;
    CTargChange change(notificationMode);
    TargType* stored = change.StartExclusiveMode(line, view);
    if (!stored) return false;
    RollbackOnExit transaction;
    if (!transaction) return false;
    const ReadWatch reads;
    return edit(*stored) && !reads.Failed() && change.EndWithoutRippleOnAccnts() && transaction.Commit();
}
