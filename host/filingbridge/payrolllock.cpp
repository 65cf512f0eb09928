/*
 * Takes the payroll lock through TakeLock and turns a refusal into a message: a warning if the
 * lock is in use, or the store's last error if locking was unavailable.
 */
#include "host/filingbridge/payrolllock.h"

#include "host/desk/desk.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/locks.h"
#include "host/wageassets/resources.h"
#include "resources/texts/multiuser.h"

namespace {

void ShowStoreFailure() {
    Box box;
    box.kind = BoxKind::Stop;
    box.icon = IconFailure;
    box.text = CompanyFile::LastError();
    // Without an error text no box appears.
    if (!box.text.empty()) GetDesk().Message(box);
}

void ShowInUseWarning() {
    Box box;
    box.kind = BoxKind::Warning;
    box.icon = IconOtherUser;
    box.module = text::LockNotTaken.module;
    box.list = text::LockNotTaken.list;
    box.entry = text::LockNotTaken.entry;
    box.caption = ResourceText(text::InUseCaption);
    box.text = ResourceText(text::LockNotTaken);
    GetDesk().Message(box);
}

} // namespace

bool VXPLock::LockFeature(LockReturnInfoType* info, bool warnUser) {
    // An object that already holds the lock succeeds at once and leaves `info` untouched, so one
    // UnlockFeature ends the hold however often this was called.
    if (IsLocked()) return true;
    LockReturnInfoType refusal;
    m_lock = TakeLock({LockKind::Payroll, 0, 0}, &refusal);
    if (m_lock) return true;
    if (info) *info = refusal;
    if (warnUser && refusal.lockStatus == RECORD_IN_USE) ShowInUseWarning();
    if (warnUser && refusal.lockStatus == lockUnavailable) ShowStoreFailure();
    return false;
}
