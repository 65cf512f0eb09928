#pragma once
// Messages for a record that the payroll service code cannot lock because another user is changing it.
#include "host/dialogkit/multiuser.h"

struct MU_WendraOnlineLockFailMsg : MU_Message {}; // uses the host's default text

struct MU_WendraOnlineInternalInUseMsg : MU_Message {
    explicit MU_WendraOnlineInternalInUseMsg(const LockReturnInfoType& refused);
    void CreateMessageStr(std::string& out) override; // names the holder
};

struct MU_WendraOnlineLockListFailMsg : MU_Message {
    MU_WendraOnlineLockListFailMsg(const LockReturnInfoType& refused, const EdListTag* lockedList);
    void CreateMessageStr(std::string& out) override; // names the holder and the list

    const EdListTag* list;
};
