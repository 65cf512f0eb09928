#pragma once
// The employee portal, which enrolment switches on for a company by itself: whether it still may, and the tracking
// lines that follow it.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"

#include <cstdint>

class PAYROLL_API CrewlaneHelper {
public:
    static bool CanAutoEnableCrewlane();
    static bool IsCompanyAutoEnabledForSRK();
    // One minute after the day begins or before it ends, local time: the bounds of a search by time stamp.
    static std::uint32_t ConvertDateToTimeStamp(DateType32 date, bool endOfDay);

    static void TrackFeatureStatusChange(std::int32_t oldStatus, std::int32_t newStatus);
    static void TrackIsSRKAlreadyEnabled(Util::TString accessPoint);
    static void TrackIsSRKAutoEnabled(Util::TString accessPoint);
    static void TrackManageCloudServicesClicked();
};
