#pragma once
// Messages that are shown after the current work: queued by their construction, shown when the application delivers
// them.
#include "host/desk/types.h"
#include "host/dialogkit/multiuser.h"
#include "host/hostshell/messages.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

class DelayedMultiUserMsg : public SequencedAppMsg {
public:
    explicit DelayedMultiUserMsg(MU_Message* message) : message_(message) {} // owns it
    std::int32_t ProcessMsg() override;

private:
    std::unique_ptr<MU_Message> message_;
};

class DelayedWarnMsg : public SequencedAppMsg {
public:
    DelayedWarnMsg(Module module, std::int16_t list, std::int32_t entry) : module_(module), list_(list), entry_(entry) {}
    std::int32_t ProcessMsg() override;

private:
    Module module_;
    std::int16_t list_;
    std::int32_t entry_;
};

#pragma GCC visibility pop
