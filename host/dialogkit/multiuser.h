#pragma once
// Messages about records that another user has locked.
#include "host/desk/types.h"
#include "host/hostbase/locks.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

class MU_Message {
public:
    MU_Message(); // the default message says that a lock could not be acquired
    virtual ~MU_Message() = default;
    // The default implementation returns entry `message` of `resourceGroup`.
    virtual void CreateMessageStr(std::string& out);
    void ShowMessage();

    LockReturnInfoType lockResult{};
    Module module;
    std::int32_t buttons;
    std::int32_t resourceGroup; // the list of `title` and `message`
    std::int32_t icon;
    std::int32_t title;
    std::int32_t message;
};

#pragma GCC visibility pop
