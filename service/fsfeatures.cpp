#include "service/fsfeatures.h"

#include "host/corekit/text.h"
#include "host/hostbase/notify.h"
#include "host/hostbase/payloads.h"
#include "host/hostshell/application.h"
#include "host/small/statereset.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/stalecount.h"
#include "service/derozurirav.h"
#include "service/servicesguide.h"
#include "service/servicesguidefile.h"
#include "service/validate.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <optional>
#include <string>

namespace {

// By feature number.
constexpr std::array<const char*, 42> codes{
    "EFP",        "DD",        "WC",        "SF",        "PC",        "NTG",       "RTE",       "BFF",      "EFF",
    "TFP",        "BGV",       "ATF",       "CRR",       "FP",        "MERVAN",    "TRESKD",    "TRACCT",   "OSTRL",
    "OSTRLADV",   "MERVANDSK", "TRESKDDSK", "TRACCTDSK", "GENMRVSVC", "GENTRKSVC", "GENOSLSVC", "OSTRL7",   "LUNLTD",
    "LUNUNLTD",   "GENLUNDA",  "LIMITED",   "SUBNOTIFY", "TIMEPR",    "EXPIREEIN", "SRK",       "RESETPIN", "DD4V",
    "XXXXXXXXXX", "USAGERPT",  "CLOUD2",    "SRK2",      "PAYGOWC",   "GUIDELINE",
};

constexpr std::array<const char*, 5> statuses{"NO", "APPLIED", "ACTIVE", "TERMINATED", "VERIFIED"};

// The features that are active in a sample company.
constexpr std::array<std::string_view, 6> sampleFeatures{"WC", "PC", "NTG", "RTE", "BFF", "EFF"};

template <class Value>
using Cache = std::map<std::string, Value, std::less<>>;
Cache<std::int32_t> statusCache;
Cache<bool> inclusionCache;
std::optional<bool> isSample; // cached because reading it takes longer than the rest of a query

// Returns the cached value, or computes and caches it. Nothing is cached while no company is open, because it would
// apply to the next company, or after a failed read, so that the next query reads again.
template <class Value, class Compute>
Value Cached(Cache<Value>& cache, std::string_view code, Compute compute) {
    const auto known = cache.find(code);
    if (known != cache.end()) return known->second;
    const ReadWatch reads;
    const Value value = compute();
    if (SystemIsOpen() && !reads.Failed()) cache.insert_or_assign(std::string(code), value);
    return value;
}

class FeatureCacheCloseHandler : public CNotify<CNotifyDataSystemClosed> {
public:
    void OnNotify(const CNotifyDataSystemClosed*) override { EmptyFeatureCaches(); }
};

const FeatureCacheCloseHandler closeHandler;

template <std::size_t size>
const char* Entry(const std::array<const char*, size>& table, std::int32_t number) {
    const auto index = static_cast<std::size_t>(number);
    return index < size ? table[index] : "";
}

std::string_view Code(FSFeature feature) { return Entry(codes, feature); }

// Every query calls this first, so it also empties the caches when they are stale.
bool IsSample() {
    static std::uint64_t seen = 0;
    const std::uint64_t now = StaleCount();
    if (now != seen) EmptyFeatureCaches();
    seen = now;
    if (isSample) return *isSample;
    const bool sample = IsCompanySample();
    if (SystemIsOpen()) isSample = sample;
    return sample;
}

bool IsForSamples(std::string_view code) { return std::ranges::find(sampleFeatures, code) != sampleFeatures.end(); }

bool IsIncluded(std::string_view code) {
    if (code.empty()) return false;
    if (IsSample()) return IsForSamples(code);
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    if (!record) return false;
    const EmployeeManagement::ServiceLevel level = record->GetServiceLevel();
    if (!level.IsValid()) return false;
    return Cached(inclusionCache, code,
                  [&] { return EmployeeManagement::ServicesGuide::IsFeatureIncluded(level, Util::TString(code)); });
}

// Returns no value if the service record does not list the feature.
std::optional<std::int32_t> StoredStatus(const Util::TString& code) {
    const ClassicPayrollService* const record = CachedClassicServiceRecord();
    const std::int32_t index = record ? record->GetIndexByFeatureCode(code.c_str()) : -1;
    return index < 0 ? std::nullopt : std::optional(record->GetFeatureStatus(index));
}

std::int32_t FindStatus(const Util::TString& code) {
    if (IsOfflineFeature(code)) return IsIncluded(code) ? ESG_FS_ACTIVE : ESG_FS_INACTIVE;
    if (const std::optional<std::int32_t> stored = StoredStatus(code)) return *stored;
    std::int32_t status = ESG_FS_INACTIVE;
    EmployeeManagement::ServicesGuide::GetESGFeatureDefaultStatus(code, status);
    return status;
}

std::int32_t StatusOf(std::string_view code) {
    if (code.empty()) return ESG_FS_INACTIVE;
    if (IsSample()) return IsForSamples(code) ? ESG_FS_ACTIVE : ESG_FS_INACTIVE;
    return Cached(statusCache, code, [&] { return FindStatus(Util::TString(code)); });
}

// Edits are marked and deletions logged only in a company that uploads its data. With a damaged catalogue this depends
// on the service record alone; otherwise what is edited before the repair would never reach the service.
bool UploadsWithoutCatalogue(std::string_view code) {
    return (code == Code(FeatureCLOUD2) || code == Code(FeatureUSAGERPT)) && !IsSample() &&
           !ServicesGuideFileMonitor::Instance().IsFileSigned() && StoredStatus(code) == ESG_FS_ACTIVE;
}

bool IsActivated(std::string_view code) {
    return IsIncluded(code) ? StatusOf(code) == ESG_FS_ACTIVE : UploadsWithoutCatalogue(code);
}

// Returns the index of a text in a table, ignoring case, or -1.
template <std::size_t size>
std::int32_t Find(const std::array<const char*, size>& table, const Util::TString& text) {
    const auto found = std::ranges::find_if(
        table, [&](const char* entry) { return Util::CompareStrings(entry, text, Util::CaseIgnored) == 0; });
    return found == table.end() ? -1 : static_cast<std::int32_t>(found - table.begin());
}

} // namespace

void EmptyFeatureCaches() {
    statusCache.clear();
    inclusionCache.clear();
    isSample.reset();
}

bool IsOfflineFeature(const Util::TString& code) {
    const std::string type = EmployeeManagement::ServicesGuide::GetESGFeatureType(code);
    return Util::CompareStrings(type, "Offline", Util::CaseIgnored) == 0;
}

std::int32_t GetFeatureActivationStatus(const Util::TString& code) { return StatusOf(code); }
std::int32_t GetFeatureActivationStatus(FSFeature feature) { return StatusOf(Code(feature)); }
bool IsFeatureIncluded(const Util::TString& code) { return IsIncluded(code); }
bool IsFeatureIncluded(FSFeature feature) { return IsIncluded(Code(feature)); }
bool IsFeatureActivated(const Util::TString& code) { return IsActivated(code); }
bool IsFeatureActivated(FSFeature feature) { return IsActivated(Code(feature)); }
bool IsFeatureAvailable(const Util::TString& code) { return IsActivated(code); }
bool IsFeatureAvailable(FSFeature feature) { return IsActivated(Code(feature)); }

bool HasFeatureBeenAvailable(FSFeature feature) {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    if (!record || Code(feature).empty()) return false;
    const auto bit = static_cast<std::uint32_t>(feature);
    return (record->GetEsFeatureUsageFlag()[bit / 8] >> bit % 8 & 1) != 0;
}

bool PSTestServiceStatus(PSServiceType services, PSServiceStatus accepted) {
    const auto accepts = [&](std::int32_t status) {
        return status >= ESG_FS_INACTIVE && status <= ESG_FS_VERIFIED && (accepted >> status & 1) != 0;
    };
    const auto taxServiceMatches = [&] { return (services & PSTaxService) != 0 && accepts(StatusOf("TFP")); };
    const auto directDepositMatches = [&] {
        if ((services & PSDirectDeposit) == 0) return false;
        const std::int32_t status = StatusOf("DD");
        const bool countsAsActive = status == ESG_FS_VERIFIED && accepted == PSServiceActive;
        return accepts(status) || countsAsActive;
    };
    return services == PSBothServices ? taxServiceMatches() && directDepositMatches()
                                      : taxServiceMatches() || directDepositMatches();
}

Util::TString GetCodeFromFeature(FSFeature feature) { return Code(feature); }

FSFeature GetFeatureFromCode(const Util::TString& code) { return static_cast<FSFeature>(Find(codes, code)); }

std::int32_t GetFeatureStatusFromText(const Util::TString& text) { return Find(statuses, text); }

Util::TString GetFeatureStatusText(std::int32_t status) { return Entry(statuses, status); }

const StateReset stateReset(EmptyFeatureCaches);
