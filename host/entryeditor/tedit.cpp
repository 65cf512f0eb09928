#include "host/entryeditor/tedit.h"

#include "host/entryeditor/paylines.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/faults.h"
#include "host/journalengine/store.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/storehost/failedreads.h"

TEditTag::TEditTag() { m_trans.AddTarget(); }

TEditTag::~TEditTag() { UnlockInternal(); }

TransTag* TEditTag::GetTrans() {
    if (m_onRead) m_onRead();
    return &m_trans;
}

bool TEditTag::Fill(std::uint32_t trans) {
    // A failed read must not change the buffer. While there is no stored version, reading into its place saves a copy.
    TransTag other;
    TransTag& found = m_hasStored ? other : m_stored;
    if (!TransTag::ReadTrans(trans, &found)) return false;
    const bool locked = std::exchange(m_locked, false);
    m_onRollback.Clear();
    m_trans = m_stored = found;
    m_hasStored = true;
    return !locked || Lock(); // a lock that was taken before the fill now applies to this transaction
}

bool TEditTag::FillToRead(std::uint32_t trans) {
    m_isToRead = true;
    return TransTag::ReadWithoutMinorLines(trans, &m_trans);
}

bool TEditTag::Lock(LockReturnInfoType* info) {
    if (m_isToRead) return false;
    if (m_locked) return true;
    if (m_trans.IsStored()) {
        m_lock = TakeTransLock(GetRecNum(), info);
        if (!m_lock) return false;
        if (!Reread()) {
            m_lock.Release();
            return false;
        }
    }
    return m_locked = true;
}

bool TEditTag::Refresh() try {
    if (!m_trans.IsStored()) return true;
    std::uint32_t modTime = 0;
    if (!TransTable().LoadMember(GetRecNum(), &TransRecord::modTime, modTime)) return false;
    return modTime == m_stored.GetMaster()->GetModTime() || Reread();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}

bool TEditTag::Reread() {
    TransTag fresh;
    if (!TransTag::ReadTrans(GetRecNum(), &fresh) || fresh.GetNumTargets() < 0) return false;
    MergeTrans(m_stored, *GetTrans(), fresh);
    if (RollbackActions::AreNeeded() && fresh.GetMaster()->GetModTime() != m_stored.GetMaster()->GetModTime()) {
        // Changes that other objects in this process stored may be rolled back. They must not then be mistaken for
        // changes of this buffer.
        RestoreOnRollback();
        m_onRollback.Add([this, before = m_stored] { MergeTrans(m_stored, m_trans, before); });
    }
    m_stored = fresh;
    m_stored.GetTarget(0)->SetReadUnderLock(true);
    return true;
}

// Call this before m_stored is replaced.
void TEditTag::RestoreOnRollback() {
    m_onRollback.Add([this, before = m_stored, hadStored = m_hasStored] {
        m_stored = before;
        m_hasStored = hadStored;
        if (!m_hasStored) m_lock.Release(); // its number will be given to another transaction
        else if (!m_locked) m_stored.GetTarget(0)->SetReadUnderLock(false);
    });
}

void TEditTag::Unlock() {
    m_locked = false;
    m_lock.Release();
    if (m_hasStored && m_stored.GetTarget(0)) m_stored.GetTarget(0)->SetReadUnderLock(false);
}

bool TEditTag::Store() {
    const bool held = m_locked;
    if (held ? !Refresh() : !Lock()) return false;
    const bool stored = StoreTrans(*GetTrans()) != 0;
    if (stored) {
        if (RollbackActions::AreNeeded()) RestoreOnRollback();
        m_stored = m_trans;
        m_stored.GetTarget(0)->SetReadUnderLock(held);
        m_hasStored = true;
        if (held && !m_lock) m_lock = TakeTransLock(GetRecNum(), nullptr); // now it has a number to lock
    }
    if (!held) Unlock();
    return stored;
}

bool TEditTag::Remove() {
    if (m_isToRead || !m_trans.IsStored()) return false;
    const bool held = m_locked;
    if (held ? !Refresh() : !Lock()) return false; // afterwards the buffer shows what was deleted
    const bool removed = RemoveTrans(NON_EXCLUSIVE, GetRecNum());
    if (removed || !held) Unlock();
    return removed;
}

bool TEditTag::LockInternal(LockReturnInfoType* info) {
    if (m_internal) return true;
    m_internal = EdListInternalLockList::AcquireLock(info);
    if (m_internal && GetTrans()->AcquireInternalLocksToList(m_internal, info)) return true;
    UnlockInternal();
    return false;
}

void TEditTag::UnlockInternal() {
    if (m_internal) m_internal->Release();
    m_internal = nullptr;
}

bool TransTag::Record(TEditTag* edit, std::int32_t, const void*) { return edit && edit->Store(); }

TEditTag* AllocTEdit(std::int32_t) {
    if (TakeRefusal("AllocTEdit") != 0) return nullptr;
    CountBuffer(1);
    return new TEditTag;
}

void FreeTEdit(TEditTag* edit) {
    if (!edit) return;
    CountBuffer(-1);
    delete edit;
}

bool FillTEditBuffer(std::uint32_t trans, TEditTag* edit, std::int32_t editType, std::int32_t, const CAccnt*,
                     TViewType view, std::int32_t) {
    if (!edit) return false;
    if (editType == TEditTag::existingTrans) return edit->Fill(trans);
    if (trans != 0) return false;
    edit->SetType(editType);
    if (view != TVIEW_NONE) edit->SetView(view);
    return true;
}

bool LockTEditForEditing(TEditTag* edit, const void*) { return edit && edit->Lock(); }

std::int32_t PreValidateTrans(TEditTag* edit, TEditObjIDsTag&) {
    if (const std::int32_t refused = TakeRefusal("PreValidateTrans"); refused != 0) return refused;
    if (!edit || edit->GetView() == TVIEW_NONE || edit->GetTrans()->GetMaster()->GetDate().IsZero()) return E_FAIL;
    return 0;
}

std::int32_t PostValidateTrans(TEditTag*, TEditObjIDsTag&) { return 0; }

bool TEditGetInternalLocks(TEditTag* edit, std::int32_t) {
    return TakeRefusal("TEditGetInternalLocks") == 0 && edit && edit->LockInternal();
}

bool AddTargetForLiabAdjust(TEditTag* edit, const CCalcPayItem& item, const BalType& tax, DateType32 date,
                            const char* memo, bool wageBaseOnly, LiabAdjustTypeType type) try {
    if (!edit || !item.IsValid()) return false;
    CCalcPayItem adjusted = item;
    adjusted.amount = wageBaseOnly ? BalFromCents(0) : IsCompanyPaid(item) ? tax : -tax;
    adjusted.memo = memo ? memo : "";
    TransTag& trans = *edit->GetTrans();
    const std::int32_t first = trans.GetNumTargets() + 1;
    AddItemTargets(trans, adjusted);
    for (std::int32_t i = first; i <= trans.GetNumTargets(); ++i) trans.GetTarget(i)->SetLiabAdjustType(type);
    trans.GetMaster()->SetDate(date);
    return true;
} catch (const StoreError& error) {
    CompanyFile::Report(error);
    return false;
}

bool FinishTransForLiabAdjust(TEditTag* edit, const CAccnt& account, LiabAdjustTypeType type, DateType32 date,
                              DateType32 thru, const CName& employee) {
    if (TakeRefusal("FinishTransForLiabAdjust") != 0 || !edit) return false;
    static constexpr TViewType views[] = {TVIEW_PRIORPMT, TVIEW_REFUNDCHECK, TVIEW_LIABADJUST, TVIEW_CARRYOVER};
    if (type < LIABADJUST_PRIORPMT || type > LIABADJUST_CARRYOVER) return false;
    TransTag& trans = *edit->GetTrans();
    if (edit->GetView() == TVIEW_NONE) edit->SetView(views[type]);
    trans.GetMaster()->SetDate(date);
    TargType& own = *trans.GetTarget(0);
    own.SetThruDate(thru);
    own.SetAccount(account);
    own.SetAllAmounts(BalancingAmount(trans));
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        trans.GetTarget(i)->SetName(employee);
        trans.GetTarget(i)->SetLiabAdjustType(type);
    }
    return true;
}
