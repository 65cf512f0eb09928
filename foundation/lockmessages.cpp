#include "foundation/lockmessages.h"

#include "host/hostbase/texts.h"
#include "host/recordstore/lists.h"
#include "resources/texts/multiuser.h"

MU_WendraOnlineInternalInUseMsg::MU_WendraOnlineInternalInUseMsg(const LockReturnInfoType& refused) {
    lockResult = refused;
    message = text::RecordInUse.entry;
}

void MU_WendraOnlineInternalInUseMsg::CreateMessageStr(std::string& out) {
    MU_Message::CreateMessageStr(out);
    out = ParamString(out, WhoHasTheLock(lockResult)).str();
}

MU_WendraOnlineLockListFailMsg::MU_WendraOnlineLockListFailMsg(const LockReturnInfoType& refused,
                                                               const EdListTag* lockedList)
    : list(lockedList) {
    lockResult = refused;
    message = text::ListInUse.entry;
}

void MU_WendraOnlineLockListFailMsg::CreateMessageStr(std::string& out) {
    MU_Message::CreateMessageStr(out);
    out = ParamString(out, WhoHasTheLock(lockResult), EdListGetListName(list)).str();
}
