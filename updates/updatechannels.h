#pragma once
// The channels that deliver payroll updates.
#include "host/corekit/tstring.h"

#include <cstdint>

inline Util::TString GetPayrollChannelName() { return "Payroll"; }         // tax tables and the payroll status file
inline Util::TString GetNewFeaturesChannelName() { return "NewFeatures"; } // compliance files
inline Util::TString GetEFileChannelName() { return "efile"; }
inline Util::TString GetVXFFedChannelName() { return "fedforms"; }
inline Util::TString GetVXFStateChannelName() { return "stateforms"; }
inline Util::TString GetVXFViewerChannelName() { return "fviewer"; }

enum VXFChannelType : std::int32_t { VXFViewerChannel = 0, VXFFedChannel = 1, VXFStateChannel = 2 };
Util::TString GetVXFChanNameFromChanType(VXFChannelType type); // "" for an unknown type

// Turns a channel's background download on or off; `active` and `hidden` are set only when it is turned on. Returns
// whether the change was stored.
bool SetChannelDownloadState(const char* channel, bool background, bool active, bool hidden);

bool IsChannelDownloadSkipped(); // a developer's switch

// Downloads and installs what is new in the channels, whose names are separated by "~". Returns a negative value on
// failure, with ErrorCancelled in its low 16 bits if the user cancelled.
std::int32_t DownloadChannelInForeground(const Util::TString& channels);
