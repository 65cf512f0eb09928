#pragma once
// The payloads of the host's notifications and approval requests.
#include "host/hostbase/notify.h"

#include <cstdint>

#pragma GCC visibility push(default)

// The company file has closed.
struct CNotifyDataSystemClosed {};

// A list record was written or deleted.
struct CNotifyDataEdListElement {
    std::int32_t listType = 0;
};

// The state of a subscribed service has changed.
struct CNotifyFlexSubsSvcStatusChange {
    void NotifyAll() const { CNotify<CNotifyFlexSubsSvcStatusChange>::NotifyAll(this); }
};

// Has no content; only its address is passed on.
struct CNotifyHrOrganizerSvcStatusChange {};

// A company file of an older version is about to be updated.
class ApproveFileOpenBeforeUpdate {
public:
    explicit ApproveFileOpenBeforeUpdate(std::int32_t majorVersion) : m_majorVersion(majorVersion) {}
    std::int32_t GetMajorVersion() const { return m_majorVersion; } // the file's

private:
    std::int32_t m_majorVersion;
};

#pragma GCC visibility pop
