#include "sync/employeemodfordobsync.h"

#include "foundation/payrolltracking.h"
#include "host/corekit/log.h"
#include "host/hostbase/switches.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "service/fsfeatures.h"
#include "service/putils.h"
#include "service/trackedrealm.h"
#include "sync/employeebatch.h"
#include "sync/markingsupport.h"

#include <algorithm>

namespace PaycheckManagement {

using Util::Status;

namespace {

constexpr char section[] = "EmployeeBirthDateFeature";

bool IsOn(const char* key) { return KillSwitchHelper::getInstance().IsFeatureEnabled(section, key); }

const char* PreferenceOf(bool inactive) { return inactive ? "INACTIVEEMPLOYEEPREF" : "ACTIVEEMPLOYEEPREF"; }

bool IsEmployeeModForDobSyncDCEEnabled() {
    if (!IsOn("ExistingEmployeeDOBEnabled")) {
        Log::Trace("IsEmployeeModForDobSyncDCEEnabled: employee mod for dob sync feature disabled.");
        return false;
    }
    if (IsFeatureIncluded(FeatureTFP) || IsFeatureAvailable(FeatureSRK2)) return true;
    Log::Trace("IsEmployeeModForDobSyncDCEEnabled: employee mod for dob sync is not enabled for Non-Ostrel & Non-SRK "
               "Companies.");
    return false;
}

bool IsEmployeeModForDobSyncDCEEnabledForDDCustomer() {
    if (!IsOn("ExistingEmployeeDOBEnabled") || !IsFeatureIncluded(FeatureDD) || IsOn("FeatureDisabledForDD")) {
        return false;
    }
    Log::Trace("IsEmployeeModForDobSyncDCEEnabledForDDCustomer: employee mod for dob sync feature enabled for direct "
               "deposit Companies.");
    return true;
}

// Whether somebody has a birth date, and nobody waits to be sent.
bool ShouldMarkEmployeeMod() {
    const auto anybody = [](auto condition) {
        return std::ranges::any_of(Records<CPayrollEmployee>(EmployeeView, ShowInactive), condition);
    };
    try {
        return !anybody([](const CPayrollEmployee& employee) { return employee.GetToSend() != 0; }) &&
               anybody([](const CPayrollEmployee& employee) { return !employee.GetBirthDate().IsZero(); });
    } catch (const std::exception&) {
        Log::Error("ShouldMarkEmployeeMod::Exception while fetching employee data in edlist ");
        return false;
    }
}

std::uint32_t GetActiveOrInactivePrefValue(bool inactive) {
    try {
        return EmployeeProgress(PreferenceOf(inactive));
    } catch (const std::exception&) {
        Log::Error("GetActiveOrInactivePrefValue::Exception while fetching employee id from db pref");
        return 0;
    }
}

Status FetchEmployeeData(EmployeeBatch& batch, bool inactive, std::uint32_t after) {
    try {
        return batch.Fetch({.inactive = inactive, .withBirthDate = true, .after = after});
    } catch (const std::exception&) {
        Log::Error("FetchEmployeeData::Exception while fetching employee data from database ");
        return Status::GetFailed();
    }
}

std::uint32_t MarkEmployeeMod(EmployeeBatch& batch) {
    try {
        return batch.Mark();
    } catch (const std::exception&) {
        Log::Error("MarkEmployeeMod::Exception while marking employee data in database ");
        return 0;
    }
}

void TrackEmployeeMod(bool inactive, std::uint32_t count) {
    if (count == 0) return;
    TrackAction(
        "EMPLOYEEMOD", "DOBSYNC", "OPEN_SENDCENTRE",
        Util::FormatText("REALMID=%s; PSID=%s; EMPLOYEETYPE=%s; EMPLOYEECOUNT=%s; Ostrel=%s; Srk=%s; DirectDeposit=%s;",
                         TrackedRealm(), GetPsid(), inactive ? "Inactive" : "Active", std::to_string(count),
                         YesNo(IsFeatureIncluded(FeatureTFP)), YesNo(IsFeatureAvailable(FeatureSRK2)),
                         YesNo(IsFeatureIncluded(FeatureDD))));
}

} // namespace

EmployeeModForDOBSync::EmployeeModForDOBSync() {
    try {
        const std::string chunk =
            KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE(section, "MaxEmployeeModChunk");
        if (!chunk.empty()) m_threshold = LeadingNumber(chunk);
        Log::Trace("EmployeeModForDOBSync: Threshold set to %d.", m_threshold);
    } catch (const std::exception&) {
        Log::Error("EmployeeModForDOBSync::Exception while reading threshold");
    }
}

Status EmployeeModForDOBSync::PrepareDataForEmployeeMod() {
    const EmployeeModForDOBSync sync;
    if (!IsEmployeeModForDobSyncDCEEnabled() && !IsEmployeeModForDobSyncDCEEnabledForDDCustomer()) {
        return Status::GetSucceeded();
    }
    Log::Trace("PrepareDataForEmployeeMod: Employee Marking workflow triggered.");
    const Status status = sync.ProcessEmployeeMod();
    if (!status.Succeeded()) Log::Trace("PrepareDataForEmployeeMod: Employee Mod failed.");
    return status;
}

Status EmployeeModForDOBSync::ProcessEmployeeMod() const {
    const ReadWatch reads;
    if (!ShouldMarkEmployeeMod()) return reads.Failed() ? Status::GetFailed() : Status::GetSucceeded();
    const std::uint32_t lastActive = GetActiveOrInactivePrefValue(false);
    const bool inactive = lastActive == noEmployeeLeft;
    const std::uint32_t after = inactive ? GetActiveOrInactivePrefValue(true) : lastActive;
    if (reads.Failed()) return Status::GetFailed();
    if (after == noEmployeeLeft) return Status::GetSucceeded();

    EmployeeBatch batch(PreferenceOf(inactive), m_threshold);
    const Status status = FetchEmployeeData(batch, inactive, after);
    TrackEmployeeMod(inactive, MarkEmployeeMod(batch));
    return status;
}

} // namespace PaycheckManagement
