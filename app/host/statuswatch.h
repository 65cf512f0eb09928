#pragma once
// Detects a status change in one of the open company's services and notifies the library.
#include <cstdint>
#include <vector>

namespace host {

class StatusWatch {
public:
    StatusWatch(); // the company is open

    // Fires CNotifyFlexSubsSvcStatusChange when a status differs from the one that was last seen.
    void AnnounceChanges();

private:
    std::vector<std::int32_t> m_seen;
};

} // namespace host
