#pragma once
// Changing one record of the company file: it is locked, changed and written inside a host transaction, and free again
// only when that has ended, so that nobody edits its old state in between.
#include "host/hostbase/transactions.h"
#include "host/journalengine/change.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"

#include <cstdint>
#include <utility>

// Around many such changes: the file is stored once, and the locks are kept until it is. Inside another host
// transaction it joins that one, since one inside the other takes longer with every change that it holds.
class BulkTransaction {
public:
    BulkTransaction()
        : m_joins(CompanyFile::Active() && CompanyFile::Active()->Depth() > 0),
          m_open(!m_joins && TransactionManager::BeginTransaction()) {}
    ~BulkTransaction() { End(); }
    BulkTransaction(const BulkTransaction&) = delete;
    BulkTransaction& operator=(const BulkTransaction&) = delete;
    explicit operator bool() const { return m_joins || m_open; }
    // False = nothing was stored.
    bool End() { return m_joins || (std::exchange(m_open, false) && TransactionManager::EndTransaction()); }

private:
    bool m_joins;
    bool m_open;
};

enum class RecordChange : std::uint8_t {
    Done,       // also when nothing had to be written
    InUse,      // somebody else has the record
    NotStarted, // no host transaction could be begun
    Failed,     // everything is as it was
};

template <class Element>
class WriteLockHold {
public:
    explicit WriteLockHold(Element& record) : m_record(record), m_held(record.AcquireWriteLock()) {}
    ~WriteLockHold() {
        if (m_held) m_record.ReleaseWriteLock();
    }
    WriteLockHold(const WriteLockHold&) = delete;
    WriteLockHold& operator=(const WriteLockHold&) = delete;
    explicit operator bool() const { return m_held; }

private:
    Element& m_record;
    bool m_held;
};

// A record of a list. `edit` changes the object, which holds the file's newest state; when it answers false, all is
// taken back.
template <class Element, class Edit>
RecordChange ChangeRecord(Element& record, Edit edit) {
    const WriteLockHold lock(record);
    if (!lock) return RecordChange::InUse;
    HostTransaction transaction;
    if (!transaction) return RecordChange::NotStarted;
    const ReadWatch reads; // an edit that could not read all it needs may have left something out
    if (!edit() || reads.Failed() || (record.NeedsToBeWritten() && !record.WriteToDisk(2))) {
        transaction.Abort();
        record.ClearNeedsToBeWritten();
        return RecordChange::Failed;
    }
    const bool committed = transaction.End();
    record.ClearNeedsToBeWritten(); // what needed no write, or was rolled back, must not go out with a later one
    return committed ? RecordChange::Done : RecordChange::Failed;
}

// A line of a stored transaction, or its transaction's header. False = missing, in use, not written, or `edit` gave up.
template <class Edit>
bool ChangeLine(std::uint32_t line, TViewType view, Edit edit) {
    CTargChange change(1);
    TargType* stored = change.StartExclusiveMode(line, view);
    if (!stored) return false;
    HostTransaction transaction;
    if (!transaction) return false;
    const ReadWatch reads;
    if (edit(*stored) && !reads.Failed() && change.EndWithoutRippleOnAccnts()) return transaction.End();
    transaction.Abort();
    return false;
}
