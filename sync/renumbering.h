#pragma once
// Gives other service IDs to records of this company, before a download is applied. The service, or another copy of the
// company file, may have used their IDs: the download would overwrite these records, or their upload those of the
// service.
//
// All steps run in the caller's host transaction and show no message. Every record that gets a new ID stays locked as
// long as this object lives. The steps return PSStatSuccess, PSStatRecordsLocked if another user has such a record, or
// PSStatFileNotChanged; after a failure the caller must roll back. The caller also checks for failed reads.
#include "exchange/psstat.h"
#include "sync/locklists.h"

#include <cstdint>

class OEPayrollUpdateData;
class TargType;
class UnansweredPaychecks;

class Renumbering {
public:
    // Without update data only duplicates are renumbered.
    Renumbering(const OEPayrollUpdateData* data, const UnansweredPaychecks& unanswered);

    // Call these two after the service's next ID has risen. The first also finds the largest employee ID.
    PSStatErrCode RenumberNewPendingVXEmployees(std::int16_t& largestId);
    PSStatErrCode RenumberNewPendingVXPayrollItems();
    // If the service's next ID has not risen, only the transactions that the download conflicts with are renumbered.
    PSStatErrCode RenumberNewPendingVXPayrollTxs(bool paychecks, bool nextIdRose);
    // The first employee with an ID keeps it. One who cannot be renumbered is skipped.
    void RenumberDuplicateVXEmployees(std::int16_t largestId);

    bool ChangedAnything() const { return m_changed; }
    bool FreedTooOldDeposit() const { return m_tooOldDeposit; } // it counts as never sent now, and cannot be sent

private:
    // With 0 for `id`, these take the next free ID. `mark` also marks the record to be sent with it.
    template <class Element>
    PSStatErrCode Renumber(Element& record, std::int16_t id, bool mark = false);
    PSStatErrCode RenumberTransaction(const TargType& own, std::uint32_t id);
    template <class Mod>
    PSStatErrCode RenumberTransactions(bool nextIdRose);

    const OEPayrollUpdateData* m_data;
    const UnansweredPaychecks& m_unanswered;
    LockListHolder<TargLockList> m_transactionLocks = NewLockList<TargLockList>();
    LockListHolder<EdListWriteLockList> m_elementLocks = NewLockList<EdListWriteLockList>();
    bool m_changed = false;
    bool m_tooOldDeposit = false;
};
