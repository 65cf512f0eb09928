#pragma once
// Messages about records that another user has.
#include "host/desk/types.h"
#include "host/hostbase/locks.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

class MU_Message {
public:
    MU_Message(); // says that a lock was not taken
    virtual ~MU_Message() = default;
    // By default the entry `message` of the group.
    virtual void CreateMessageStr(std::string& out);
    void ShowMessage();

    LockReturnInfoType lockAnswer{};
    Module module;
    std::int32_t buttons;
    std::int32_t resourceGroup; // the list of `title` and `message`
    std::int32_t icon;
    std::int32_t title;
    std::int32_t message;
};

#pragma GCC visibility pop
