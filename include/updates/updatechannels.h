#pragma once
// The channels that deliver payroll updates.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

inline Util::TString GetPayrollChannelName() { return "Payroll"; }         // tax tables and the payroll status file
inline Util::TString GetNewFeaturesChannelName() { return "NewFeatures"; } // compliance files
inline Util::TString GetEFileChannelName() { return "efile"; }
inline Util::TString GetVXFFedChannelName() { return "fedforms"; }
inline Util::TString GetVXFStateChannelName() { return "stateforms"; }
inline Util::TString GetVXFViewerChannelName() { return "fviewer"; }

enum VXFChannelType : std::int32_t { VXFViewerChannel = 0, VXFFedChannel = 1, VXFStateChannel = 2 };
PAYROLL_API Util::TString GetVXFChanNameFromChanType(VXFChannelType type); // "" for an unknown type

// Turns a channel's background download on or off; `active` and `hidden` are set only when it is turned on. Returns
// whether the change was stored.
PAYROLL_API bool SetChannelDownloadState(const char* channel, bool background, bool active, bool hidden);
PAYROLL_API bool SetEFileBackground(bool on);

// After a reset, the next update fetches the whole channel again. These return a negative value on failure.
PAYROLL_API std::int32_t ResetPayrollChannel();
PAYROLL_API std::int32_t ResetCPSChannel();
PAYROLL_API std::int32_t ResetEFileChannel();
PAYROLL_API std::int32_t ResetVXFormsChannel(VXFChannelType type); // does nothing for an unknown type

bool IsChannelDownloadSkipped(); // a developer's switch

// Downloads and installs what is new in the channels, whose names are separated by "~". Returns a negative value on
// failure, with ErrorCancelled in its low 16 bits if the user cancelled.
std::int32_t DownloadChannelInForeground(const Util::TString& channels);

// The texts of the window that shows a download.
PAYROLL_API void GetLabelsForDownload(const Util::TString& channel, Util::TString& first, Util::TString& second,
                                      Util::TString& third);
PAYROLL_API Util::TString GetDownloadFolderPath(); // "" if the delivery service names none

// Sends the tracking line of an update; `event` is what follows "EVENTTYPE=".
void TrackUpdateEvent(const Util::TString& event);
