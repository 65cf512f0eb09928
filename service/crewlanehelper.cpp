#include "service/crewlanehelper.h"

#include "foundation/payrolltracking.h"
#include "host/corekit/format.h"
#include "host/hostbase/clocktime.h"
#include "host/storedsettings/dbpreferences.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "service/trackedrealm.h"

#include <string>

namespace {

constexpr char manageServices[] = "MANAGECLOUDSERVICES";
constexpr char autoEnable[] = "AUTOENABLESRK";

bool IsTracked() { return PayrollStatus::PayrollFeatureAvailable("autoEnableSRK"); }

bool HasSecondPortal() { return IsFeatureAvailable(FeatureSRK2); }

const char* BoolText(bool yes) { return yes ? "TRUE" : "FALSE"; }

void Track(const char* action, std::string accessPoint, const std::string& parameters) {
    TrackAction("PAYROLL_AUTOSRK", action, std::move(accessPoint), parameters + " REALMID=" + TrackedRealm() + ";");
}

} // namespace

bool CrewlaneHelper::CanAutoEnableCrewlane() { return !HasSecondPortal() && !IsCompanyAutoEnabledForSRK(); }

bool CrewlaneHelper::IsCompanyAutoEnabledForSRK() {
    std::string value;
    return DBPreferences::GetCompanyDBPreference("CREWLANEAUTOENABLED", value).Succeeded() && value == "TRUE";
}

std::uint32_t CrewlaneHelper::ConvertDateToTimeStamp(DateType32 date, bool endOfDay) {
    return endOfDay ? DateToDateAndTime(date, 23, 59, 0) : DateToDateAndTime(date, 0, 1, 0);
}

void CrewlaneHelper::TrackFeatureStatusChange(std::int32_t oldStatus, std::int32_t newStatus) {
    if (oldStatus == newStatus || !IsTracked()) return;
    Track("FEATURESTATUSCHANGE", manageServices,
          Util::FormatText("OLDSTATUS=%ld; NEWSTATUS=%ld; CFSRKAUTOENABLED=%s;", oldStatus, newStatus,
                           BoolText(IsCompanyAutoEnabledForSRK())));
}

void CrewlaneHelper::TrackIsSRKAlreadyEnabled(Util::TString accessPoint) {
    if (IsTracked())
        Track(autoEnable, accessPoint, Util::FormatText("INITIALSRKSTATUS=%s;", BoolText(HasSecondPortal())));
}

void CrewlaneHelper::TrackIsSRKAutoEnabled(Util::TString accessPoint) {
    if (IsTracked())
        Track(autoEnable, accessPoint,
              Util::FormatText("SRKAUTOENABLEDSUCCESS=%s;", BoolText(IsCompanyAutoEnabledForSRK())));
}

void CrewlaneHelper::TrackManageCloudServicesClicked() {
    if (IsTracked())
        Track(manageServices, manageServices,
              Util::FormatText("CFSRKAUTOENABLED=%s;", BoolText(IsCompanyAutoEnabledForSRK())));
}
