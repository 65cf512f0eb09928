#pragma once
// What users hear when the payroll service cannot have a record, since somebody else is changing it.
#include "host/dialogkit/multiuser.h"

struct MU_WendraOnlineLockFailMsg : MU_Message {}; // that text is the host's own default

struct MU_WendraOnlineInternalInUseMsg : MU_Message {
    explicit MU_WendraOnlineInternalInUseMsg(const LockReturnInfoType& refused);
};
