#pragma once
// Paychecks that were posted without a reply, during one update request. The service's next paycheck ID is above every
// ID that it has received, so an update can prove that such a paycheck never arrived. An update that carries the
// paycheck proves that it did.
//
// The proof holds only for a paycheck that nobody could post between the request and its reply. The paychecks are
// therefore locked before the request is posted, and stay locked as long as this object lives.
#include "sync/locklists.h"

#include <cstdint>
#include <vector>

class OEPayrollUpdateData;
class TargType;

class UnansweredPaychecks {
public:
    // Skips the paychecks that another user has locked. Returns false if the query failed.
    bool Lock();
    bool IsLocked(std::uint32_t line) const { return m_locks && m_locks->GetLockForTarg(line); }

    void Forget(std::uint32_t line); // the download has removed the paycheck

    struct Outcome {
        bool failed = false;        // the caller must roll back its host transaction
        bool changed = false;       // the mark of a paycheck was changed
        bool tooOldDeposit = false; // one of those is a direct deposit that is too old to be sent
        bool history = false;       // the service was not to pay one of those
    };
    // Marks the locked paychecks with an ID of `nextId` or above as never sent.
    Outcome ResetThoseNotReceived(std::uint32_t nextId) const;
    // Marks the locked paychecks that the download carries as sent, and likewise those that another copy of the company
    // file has sent. They still wait, as modifications. The service's next IDs must be stored already.
    Outcome MarkThoseReceived(const OEPayrollUpdateData& data) const;

private:
    LockListHolder<TargLockList> m_locks;
    std::vector<TargLock*> m_paychecks; // owned by the list
};

// A paycheck that a failed download has added does not count as acknowledged, so its void logs no tax lines. This logs
// them from the download. Call it in the host transaction that stores `nextId`, before that is stored. Returns false if
// a write fails; the caller must check a ReadWatch.
bool LogVoidsOfUnacknowledged(const OEPayrollUpdateData& data, std::uint32_t nextId);

// Whether the service is to pay the direct deposit of the paycheck with this main line, and it is too old to be sent.
// Those that only a first upload carries were paid before. The caller must check a ReadWatch.
bool IsTooOldDeposit(const TargType& own);
