#pragma once
// An edit buffer: a transaction that is being changed, together with its stored version. Freeing the buffer releases
// all its locks and discards unsaved changes.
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

    void SetType(std::int32_t) {} // a transaction is new for as long as the buffer has no stored version
    TViewType GetView() const { return m_trans.GetMaster()->Fields().view; }
    void SetView(TViewType view) { m_trans.GetMaster()->Fields().view = view; }
    std::uint32_t GetRecNum() const { return m_trans.GetMaster()->GetRecNum(); }

    // Returns the current record with all changes so far. This pointer and that of GetStoredTrans stay valid until the
    // buffer is freed.
    TransTag* GetTrans();
    // Returns the stored version from before this change, for reading only; null for a new transaction.
    TransTag* GetStoredTrans() { return m_hasStored ? &m_stored : m_isToRead ? &m_trans : nullptr; }

    // Returns the current record without calling the OnRead callback.
    TransTag& Current() { return m_trans; }

    // The following operations are used by transaction objects and by the functions below.
    bool Fill(std::uint32_t trans); // returns false if there is no such transaction
    // Like Fill, but for a caller that changes nothing: leaves out the minor lines, and makes no copy of the stored
    // version. The buffer can then not be locked, stored or removed.
    bool FillToRead(std::uint32_t trans);
    bool IsToRead() const { return m_isToRead; }
    // Takes the transaction's lock and reads the stored record again, keeping the unsaved changes. Always succeeds for
    // a new transaction. Returns false if another process holds the lock or the transaction was deleted.
    bool Lock(LockReturnInfoType* info = nullptr);
    bool IsLocked() const { return m_locked; }
    // Merges in what was stored since the last read, because other objects in this process may share the lock. Returns
    // false if the transaction was deleted.
    bool Refresh();
    void Unlock();
    // Writes the changes, taking the lock temporarily if it is not held. Returns false if nothing was written. After a
    // rollback the changes are unsaved again, and a new transaction is new again.
    bool Store();
    bool Remove();
    bool LockInternal(LockReturnInfoType* info = nullptr);
    void UnlockInternal();
    // Sets a callback that GetTrans runs first, so that an owner can apply its pending changes to the current record.
    void OnRead(std::function<void()> call) { m_onRead = std::move(call); }

private:
    bool Reread();
    void RestoreOnRollback();

    TransTag m_trans, m_stored;
    bool m_hasStored = false;
    bool m_isToRead = false;
    bool m_locked = false;
    LockHold m_lock;
    EdListInternalLockList* m_internal = nullptr;
    std::function<void()> m_onRead;
    RollbackActions m_onRollback;
};

// Returns a buffer with an empty line 0; may return null.
TEditTag* AllocTEdit(std::int32_t feature = 1);
void FreeTEdit(TEditTag* edit);
struct FreeTEditCall {
    void operator()(TEditTag* edit) const { FreeTEdit(edit); }
};
using TEditHolder = std::unique_ptr<TEditTag, FreeTEditCall>;

// With existingTrans it reads the transaction and returns false if that is missing. With newTrans and record 0 it
// leaves the buffer empty.
bool FillTEditBuffer(std::uint32_t trans, TEditTag* edit, std::int32_t editType, std::int32_t option = 0,
                     const CAccnt* account = nullptr, TViewType view = TVIEW_NONE, std::int32_t unused = 0);
// May be called before or after the fill. Returns false if another process holds the lock.
bool LockTEditForEditing(TEditTag* edit, const void* form = nullptr);

struct TEditObjIDsTag {
    bool showErrors = false;
};
std::int32_t PreValidateTrans(TEditTag* edit, TEditObjIDsTag& context); // negative without view or date
std::int32_t PostValidateTrans(TEditTag* edit, TEditObjIDsTag& context);
bool TEditGetInternalLocks(TEditTag* edit, std::int32_t option = 0); // held until the buffer is freed

// Adds the item's line or pair. The item's wage base and taxable wages are the amounts by which these change. A
// positive `tax` means more tax, whether the employee or the company pays it.
bool AddTargetForLiabAdjust(TEditTag* edit, const CCalcPayItem& item, const BalType& tax, DateType32 date,
                            const char* memo, bool wageBaseOnly, LiabAdjustTypeType type);
// Fills line 0 with the amount that balances the other lines, and sets the employee and the type on every line.
bool FinishTransForLiabAdjust(TEditTag* edit, const CAccnt& account, LiabAdjustTypeType type, DateType32 date,
                              DateType32 thru, const CName& employee);

#pragma GCC visibility pop
