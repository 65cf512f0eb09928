#include "service/featurestatuschange.h"

#include "foundation/crewlanehelper.h"
#include "foundation/psdebug.h"
#include "foundation/psidqueries.h"
#include "foundation/psids.h"
#include "foundation/psmark.h"
#include "foundation/psrecords.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/dates.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/payitemsearch.h"
#include "host/storehost/failedreads.h"
#include "service/derozurirav.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/servicerecordchange.h"
#include "service/servicesguide.h"
#include "service/servicestates.h"
#include "service/validate.h"

#include <algorithm>
#include <array>
#include <set>

namespace {

// The caller's place, under the names by which the log knows this file and its operations.
Log::Place Here(const char* function = "PSOnStatusChange", Log::Place caller = {}) {
    return Util::SourceContext("fsfeatures", caller.line, function, "");
}

bool IsOff(std::int32_t status) { return status == ESG_FS_INACTIVE || status == ESG_FS_TERMINATED; }

void ForgetTheServicesAnswers() {
    if (!ResetTokenAndServerNextIDs()) Log::CheckFailed("ResetTokenAndServerNextIDs()", Here());
}

void DirectDepositEnds() {
    if (IsFeatureAvailable(FeatureRESETPIN)) ClearPinResetKeys(false);
    if (!IsFeatureAvailable(FeatureUSAGERPT)) ForgetTheServicesAnswers();
}

void DirectDepositBegins(bool initialise) {
    if (!SetDefaultServerIDs(false)) Log::CheckFailed("SetDefaultServerIDs(FALSE)", Here());
    if (!PayrollServiceInDisasterRecovery() || !TaxServiceIsActive()) SetStartupDDItem();
    if (initialise) PSSetDebugUserID();
    if (!GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(0))
        Log::CheckFailed("SetWendraSendCompanyInfo(FALSE)", Here());
    CreatePayrollServiceVendor();
}

void TaxServiceBegins(bool initialise) {
    if (!SetDefaultServerIDs(false)) Log::CheckFailed("SetDefaultServerIDs(FALSE)", Here());
    if (!initialise) return;
    PSSetDebugUserID();
    if (!GetPPayrollDynPrefs()->SetWendraDtActive(GetVXSystemTime()))
        Log::CheckFailed("SetWendraDtActive(GetVXSystemTime())", Here());
    if (!MarkPayrollServiceItems(GetSystemDate(), false))
        Log::CheckFailed("MarkPayrollServiceItems(GetSystemDate(),FALSE)", Here());
    VXWarnMsgO({HERE}, "All current-year payroll data should have valid IDs and will be sent next time you go on-line");
}

// The company leaves the service: the whole record goes, direct deposit included.
void TaxServiceEnds() {
    const auto reset = [](ClassicPayrollService& record) {
        record.Reset();
        return 0;
    };
    if (ChangeServiceRecord(reset)) {
        ESGService::ResetServicesCache();
    } else {
        Log::CheckFailed("FALSE", Here());
    }
    const auto clear = [](ClassicPayrollService&) {
        ForgetTheServicesAnswers();
        if (!MarkPayrollServiceItems(GetSystemDate(), true))
            Log::CheckFailed("MarkPayrollServiceItems(GetSystemDate(),TRUE)", Here());
        return 0;
    };
    if (!ChangeServiceRecord(clear)) Log::CheckFailed("FALSE", Here());
}

void StatusHasChanged(FSFeature feature, std::int32_t status, bool initialise) {
    if (feature == FeatureDD && status == ESG_FS_ACTIVE) DirectDepositBegins(initialise);
    if (feature == FeatureTFP && status == ESG_FS_ACTIVE) TaxServiceBegins(initialise);
    if (feature == FeatureTFP && IsOff(status)) TaxServiceEnds();
    if (feature == FeatureCLOUD2 && status == ESG_FS_ACTIVE) {
        PayrollItemAssignPSIDs(false, true);
        EmployeeAssignPSIDs(false, true);
    }
}

bool IsAvailableNow(const Util::TString& code) {
    const FSFeature feature = GetFeatureFromCode(code);
    if (feature == FeatureDD) return IsDirectDepositActive(1) != 0;
    return feature != FeatureNone && IsOfflineFeature(code) && IsFeatureActivated(code);
}

using UsageFlags = std::array<unsigned char, 10>;

UsageFlags WithFeatures(const unsigned char (&stored)[10], const std::set<Util::TString>& available) {
    UsageFlags flags = std::to_array(stored);
    for (const Util::TString& code : available) {
        const auto bit = static_cast<std::uint32_t>(GetFeatureFromCode(code));
        flags[bit / 8] = static_cast<unsigned char>(flags[bit / 8] | 1u << bit % 8);
    }
    return flags;
}

void SetHasFeaturesBeenAvailable(const std::set<Util::TString>& available) {
    const ClassicPayrollService* known = CachedClassicServiceRecord();
    if (!known) return;
    const auto& flags = known->GetEsFeatureUsageFlag();
    if (std::ranges::equal(WithFeatures(flags, available), flags)) return;
    const auto set = [&](ClassicPayrollService& record) {
        unsigned char now[10];
        std::ranges::copy(WithFeatures(record.GetEsFeatureUsageFlag(), available), now);
        return record.SetEsFeatureUsageFlag(now);
    };
    if (!ChangeServiceRecord(set)) Log::CheckFailed("false", Here("SetHasFeaturesBeenAvailable"));
}

} // namespace

void PSOnStatusChange(FSFeature feature, std::int32_t newStatus, std::uint8_t initialise) {
    const Util::TString code = GetCodeFromFeature(feature);
    if (code.IsEmpty()) return;
    const ReadWatch reads;
    const std::int32_t oldStatus = GetFeatureActivationStatus(feature);
    if (reads.Failed()) { // what follows from the change depends on the old status
        Log::CheckFailed("FALSE", Here());
        return;
    }
    if (feature == FeatureCLOUD2) CrewlaneHelper::TrackFeatureStatusChange(oldStatus, newStatus);

    const auto store = [&](ClassicPayrollService& record) { return SetFeature(record, code.c_str(), newStatus); };
    if (!ChangeServiceRecord(store)) {
        Log::CheckFailed("FALSE", Here());
        return;
    }
    if (newStatus == oldStatus) return;
    const bool wasOn = oldStatus == ESG_FS_ACTIVE || oldStatus == ESG_FS_VERIFIED;
    if (feature == FeatureDD && IsOff(newStatus) && wasOn) DirectDepositEnds();
    StatusHasChanged(feature, newStatus, initialise != 0);
}

bool UpdateFeaturesBeenAvailable() {
    std::set<Util::TString> listed;
    const EmployeeManagement::ServiceLevel level(WhatClassicService());
    using EmployeeManagement::ServicesGuide;
    if (ServicesGuide::GetESGRequestParamNames(level, RequestFeatureList, listed) != 0 || listed.empty()) return false;
    std::erase_if(listed, [](const Util::TString& code) { return !IsAvailableNow(code); });
    SetHasFeaturesBeenAvailable(listed);
    return true;
}
