#include "host/filingbridge/payrolllock.h"

#include "host/desk/desk.h"
#include "host/wageassets/resources.h"

namespace {

void TellInUse() {
    constexpr std::int32_t multiUserTexts = 2100;
    constexpr std::int32_t inUse = 122;
    constexpr std::int32_t caption = 123;
    Box box;
    box.kind = BoxKind::Warning;
    box.icon = 8;
    box.module = Module::Main;
    box.list = multiUserTexts;
    box.entry = inUse;
    box.caption = ResourceText(Module::Main, multiUserTexts, caption);
    box.text = ResourceText(Module::Main, multiUserTexts, inUse);
    GetDesk().Message(box);
}

} // namespace

bool VXPLock::LockFeature(LockReturnInfoType* info, bool tell) {
    if (IsLocked()) return true;
    LockReturnInfoType refusal;
    m_hold = TakeLock({LockKind::Payroll, 0, 0}, &refusal);
    if (m_hold) return true;
    if (info) *info = refusal;
    if (tell && refusal.lockStatus == RECORD_IN_USE) TellInUse();
    return false;
}
