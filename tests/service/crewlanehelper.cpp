/*
 * Checks when the employee portal may be switched on automatically, which tracking events its
 * helper sends, and how dates become time stamps. The portal tests change company preferences, the
 * realm ID or a remote value and then read back the answers or the collected tracking lines. The
 * time stamp test needs no company and converts its results back to dates.
 */
#include "service/crewlanehelper.h"

#include "host/corekit/remoteconfig.h"
#include "host/hostbase/clocktime.h"
#include "host/small/eventbeacon.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/filemgr.h"
#include "tests/fixture/fixture.h"

namespace {

class EmployeePortal : public GarageTest {
public:
    // Drops the lines that setting up the company may have left, since the tests compare the whole
    // list.
    EmployeePortal() { TrackingLines::Clear(); }
    // Returns the tracking lines so far, without their session IDs.
    static std::vector<std::string> Lines() {
        // Session IDs differ between runs, so each line is cut before that field. A line without
        // one is kept whole.
        std::vector<std::string> lines;
        for (const TrackingLine& line : TrackingLines::All())
            lines.push_back(line.text.substr(0, line.text.find(",SessionID=")));
        return lines;
    }
};

TEST_F(EmployeePortal, IsSwitchedOnOnce) {
    EXPECT_TRUE(CrewlaneHelper::CanAutoEnableCrewlane());
    // The stored text is compared exactly: lower case does not count as enabled, upper case does.
    DBPreferences::SetCompanyDBPreference("CREWLANEAUTOENABLED", "true");
    EXPECT_FALSE(CrewlaneHelper::IsCompanyAutoEnabledForSRK());
    DBPreferences::SetCompanyDBPreference("CREWLANEAUTOENABLED", "TRUE");
    EXPECT_TRUE(CrewlaneHelper::IsCompanyAutoEnabledForSRK());
    EXPECT_FALSE(CrewlaneHelper::CanAutoEnableCrewlane());
}

TEST_F(EmployeePortal, SendsTrackingEvents) {
    DBMgr::SetRealmId("");
    // Old and new status are equal, so no event is sent. That is why five calls leave four lines.
    CrewlaneHelper::TrackFeatureStatusChange(1, 1);
    CrewlaneHelper::TrackFeatureStatusChange(0, -2);
    CrewlaneHelper::TrackIsSRKAlreadyEnabled("MENU");
    DBMgr::SetRealmId("R1");
    CrewlaneHelper::TrackIsSRKAutoEnabled("MENU");
    CrewlaneHelper::TrackManageCloudServicesClicked();
    EXPECT_EQ(Lines(),
              (std::vector<std::string>{
                  "Event=PAYROLL_AUTOSRK,UserAction=FEATURESTATUSCHANGE,AccessPoint=MANAGECLOUDSERVICES,"
                  "PARAMS=OLDSTATUS=0; NEWSTATUS=-2; CFSRKAUTOENABLED=FALSE; REALMID=NoRealm;",
                  "Event=PAYROLL_AUTOSRK,UserAction=AUTOENABLESRK,AccessPoint=MENU,"
                  "PARAMS=INITIALSRKSTATUS=FALSE; REALMID=NoRealm;",
                  "Event=PAYROLL_AUTOSRK,UserAction=AUTOENABLESRK,AccessPoint=MENU,"
                  "PARAMS=SRKAUTOENABLEDSUCCESS=FALSE; REALMID=R1;",
                  "Event=PAYROLL_AUTOSRK,UserAction=MANAGECLOUDSERVICES,AccessPoint=MANAGECLOUDSERVICES,"
                  "PARAMS=CFSRKAUTOENABLED=FALSE; REALMID=R1;"}));
    // With this remote value at 0 neither call adds a line, and the count stays at four.
    FileSystem::SetRemoteValue({"autoEnableSRK"}, "0");
    CrewlaneHelper::TrackFeatureStatusChange(0, 1);
    CrewlaneHelper::TrackManageCloudServicesClicked();
    EXPECT_EQ(Lines().size(), 4u);
}

// The last two dates are those on which clocks change in the United States, so their days have 23
// and 25 hours.
TEST(PortalTimeStamps, StayWithinTheirDay) {
    for (const auto& [date, hours] :
         {std::pair(DateType32(6, 5, 2024), 24), {{3, 10, 2024}, 23}, {{11, 3, 2024}, 25}}) {
        const std::uint32_t begin = CrewlaneHelper::ConvertDateToTimeStamp(date, false);
        const std::uint32_t end = CrewlaneHelper::ConvertDateToTimeStamp(date, true);
        // The two stamps lie 120 seconds less than the day's length apart: 86280 for 24 hours,
        // 82680 for 23 and 89880 for 25.
        EXPECT_EQ(end - begin, hours * 3600u - 120);
        EXPECT_EQ(DateAndTimeToDate(begin), date);
        EXPECT_EQ(DateAndTimeToDate(end), date);
    }
}

} // namespace
