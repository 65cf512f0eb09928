#pragma once
// Tracking lines: what users do with payroll, one line of text each, sent to the host's tracking library.
//
//     Event=PAYROLL_DDSEND,UserAction=SEND_TO_HALVERN,AccessPoint=SEND_PAYCHECKS,PARAMS=...,SessionID=...
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

inline constexpr std::uint32_t payrollCategory = 238;

// Composes the line from the parts that are not empty and sends it. Throws a standard exception if the tracking library
// is not available.
PAYROLL_API void SendTrackingEvent(std::uint32_t category, std::string event, std::string userAction,
                                   std::string accessPoint, std::string parameters);

// Like SendTrackingEvent with payrollCategory, but never throws: a line that cannot be sent is dropped.
void TrackAction(std::string event, std::string userAction, std::string accessPoint, std::string parameters) noexcept;

// Sends a complete line unchanged, or drops it if it cannot be sent. Never throws.
PAYROLL_API void TrackPayrollEvent(std::uint32_t category, const Util::TString& line);
