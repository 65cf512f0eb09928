#pragma once
// Changing one record of the company file: it is locked, changed and written inside a host transaction, and free again
// only when that has ended, so that nobody edits its old state in between.
#include "host/hostbase/writelockguard.h"
#include "host/journalengine/change.h"
#include "host/recordstore/element.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"

#include <cstdint>

enum class RecordChange : std::uint8_t {
    Done,       // also when nothing had to be written
    InUse,      // somebody else has the record
    NotStarted, // no host transaction could be begun
    Failed,     // everything is as it was
};

// A record of a list. `edit` changes the object, which holds the file's newest state; when it answers false, all is
// taken back.
template <class Element, class Edit>
RecordChange ChangeRecord(Element& record, Edit edit) {
    const WriteLockGuard lock(record);
    if (!lock) return RecordChange::InUse;
    RollbackOnExit transaction;
    if (!transaction) return RecordChange::NotStarted;
    const ReadWatch reads; // an edit that could not read all it needs may have left something out
    if (!edit() || reads.Failed() || (record.NeedsToBeWritten() && !record.WriteToDisk(WriteChanged))) {
        transaction.Rollback();
        record.ClearNeedsToBeWritten();
        return RecordChange::Failed;
    }
    const bool committed = transaction.Commit();
    record.ClearNeedsToBeWritten(); // what needed no write, or was rolled back, must not go out with a later one
    return committed ? RecordChange::Done : RecordChange::Failed;
}

// A line of a stored transaction, or its transaction's header. False = missing, in use, not written, or `edit` gave up.
template <class Edit>
bool ChangeLine(std::uint32_t line, TViewType view, Edit edit) {
    CTargChange change(1);
    TargType* stored = change.StartExclusiveMode(line, view);
    if (!stored) return false;
    RollbackOnExit transaction;
    if (!transaction) return false;
    const ReadWatch reads;
    return edit(*stored) && !reads.Failed() && change.EndWithoutRippleOnAccnts() && transaction.Commit();
}
