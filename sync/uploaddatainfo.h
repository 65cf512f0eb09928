#pragma once
// The records that the upload of an exchange sends, and the locks that keep other users from changing them until the
// exchange has ended. Both are collected together, before anything is converted.
#include "host/hostbase/dates.h"
#include "host/journalengine/views.h"
#include "sync/locklists.h"

#include <cstdint>
#include <span>
#include <unordered_set>
#include <vector>

class CName;
class UploadLevel;
struct TransMarks;

struct PendingTxEntry {
    std::uint32_t targRecNum = 0; // the transaction's own line
    TViewType view = TVIEW_NONE;
    std::uint32_t transRecNum = 0;
    DateType32 date; // null when the paycheck queries found it
};

std::vector<std::uint32_t> TransactionsOf(std::span<const PendingTxEntry> entries);

class CUploadDataInfo {
public:
    // Releases the locks of an earlier upload, then collects and locks the records that the level sends. Returns false
    // after a failure, or if there is no usage data to send; a refused lock is shown to the user. Locks already taken
    // are kept. The caller must check a ReadWatch: records that cannot be read are left out.
    bool Collect(const UploadLevel& level);

    // --- what is sent, in the order in which it was found
    std::vector<std::int32_t> m_pToSendPayItems;
    std::vector<std::int32_t> m_pToSendEmployees;    // marked, or named by a pending paycheck
    std::vector<PendingTxEntry> m_pToSendPaychecks;  // paychecks and opening balances
    std::vector<PendingTxEntry> m_pToSendPayrollTxs; // all others

    // The paychecks that the service has never acknowledged.
    bool m_bHasUnackedPaychecks = false;
    DateType32 m_dtFirstUnackedPaycheck; // zero when there is none
    DateType32 m_dtLastUnackedPaycheck;

    std::int16_t m_nMaxEmployeeID = 0; // the largest service ID of all employees

    // --- empty before the first upload
    LockListHolder<TargLockList> m_pToSendTargLocks = NewLockList<TargLockList>();
    LockListHolder<EdListWriteLockList> m_pToSendEdListItemLocks = NewLockList<EdListWriteLockList>();

private:
    bool AcquireToSendPayrollItemLocks();
    bool AcquireToSendPayrollTransactionLocks(bool otherThanPaychecks, bool firstUpload);
    bool AcquireToSendPaycheckLocks();
    bool AcquireToSendEmployeeLocks();
    bool AcquireAll(std::span<const PendingTxEntry> entries);
    bool AcquireOneToSendPayrollTransactionLock(const PendingTxEntry& entry);
    bool NotePaychecks(std::span<const PendingTxEntry> paychecks);
    void NotePaycheck(const TransMarks& head);
    void SetEmpPending(const CName& employee);

    std::unordered_set<std::int32_t> m_pendingEmployees; // the same as the list
};
