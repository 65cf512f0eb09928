#pragma once
// The request to adapt the update channels after the company's agreement subtype has changed.
#include "service/servicelevel.h"

#include <cstdint>

class OpenUpgraderPageAppMsg;

// Returns the pending message, or null if none was posted.
inline OpenUpgraderPageAppMsg* PostOpenUpgraderPageAppMsg(FSService /*service*/, std::int32_t /*oldSubtype*/,
                                                          std::int32_t /*newSubtype*/, bool /*paySup*/) {
    return nullptr;
}
