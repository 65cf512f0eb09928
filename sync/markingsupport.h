#pragma once
// What the kinds of marking in batches share: switches, preferences and tracking lines.
#include "host/hostbase/dates.h"

#include <cstdint>
#include <string>

// The number at the beginning of a switch's value, 0 if there is none. An empty value, or a number that does not fit,
// gives `usual`.
std::int32_t SwitchNumber(const char* section, const char* key, std::int32_t usual);

// Company preferences of the sync without direct deposit.
inline constexpr char nonDDStarted[] = "NON_DD_STARTED";
inline constexpr char nonDDActiveProgress[] = "NON_DD_ACTIVE_EMPLOYEES_RECNUM";
inline constexpr char nonDDInactiveProgress[] = "NON_DD_INACTIVE_EMPLOYEES_RECNUM";
inline constexpr char nonDDPaycheckStart[] = "NON_DD_PAYCHECK_START_TIMESTAMP";
inline constexpr char nonDDFormerStart[] = "NON_DD_FORMER_PAYCHECK_START"; // that of the last cycle

// Both return an empty value for a preference that was never written. A failed read shows in a ReadWatch.
std::string CompanyPreference(const char* name);
DateType32 DayOfStoredTime(const char* name); // also empty if the text is not a time stamp

// Sends a tracking line of the sync without direct deposit.
void TrackNonDD(const char* action, const std::string& message);
inline const char* YesNo(bool value) { return value ? "Yes" : "No"; }
