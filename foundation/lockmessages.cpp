#include "foundation/lockmessages.h"

#include "resources/texts/multiuser.h"

MU_WendraOnlineInternalInUseMsg::MU_WendraOnlineInternalInUseMsg(const LockReturnInfoType& refused) {
    lockResult = refused;
    message = text::RecordInUse.entry;
}
