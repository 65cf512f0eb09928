#pragma once
// Paychecks that were posted without a reply, during one update request. The service's next paycheck ID is above every
// ID that it has received, so an update can prove that such a paycheck never arrived.
//
// The proof holds only for a paycheck that nobody could post between the request and its reply. The paychecks are
// therefore locked before the request is posted, and stay locked as long as this object lives.
#include "sync/uploaddatainfo.h"

#include <cstdint>
#include <memory>
#include <vector>

class UnansweredPaychecks {
public:
    // Skips the paychecks that another user has locked. Returns false if the query failed.
    bool Lock();

    struct Outcome {
        bool failed = false;        // the caller must roll back its host transaction
        bool changed = false;       // a paycheck counts as never sent again
        bool tooOldDeposit = false; // one of those is a direct deposit that is too old to be sent
    };
    // Marks the locked paychecks with an ID of `nextId` or above as never sent.
    Outcome ResetThoseNotReceived(std::uint32_t nextId) const;

private:
    std::unique_ptr<TargLockList, CUploadDataInfo::ReleaseLocks> m_locks;
    std::vector<TargLock*> m_paychecks; // owned by the list
};
