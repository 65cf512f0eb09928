#pragma once
// The employee portal, which enrolment enables automatically: whether that is still allowed, and its tracking events.
#include "api.h"
#include "host/corekit/tstring.h"
#include "host/hostbase/dates.h"

#include <cstdint>

class PAYROLL_API CrewlaneHelper {
public:
    static bool CanAutoEnableCrewlane();
    static bool IsCompanyAutoEnabledForSRK();
    // Returns the time stamp one minute after the day begins or before it ends, in local time, as a bound for searches.
    static std::uint32_t ConvertDateToTimeStamp(DateType32 date, bool endOfDay);

    static void TrackFeatureStatusChange(std::int32_t oldStatus, std::int32_t newStatus);
    static void TrackIsSRKAlreadyEnabled(Util::TString accessPoint);
    static void TrackIsSRKAutoEnabled(Util::TString accessPoint);
    static void TrackManageCloudServicesClicked();
};
