#pragma once
// Messages about records that another user has.
#include "host/desk/types.h"
#include "host/hostbase/locks.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

class MU_Message {
public:
    MU_Message() = default;
    virtual ~MU_Message() = default;
    // By default the entry `message` of the group.
    virtual void CreateMessageStr(std::string& out);
    void ShowMessage();

    LockReturnInfoType lockAnswer{};
    Module module = Module::Main;
    std::int32_t buttons = 3;
    std::int32_t resourceGroup = 2100;
    std::int32_t icon = 8;
    std::int32_t title = 123;
    std::int32_t message = 122;
};

#pragma GCC visibility pop
