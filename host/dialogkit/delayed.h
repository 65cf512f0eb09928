#pragma once
// Messages that are shown after the current work. The constructor queues the message, and it is shown when the
// application delivers it.
#include "host/desk/resourceids.h"
#include "host/desk/types.h"
#include "host/dialogkit/multiuser.h"
#include "host/hostshell/messages.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

class DelayedMultiUserMsg : public SequencedAppMsg {
public:
    explicit DelayedMultiUserMsg(MU_Message* message) : m_message(message) {} // takes ownership
    std::int32_t ProcessMsg() override;

private:
    std::unique_ptr<MU_Message> m_message;
};

class DelayedWarnMsg : public SequencedAppMsg {
public:
    DelayedWarnMsg(Module module, std::int16_t list, std::int32_t entry)
        : m_module(module), m_list(list), m_entry(entry) {}
    explicit DelayedWarnMsg(TextId text)
        : DelayedWarnMsg(text.module, static_cast<std::int16_t>(text.list), text.entry) {}
    std::int32_t ProcessMsg() override;

private:
    Module m_module;
    std::int16_t m_list;
    std::int32_t m_entry;
};

#pragma GCC visibility pop
