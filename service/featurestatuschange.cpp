#include "service/featurestatuschange.h"

#include "host/commandhub/arguments.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/check.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/dates.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/payitemsearch.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/accountreturn.h"
#include "service/constrictor.h"
#include "service/crewlanehelper.h"
#include "service/derozurirav.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/psdates.h"
#include "service/psdebug.h"
#include "service/psidqueries.h"
#include "service/psids.h"
#include "service/psmark.h"
#include "service/psrecords.h"
#include "service/servicerecordchange.h"
#include "service/servicesguide.h"
#include "service/servicestates.h"
#include "service/validate.h"
#include "updates/upgraderpagemsg.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <set>
#include <vector>

namespace {

// Returns the caller's place, with the file and function names that the log uses for this code.
Log::Place Here(const char* function = "PSOnStatusChange", Log::Place caller = {}) {
    return Util::SourceContext("fsfeatures", caller.line, function, "");
}

bool IsOff(std::int32_t status) { return status == ESG_FS_INACTIVE || status == ESG_FS_TERMINATED; }

// A verified bank account is enough for deposits, but the tax service is then still applied for.
bool HasBegun(FSFeature feature, std::int32_t status) {
    return status == ESG_FS_ACTIVE || (status == ESG_FS_VERIFIED && feature != FeatureTFP);
}

// Whether the feature exchanges payroll with the company's account.
bool UsesAccount(FSFeature feature) {
    return feature == FeatureDD || feature == FeatureTFP || feature == FeatureUSAGERPT || feature == FeatureCLOUD2;
}

// Does not ask SubscriptionDrivenBehaviors, whose first call stores whether the company uploads in the background. In
// the middle of a status change, that decision could be wrong.
bool UsesAnyService() {
    return AnyServiceIsInUse() || IsFeatureActivated(FeatureUSAGERPT) || IsFeatureActivated(FeatureCLOUD2);
}

// --- the effects of a status change; each returns false if a write failed, and the caller rolls back

bool ResetSyncState() { return Log::Check(ResetTokenAndServerNextIDs(), "ResetTokenAndServerNextIDs()", Here()); }

bool ResetNextIDs() { return Log::Check(SetDefaultServerIDs(false), "SetDefaultServerIDs(FALSE)", Here()); }

bool DirectDepositEnds() {
    if (IsFeatureAvailable(FeatureRESETPIN)) ClearPinResetKeys(false);
    // The tax service and the uploads of data go on with the same token and IDs.
    return TaxServiceIsActive() || IsFeatureAvailable(FeatureUSAGERPT) || IsFeatureAvailable(FeatureCLOUD2) ||
           ResetSyncState();
}

// If the vendor cannot be added, because the names are locked, the first withdrawal adds it.
bool DirectDepositBegins(bool initialise) {
    if (!ResetNextIDs()) return false;
    if ((!PayrollServiceInDisasterRecovery() || !TaxServiceIsActive()) && !SetStartupDDItem()) return false;
    if (initialise) PSSetDebugUserID();
    CreatePayrollServiceVendor();
    return true;
}

bool TaxServiceBegins(bool initialise) {
    if (!ResetNextIDs()) return false;
    CreatePayrollServiceVendor();
    if (!initialise) return true;
    PSSetDebugUserID();
    const bool dated = GetPPayrollDynPrefs()->SetWendraDtActive(TimeOfServiceStart(GetSystemDate()));
    if (!Log::Check(dated, "SetWendraDtActive(TimeOfServiceStart(GetSystemDate()))", Here())) return false;
    const bool marked = MarkPayrollServiceItems(GetSystemDate(), false);
    return Log::Check(marked, "MarkPayrollServiceItems(GetSystemDate(),FALSE)", Here());
}

// The company leaves the service: all its features end, direct deposit included. The user ID stays.
bool TaxServiceEnds() {
    const auto reset = [](ClassicPayrollService& record) {
        record.Reset();
        return 0;
    };
    if (!Log::Check(ChangeServiceRecord(reset), "FALSE", Here())) return false;
    ESGService::ResetServicesCache();
    const auto clearMarks = [](ClassicPayrollService& record) { // runs while the record is locked
        const bool cleared = LeaveAccount(record.GetEsWendraUserID());
        return Log::Check(cleared, "MarkPayrollServiceItems(GetSystemDate(),TRUE)", Here()) ? S_OK : E_FAIL;
    };
    return Log::Check(ChangeServiceRecord(clearMarks), "FALSE", Here());
}

// An application that is turned down leaves the other services as they were.
bool ApplicationEnds() {
    const ReadWatch reads;
    const bool hasOtherService = UsesAnyService();
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    if (hasOtherService || reads.Failed()) return !reads.Failed();
    return !record || ReturnIsTurnedDown(record->GetEsWendraUserID());
}

// A status that stays the same neither activates nor ends anything.
struct StatusChange {
    FSFeature feature;
    std::int32_t oldStatus, newStatus;

    bool Activates(FSFeature one) const {
        return feature == one && newStatus == ESG_FS_ACTIVE && oldStatus != ESG_FS_ACTIVE;
    }
    bool Ends() const { return IsOff(newStatus) && !IsOff(oldStatus); }
};

bool ApplyEffects(const StatusChange& change, bool initialise) {
    if (change.Activates(FeatureDD)) return DirectDepositBegins(initialise);
    if (change.Activates(FeatureTFP)) return TaxServiceBegins(initialise);
    if (change.Activates(FeatureCLOUD2)) return PayrollItemAssignPSIDs(false, true) && EmployeeAssignPSIDs(false, true);
    const bool isService = change.feature == FeatureDD || change.feature == FeatureTFP;
    if (!isService || !change.Ends()) return true;
    if (!HasBegun(change.feature, change.oldStatus)) return ApplicationEnds();
    return change.feature == FeatureDD ? DirectDepositEnds() : TaxServiceEnds();
}

// Another user may have changed what the record held when it was cached.
void ForgetCachedStatuses() {
    ESGService::ResetServicesCache();
    EmptyFeatureCaches();
}

enum class Source : std::uint8_t { Host, Service };

// An application that is reported late, by an old page for instance, must not undo what has followed it.
bool IsOutdated(Source source, const StatusChange& change) {
    return source == Source::Service && change.feature == FeatureDD && change.newStatus == ESG_FS_APPLIED_FOR &&
           HasBegun(FeatureDD, change.oldStatus);
}

// The status and its effects share a transaction: a status stored without them would count as unchanged on a retry.
bool StoreStatus(Source source, FSFeature feature, std::int32_t newStatus, bool initialise) {
    const Util::TString code = GetCodeFromFeature(feature);
    if (code.IsEmpty()) return false;
    RollbackOnExit transaction;
    const ReadWatch reads;
    ForgetCachedStatuses();
    const StatusChange change{feature, GetFeatureActivationStatus(feature), newStatus};
    const bool isFirstService = change.Activates(FeatureDD) && !UsesAnyService() &&
                                GetPPayrollDynPrefs()->GetLocalNextEmployeeID() <= INITIAL_ID_VALUE;
    if (!Log::Check(transaction && !reads.Failed(), "FALSE", Here())) return false;
    if (IsOutdated(source, change)) return true;
    const std::int32_t oldSubtype = AgreementSubtype();
    if (feature == FeatureCLOUD2) CrewlaneHelper::TrackFeatureStatusChange(change.oldStatus, newStatus);

    const auto store = [&](ClassicPayrollService& record) {
        if (UsesAccount(feature) && !IsOff(newStatus) && !ReturnToAccount(record, HasBegun(feature, newStatus)))
            return E_FAIL;
        return SetFeature(record, code.c_str(), newStatus);
    };
    if (!Log::Check(ChangeServiceRecord(store), "FALSE", Here())) return false;
    if (!ApplyEffects(change, initialise)) return false;
    // The page on which a company enrols for the first time has got its information. Elsewhere, a change may wait.
    if (isFirstService && !GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(0)) return false;
    if (!Log::Check(!reads.Failed() && transaction.Commit(), "FALSE", Here())) return false;
    FollowPlanChange(oldSubtype);

    // The message is shown after the commit, so that other users do not wait for it to be closed.
    if (initialise && change.Activates(FeatureTFP)) {
        VXWarnMsgO(
            {HERE}, "All current-year payroll data should have valid IDs and will be sent next time you go on-line");
    }
    return true;
}

// --- the result of a page

// Copies a text into a field of the service record. Returns false if it does not fit.
template <std::size_t size>
bool CopyWhole(char (&field)[size], std::string_view text) {
    text.copy(field, size - 1);
    return text.size() < size;
}

bool ReadSubtype(std::string_view text, std::int32_t& subtype) {
    constexpr std::int32_t highest = 99;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), subtype);
    return error == std::errc() && end == text.data() + text.size() && subtype >= 0 && subtype <= highest;
}

// Each part is optional.
struct Subscription {
    char userId[32] = {};
    char key[20] = {};
    std::int32_t subtype = -1;

    bool Read(const CArguments& arguments) {
        const Util::TString subtypeText = arguments.GetString("Subtype");
        if (CopyWhole(userId, arguments.GetString("PSID")) && CopyWhole(key, arguments.GetString("ServiceKey")) &&
            (subtypeText.IsEmpty() || ReadSubtype(subtypeText, subtype))) {
            return true;
        }
        Log::Error("The payroll service returned a user ID, service key or subtype that is not valid.");
        return false;
    }
    bool Store() {
        if (!*userId && !*key && subtype < 0) return true;
        return ChangeServiceRecord([this](ClassicPayrollService& record) {
            const bool set =
                (!*userId || record.SetEsWendraUserID(userId) == 0) && (!*key || record.SetEsServiceKey(key) == 0) &&
                (subtype < 0 || record.SetEsAgreementSubType(subtype) == 0);
            return set ? 0 : E_FAIL;
        });
    }
};

struct NewStatus {
    FSFeature feature = FeatureNone;
    std::int32_t status = 0;

    bool EndsTaxService() const { return feature == FeatureTFP && IsOff(status); }
};

// Leaves out features and statuses that this version does not know.
std::vector<NewStatus> NewStatusesIn(const CArguments& arguments) {
    constexpr std::string_view prefix = "FeatureStatus";
    std::vector<NewStatus> found;
    Util::TString name, value;
    for (std::int32_t i = 0; arguments.GetArgument(i, &name, &value); ++i) {
        const std::string_view nameText = name;
        if (!nameText.starts_with(prefix) || nameText == prefix) continue;
        const NewStatus one{GetFeatureFromCode(nameText.substr(prefix.size())), GetFeatureStatusFromText(value)};
        if (one.feature != FeatureNone && one.status >= 0) found.push_back(one);
    }
    return found;
}

bool KeepsDirectDeposit(const std::vector<NewStatus>& statuses) {
    const auto deposit = std::ranges::find(statuses, FeatureDD, &NewStatus::feature);
    return !IsOff(deposit == statuses.end() ? GetFeatureActivationStatus(FeatureDD) : deposit->status);
}

// The page may have been open since before the tax service began. What an update says of the tax service is never
// outdated: by it, a restored backup learns that the company has left the service and applied again.
bool IsOfOldPage(const NewStatus& one) {
    return one.feature == FeatureTFP && !one.EndsTaxService() && TaxServiceIsActive();
}

// The end of the tax service comes first, because it can empty the record.
bool StoreResult(Subscription& subscription, const std::vector<NewStatus>& statuses) {
    const auto store = [](const NewStatus& one) {
        return IsOfOldPage(one) || ChangeFeatureStatus(one.feature, one.status);
    };
    RollbackOnExit transaction;
    if (!transaction) return false;
    const ReadWatch reads;
    ForgetCachedStatuses();
    const auto end = std::ranges::find_if(statuses, &NewStatus::EndsTaxService);
    if (end != statuses.end()) {
        const bool endsAlone = TaxServiceIsActive() && KeepsDirectDeposit(statuses);
        if (reads.Failed() || !(endsAlone ? EndTaxServiceAlone(end->status) : store(*end))) return false;
    }
    return subscription.Store() &&
           std::ranges::all_of(statuses, [&](const NewStatus& one) { return one.EndsTaxService() || store(one); }) &&
           !reads.Failed() && transaction.Commit();
}

// --- features that have been available

bool IsAvailableNow(const Util::TString& code) {
    const FSFeature feature = GetFeatureFromCode(code);
    if (feature == FeatureDD) return IsDirectDepositActive(true) != 0;
    return feature != FeatureNone && IsOfflineFeature(code) && IsFeatureActivated(code);
}

constexpr std::size_t usageFlagBytes = 10;
using UsageFlags = std::array<unsigned char, usageFlagBytes>;

UsageFlags WithFeatures(const unsigned char (&stored)[usageFlagBytes], const std::set<Util::TString>& available) {
    UsageFlags flags = std::to_array(stored);
    for (const Util::TString& code : available) {
        const auto bit = static_cast<std::uint32_t>(GetFeatureFromCode(code));
        flags[bit / 8] = static_cast<unsigned char>(flags[bit / 8] | 1u << bit % 8);
    }
    return flags;
}

bool SetHasFeaturesBeenAvailable(const std::set<Util::TString>& available) {
    const ClassicPayrollService* known = CachedClassicServiceRecord();
    if (!known) return true;
    const auto& flags = known->GetEsFeatureUsageFlag();
    if (std::ranges::equal(WithFeatures(flags, available), flags)) return true;
    const auto set = [&](ClassicPayrollService& record) {
        unsigned char now[usageFlagBytes];
        std::ranges::copy(WithFeatures(record.GetEsFeatureUsageFlag(), available), now);
        return record.SetEsFeatureUsageFlag(now);
    };
    return Log::Check(ChangeServiceRecord(set), "false", Here("SetHasFeaturesBeenAvailable"));
}

} // namespace

void PSOnStatusChange(FSFeature feature, std::int32_t newStatus, std::uint8_t initialise) {
    StoreStatus(Source::Host, feature, newStatus, initialise != 0);
}

bool ChangeFeatureStatus(FSFeature feature, std::int32_t newStatus) {
    return StoreStatus(Source::Service, feature, newStatus, false);
}

bool EndTaxServiceAlone(std::int32_t status) {
    std::string userId;
    const auto end = [&](ClassicPayrollService& record) {
        userId = record.GetEsWendraUserID();
        return SetFeature(record, "TFP", status);
    };
    if (!ChangeServiceRecord(end)) return false;
    const ReadWatch reads;
    const bool uploadsGoOn =
        DirectDepositIsActive() || IsFeatureActivated(FeatureUSAGERPT) || IsFeatureActivated(FeatureCLOUD2);
    if (reads.Failed()) return false;
    return uploadsGoOn || LeaveAccount(userId);
}

std::int32_t ProcessSignupRespArgumentsV2(const CArguments& arguments) {
    Subscription subscription;
    if (!subscription.Read(arguments)) return E_FAIL;
    const std::vector<NewStatus> statuses = NewStatusesIn(arguments);
    const std::int32_t oldSubtype = AgreementSubtype();
    if (!StoreResult(subscription, statuses)) return E_FAIL;
    if (std::ranges::count(statuses, FeatureDD4V, &NewStatus::feature) > 0)
        CDirectDepositConstrictorManager::GetInstance()->UpdateConstrictorStatus();
    FollowPlanChange(oldSubtype);
    return 0;
}

std::int32_t AgreementSubtype() {
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    return record ? record->GetEsAgreementSubType() : 0;
}

bool UpdateFeaturesBeenAvailable() {
    std::set<Util::TString> listed;
    const EmployeeManagement::ServiceLevel level(WhatClassicService());
    using EmployeeManagement::ServicesGuide;
    if (ServicesGuide::GetESGRequestParamNames(level, RequestFeatureList, listed) != 0) return false;
    std::erase_if(listed, [](const Util::TString& code) { return !IsAvailableNow(code); });
    return SetHasFeaturesBeenAvailable(listed);
}
