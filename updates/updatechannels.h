#pragma once
// The channels through which payroll updates come.
#include "host/corekit/tstring.h"

#include <cstdint>

bool IsChannelDownloadSkipped(); // a developer's switch

// Fetches and installs what is new in these channels, named with "~" between them. A failure is negative, with
// ErrorCancelled in its low half when the user cancelled.
std::int32_t DownloadChannelInForeground(const Util::TString& channels);
