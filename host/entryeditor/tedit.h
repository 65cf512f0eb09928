#pragma once
// An edit buffer: a transaction while it is changed, beside what the company file held before. Freeing it frees every
// lock that it holds; what was not stored is then gone.
#include "host/journalengine/transtag.h"

#include <cstdint>
#include <functional>
#include <memory>

#pragma GCC visibility push(default)

class CCalcPayItem;

struct TEditTag {
public:
    enum : std::int32_t { newTrans = 0, existingTrans = 1 };

    TEditTag();
    ~TEditTag();
    TEditTag(const TEditTag&) = delete;
    TEditTag& operator=(const TEditTag&) = delete;

    void SetType(std::int32_t type) { m_type = type; }
    std::int32_t GetType() const { return m_type; }
    TViewType GetView() const { return m_trans.GetMaster()->Fields().view; }
    void SetView(TViewType view) { m_trans.GetMaster()->Fields().view = view; }
    std::uint32_t GetRecNum() const { return m_trans.GetMaster()->GetRecNum(); }

    // The current record, with all that was changed so far; both stay valid until the buffer is freed.
    TransTag* GetTrans();
    // As the file held it before this change, only to be read; null when new.
    TransTag* GetStoredTrans() { return m_hasStored ? &m_stored : nullptr; }
    const TransTag* GetStoredTrans() const { return m_hasStored ? &m_stored : nullptr; }

    // The current record as it stands, without bringing in what is kept beside it.
    TransTag& Current() { return m_trans; }

    // What transaction objects and the calls below do on it.
    bool Fill(std::uint32_t trans); // false when there is none
    // Takes the transaction's lock and reads the stored record again under it; what was changed here stays changed.
    // A new transaction always gets it. False: held elsewhere, or gone.
    bool Lock(LockReturnInfoType* info = nullptr);
    bool IsLocked() const { return m_locked; }
    // Brings in what was stored since, as others in this process may hold the lock too. False: the transaction is gone.
    bool Refresh();
    void Unlock();
    // Writes what was changed in the current record; without a lock it takes and frees one. False: nothing was written.
    // After a rollback the changes are still to be written, and a new transaction is new again.
    bool Store();
    bool Remove();
    bool LockInternal(LockReturnInfoType* info = nullptr);
    void UnlockInternal();
    // Whoever keeps changes beside the current record brings them into it when it is asked for.
    void OnRead(std::function<void()> call) { m_onRead = std::move(call); }

private:
    bool Reread();
    void RestoreOnRollback();

    std::int32_t m_type = newTrans;
    TransTag m_trans, m_stored;
    bool m_hasStored = false;
    bool m_locked = false;
    LockHold m_lock;
    EdListInternalLockList* m_internal = nullptr;
    std::function<void()> m_onRead;
    RollbackActions m_onRollback;
};

// A buffer with an empty line 0; null possible.
TEditTag* AllocTEdit(std::int32_t feature = 1);
void FreeTEdit(TEditTag* edit);
struct FreeTEditCall {
    void operator()(TEditTag* edit) const { FreeTEdit(edit); }
};
using TEditHolder = std::unique_ptr<TEditTag, FreeTEditCall>;

// Edit type 1 reads the transaction, false for a missing one; 0 with record 0 leaves the buffer empty.
bool FillTEditBuffer(std::uint32_t trans, TEditTag* edit, std::int32_t editType, std::int32_t option = 0,
                     const CAccnt* account = nullptr, TViewType view = TVIEW_NONE, std::int32_t unused = 0);
// Before or after the fill. False when held elsewhere.
bool LockTEditForEditing(TEditTag* edit, const void* form = nullptr);

struct TEditObjIDsTag {
    bool showErrors = false;
};
std::int32_t PreValidateTrans(TEditTag* edit, TEditObjIDsTag& context); // negative without view or date
std::int32_t PostValidateTrans(TEditTag* edit, TEditObjIDsTag& context);
bool TEditGetInternalLocks(TEditTag* edit, std::int32_t option = 0);
void TEditReleaseInternalLocks(TEditTag* edit);

// Adds the item's line or pair. The item's wage base and taxable wages are what changes of them. `tax` is positive
// for "more tax", whoever pays it.
bool AddTargetForLiabAdjust(TEditTag* edit, const CCalcPayItem& item, const BalType& tax, DateType32 date,
                            const char* memo, bool wageBaseOnly, LiabAdjustTypeType type);
// Fills line 0, its amount is minus the others; gives every line the employee and the type.
bool FinishTransForLiabAdjust(TEditTag* edit, const CAccnt& account, LiabAdjustTypeType type, DateType32 date,
                              DateType32 thru, const CName& employee);

#pragma GCC visibility pop
