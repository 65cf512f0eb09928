#include "host/entryeditor/tedit.h"

#include "host/entryeditor/paylines.h"
#include "host/hostbase/locks.h"
#include "host/journalengine/faults.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/storehost/failedreads.h"

TEditTag::TEditTag() {
    trans_.AddTarget();
}

TEditTag::~TEditTag() {
    UnlockInternal();
}

TransTag* TEditTag::GetTrans() {
    if (onRead_) onRead_();
    return &trans_;
}

bool TEditTag::Fill(std::uint32_t trans) {
    TransTag found;
    if (!TransTag::ReadTrans(trans, &found)) return false;
    const bool locked = std::exchange(locked_, false);
    onRollback_.Clear();
    trans_ = stored_ = found;
    hasStored_ = true;
    type_ = existingTrans;
    return !locked || Lock();   // a lock that was taken before now means this one
}

bool TEditTag::Lock(LockReturnInfoType* info) {
    if (locked_) return true;
    if (trans_.IsStored()) {
        lock_ = TakeTransLock(GetRecNum(), info);
        if (!lock_) return false;
        if (!Reread()) {
            lock_.Release();
            return false;
        }
    }
    return locked_ = true;
}

bool TEditTag::Refresh() try {
    if (!trans_.IsStored()) return true;
    std::uint32_t modTime = 0;
    if (!TransTable().LoadMember(GetRecNum(), &TransRecord::modTime, modTime)) return false;
    return modTime == stored_.GetMaster()->GetModTime() || Reread();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return false;
}

bool TEditTag::Reread() {
    TransTag fresh;
    if (!TransTag::ReadTrans(GetRecNum(), &fresh) || fresh.GetNumTargets() < 0) return false;
    MergeTrans(stored_, *GetTrans(), fresh);
    if (RollbackActions::AreNeeded() && fresh.GetMaster()->GetModTime() != stored_.GetMaster()->GetModTime()) {
        // What others in this process stored may be rolled back, and must not pass for a change of this buffer then.
        RestoreOnRollback();
        onRollback_.Add([this, before = stored_] { MergeTrans(stored_, trans_, before); });
    }
    stored_ = fresh;
    stored_.GetTarget(0)->SetReadUnderLock(true);
    return true;
}

// The stored record is about to be replaced.
void TEditTag::RestoreOnRollback() {
    onRollback_.Add([this, before = stored_, hadStored = hasStored_, type = type_] {
        stored_ = before;
        hasStored_ = hadStored;
        type_ = type;
        if (!hasStored_) lock_.Release();   // its number will be given to another transaction
        else if (!locked_) stored_.GetTarget(0)->SetReadUnderLock(false);
    });
}

void TEditTag::Unlock() {
    locked_ = false;
    lock_.Release();
    if (hasStored_ && stored_.GetTarget(0)) stored_.GetTarget(0)->SetReadUnderLock(false);
}

bool TEditTag::Store() {
    const bool held = locked_;
    if (held ? !Refresh() : !Lock()) return false;
    const bool stored = StoreTrans(*GetTrans()) != 0;
    if (stored) {
        if (RollbackActions::AreNeeded()) RestoreOnRollback();
        stored_ = trans_;
        stored_.GetTarget(0)->SetReadUnderLock(held);
        hasStored_ = true;
        type_ = existingTrans;
        if (held && !lock_) lock_ = TakeTransLock(GetRecNum(), nullptr);   // now it has a number to lock
    }
    if (!held) Unlock();
    return stored;
}

bool TEditTag::Remove() {
    if (!trans_.IsStored() || !RemoveTrans(NON_EXCLUSIVE, GetRecNum())) return false;
    Unlock();
    return true;
}

bool TEditTag::LockInternal(LockReturnInfoType* info) {
    if (internal_) return true;
    internal_ = EdListInternalLockList::AcquireLock(info);
    if (internal_ && GetTrans()->AcquireInternalLocksToList(internal_, info)) return true;
    UnlockInternal();
    return false;
}

void TEditTag::UnlockInternal() {
    if (internal_) internal_->Release();
    internal_ = nullptr;
}

bool TransTag::Record(TEditTag* edit, std::int32_t, const void*) {
    return edit && edit->Store();
}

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
    if (view != 0) edit->SetView(view);
    return true;
}

bool LockTEditForEditing(TEditTag* edit, const void*) {
    return edit && edit->Lock();
}

std::int32_t PreValidateTrans(TEditTag* edit, TEditObjIDsTag&) {
    if (const std::int32_t refused = TakeRefusal("PreValidateTrans"); refused != 0) return refused;
    if (!edit || edit->GetView() == 0 || edit->GetTrans()->GetMaster()->GetDate().IsZero()) return operationFailed;
    return 0;
}

std::int32_t PostValidateTrans(TEditTag*, TEditObjIDsTag&) {
    return 0;
}

bool TEditGetInternalLocks(TEditTag* edit, std::int32_t) {
    return TakeRefusal("TEditGetInternalLocks") == 0 && edit && edit->LockInternal();
}

void TEditReleaseInternalLocks(TEditTag* edit) {
    if (edit) edit->UnlockInternal();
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
    if (edit->GetView() == 0) edit->SetView(views[type]);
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
