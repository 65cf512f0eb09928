#pragma once
// The channels that deliver payroll updates.
#include "host/corekit/tstring.h"

#include <cstdint>

bool IsChannelDownloadSkipped(); // a developer's switch

// Downloads and installs what is new in the channels, whose names are separated by "~". Returns a negative value on
// failure, with ErrorCancelled in its low 16 bits if the user cancelled.
std::int32_t DownloadChannelInForeground(const Util::TString& channels);
