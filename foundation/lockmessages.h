#pragma once
// Messages for a record that the payroll service code cannot lock because another user is changing it.
#include "host/dialogkit/multiuser.h"

struct MU_WendraOnlineLockFailMsg : MU_Message {}; // uses the host's default text

struct MU_WendraOnlineInternalInUseMsg : MU_Message {
    explicit MU_WendraOnlineInternalInUseMsg(const LockReturnInfoType& refused);
};
