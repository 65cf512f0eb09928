#pragma once
// The channels through which payroll updates come.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

PAYROLL_API bool IsChannelDownloadSkipped(); // a developer's switch

// Fetches and installs what is new in these channels, named with "~" between them. A failure is negative, with
// ErrorCancelled in its low half when the user cancelled.
PAYROLL_API std::int32_t DownloadChannelInForeground(const Util::TString& channels);
