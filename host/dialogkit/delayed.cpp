#include "host/dialogkit/delayed.h"

#include "host/dialogkit/messages.h"

std::int32_t DelayedMultiUserMsg::ProcessMsg() {
    if (m_message) m_message->ShowMessage();
    return 0;
}

std::int32_t DelayedWarnMsg::ProcessMsg() {
    WarnMsgO({}, m_module, m_list, m_entry);
    return 0;
}
