#include "service/ddsendhelper.h"

#include "foundation/payrolltracking.h"
#include "host/corekit/log.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/switches.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/payqueries.h"
#include "service/psids.h"
#include "service/putils.h"
#include "service/trackedrealm.h"

#include <string>

namespace {

// Company preferences that hold a time.
constexpr char firstSend[] = "DDSEND_START_TIMESTAMP";
constexpr char lastSend[] = "DDSEND_LAST_SENT_TIMESTAMP";

constexpr char defaultExperiment[] = "63775";

void TrackMarked(const char* format, std::int32_t count) {
    if (count > 0) DDSendHelper::TrackOperation("FORCE_MARKING_MODIFIED", Util::FormatText(format, count));
}

void MarkAfterLastSend() {
    const ReadWatch reads;
    std::string first, last;
    DBPreferences::GetCompanyDBPreference(lastSend, last);
    DBPreferences::GetCompanyDBPreference(firstSend, first);
    const std::uint32_t lastSent = last.empty() ? 0 : SystemTimeAndTimeTConverter::timestamp(last);
    if (first.empty() || reads.Failed() || GetVXSystemTime() < lastSent) {
        PayrollItemAssignPSIDs(false, true);
        EmployeeAssignPSIDs(false, true);
    } else if (lastSent != 0) {
        TrackMarked("PAYROLL_ITEMS_MARKED=%d;", ModifiedPayrollItemAssignPSIDs(lastSent + ownWritesSeconds));
        TrackMarked("EMPLOYEES_MARKED=%d;", ModifiedEmployeeAssignPSIDs(lastSent + ownWritesSeconds));
    }
}

// The first time is stored only after the last one: with the first time alone, no changed record would be marked.
void RecordSendTime() {
    const Util::TString now = GetVXSystemTimeString();
    if (!DBPreferences::SetCompanyDBPreference(lastSend, now).Succeeded()) return;
    const ReadWatch reads;
    std::string first;
    DBPreferences::GetCompanyDBPreference(firstSend, first);
    if (!first.empty() || reads.Failed() || !DBPreferences::SetCompanyDBPreference(firstSend, now).Succeeded()) return;
    std::int32_t active = 0, inactive = 0;
    GetEmployeeCount(active, inactive);
    DDSendHelper::TrackOperation(
        "SEND_PAYCHECKS",
        Util::FormatText("DDSEND_TOTAL_ACTIVE_EMPLOYEES=%d;DDSEND_TOTAL_INACTIVE_EMPLOYEES=%d;", active, inactive));
}

} // namespace

bool DDSendHelper::IsDDSendAvailable() {
    return !KillSwitchHelper::getInstance().IsFeatureEnabled("DDSend", "DDSendDisabled") &&
           !IsFeatureAvailable(FeatureSRK2) && !PSTestServiceStatus(PSTaxService, PSServiceActive) &&
           IsDirectDepositActive(true) && IsFeatureEnableInTVQ();
}

bool DDSendHelper::IsFeatureEnableInTVQ() {
    if (KillSwitchHelper::getInstance().IsFeatureEnabled("DDSend", "TVQDisabled")) {
        Log::Detail("DDSend Experimentation is disabled through DCE");
        return true;
    }
    std::string experiment;
    FileSystem::DCE::GetValue2("DDSend", "ExperimentNumber", experiment);
    if (experiment.empty()) experiment = defaultExperiment;
    const TVQExperimentHelper& helper = TVQExperimentHelper::getInstance();
    return helper.IsFeatureAvailableInTvq(experiment, helper.getValue(0));
}

void DDSendHelper::ForceMarkPayrollEntities() {
    try {
        if (IsDDSendAvailable()) MarkAfterLastSend();
    } catch (...) {
        Log::UnexpectedError("ForceMarkPayrollEntities");
    }
}

void DDSendHelper::UpdateTimestampOnPayrollSend() {
    try {
        if (IsDDSendAvailable()) RecordSendTime();
    } catch (...) {
        Log::UnexpectedError("UpdateTimestampOnPayrollSend");
    }
}

void DDSendHelper::TrackOperation(Util::TString operation, Util::TString parameters) {
    std::string text = TrackedRealm() + "; PSID=" + GetPsid().str() + "; ";
    if (!parameters.IsEmpty()) text += parameters.str() + "; ";
    TrackAction("PAYROLL_DDSEND", "SEND_TO_HALVERN", operation.str(), text);
}
