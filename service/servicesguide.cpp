#include "service/servicesguide.h"

#include "foundation/fields.h"
#include "foundation/payrolltracking.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/switches.h"
#include "host/hostshell/tokenstore.h"
#include "host/small/statereset.h"
#include "host/windows/clock.h"
#include "resources/messages.h"
#include "service/servicesguidefile.h"
#include "service/servicesurlbuilder.h"
#include "service/trackedrealm.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <limits>
#include <string_view>

namespace EmployeeManagement {
namespace {

// The latest category is cached briefly, whichever level it was read for.
constexpr std::int64_t categoryCacheSeconds = 3;
FSServiceCat cachedCategory = CategoryNone;
std::int64_t cachedAt = -1; // in seconds; -1 if no category is cached

// The keys of a page and of its parameters; null if the catalogue has no such key.
struct PageKeys {
    const char* url = nullptr;
    const char* list = nullptr;
    const char* section = ""; // of an offer; a service level has its own
};

PageKeys KeysOf(FSRequest request) {
    switch (request) {
    case RequestSignup: return {"SignupURL", "SignupParam"};
    case RequestMaintenance:
    case RequestCardMaintenance:
    case RequestPayrollView:
    case RequestDDStatusView: return {"MaintenanceURL", "MaintenanceParam"};
    case RequestStatus: return {"StatusURL", "StatusParam"};
    case RequestUpgrade: return {"UpgradeURL", "UpgradeParam"};
    case RequestActivation: return {"ActivationURL", "ActivationParam"};
    case RequestFeatureList: return {nullptr, "FeatureList"};
    case RequestUpgradeList: return {nullptr, "UpgradeList"};
    case RequestSurcharge: return {"SurchargeURL", "SurchargeParam"};
    case RequestPinReset: return {"ResetURL", "ResetParam"};
    case RequestPinAuthorisation: return {"AuthURL", "AuthParam"};
    default: return {};
    }
}

PageKeys KeysOf(BPUrlType offer) {
    switch (offer) {
    case WorkersCompEligible: return {"EligibleUrl", "EligibleParam", "PayAsYouGoWC"};
    case WorkersCompIneligible: return {"IneligibleUrl", "InEligibleParam", "PayAsYouGoWC"};
    case HealthBenefit: return {"Url", "Param", "HalvernHealthBenefit"};
    case LaborLawCompliance: return {"Url", "Param", "LaborLawCompliance"};
    }
    return {};
}

// Reads a value, but only from a signed catalogue.
CatalogueText Lookup(const Util::TString& section, const char* key) {
    if (!ServicesGuide::IsESGFileSigned()) return {CatalogueUnsigned, ""};
    if (!key) return {CatalogueNoKey, ""};
    Util::TString value;
    if (!ServicesGuide::ReadServicesGuideValue(section, key, value)) return {CatalogueAbsent, ""};
    return {CatalogueFound, value};
}

CatalogueText Lookup(const ServiceLevel& level, const char* key) {
    return Lookup("ServiceType" + ServicesGuide::GetServiceSectionSuffix(level), key);
}

// A name is returned only for a valid service level.
CatalogueText LookupName(const ServiceLevel& level, const char* key) {
    const CatalogueText result = Lookup(level, key);
    if (result.code == CatalogueUnsigned || level.IsValid()) return result;
    Log::CheckFailed("service.GetType() != SERVICE_NONE");
    return {};
}

std::int32_t CopyIfFound(const CatalogueText& result, char* out) {
    if (result.code == CatalogueFound) std::strcpy(out, result.text.c_str());
    return result.code;
}

// An absent value empties the buffer; an unsigned catalogue leaves it unchanged.
std::int32_t CopyResult(const CatalogueText& result, char* out) {
    if (result.code != CatalogueUnsigned) std::strcpy(out, result.text.c_str());
    return result.code;
}

std::int32_t CopyName(const ServiceLevel& level, const char* key, char* out) {
    const CatalogueText result = LookupName(level, key);
    return level.IsValid() ? CopyResult(result, out) : result.code;
}

std::int32_t ToNumber(const std::string& text) {
    using Limits = std::numeric_limits<std::int32_t>;
    return static_cast<std::int32_t>(
        std::clamp<std::int64_t>(std::strtoll(text.c_str(), nullptr, 10), Limits::min(), Limits::max()));
}

// Parses a list such as "Pin:,State:0". The list ends at its first empty item, and a value at the next ":".
CatalogueParams ReadList(const Util::TString& section, const char* key) {
    const CatalogueText list = Lookup(section, key);
    if (list.code != CatalogueFound) return {};
    CatalogueParams params;
    for (const std::string_view item : Fields(list.text, ',')) {
        if (item.empty() && !params.empty()) break;
        const std::vector<std::string_view> parts = Fields(item, ':');
        params.push_back({std::string(parts[0]), std::string(parts.size() > 1 ? parts[1] : "")});
    }
    return params;
}

FSServiceCat ToCategory(std::string_view text) {
    return text == "ONLINE" ? CategoryOnline : text == "DISK" ? CategoryDisk : CategoryNone;
}

// Returns a direct deposit endpoint. The payment gateway needs its API key appended to the address.
std::string LookupDDepositUrl(const char* key, const char* name) {
    constexpr std::size_t maxUrlLength = 1023;
    if (!ServicesGuide::IsESGFileSigned()) return {};
    bool isNewServer = false;
    Util::TString url;
    try {
        Util::TString apiKey;
        isNewServer = KillSwitchHelper::getInstance().IsFeatureEnabled("DDPaymentGateway", "ENABLED") &&
                      ServicesGuide::GetApiKeyFromAuthTokenStore(apiKey);
        const char* section = isNewServer ? "DDPayrollService" : "DirectDeposit";
        if (ServicesGuide::ReadServicesGuideValue(section, key, url) && isNewServer) url += "?" + apiKey;
        if (url.GetLength() > maxUrlLength) url.Empty();
    } catch (const std::exception& error) {
        Log::Error("ServicesGuide::%s:Exception while getting the URL. Exception: %s", name, error.what());
    }
    TrackAction(
        "PAYROLL_DDPAYMENT", "DDPAYMENTSERVICE", "SERVER_TYPE",
        Util::FormatText("REALMID=%s;  SERVER_TYPE=%s;", TrackedRealm(), isNewServer ? "NEW SERVER" : "OLD SERVER"));
    return url;
}

bool CopyUrl(const std::string& url, char* out) {
    std::strcpy(out, url.c_str());
    return !url.empty();
}

} // namespace

bool ServicesGuide::IsESGFileSigned() {
    if (ServicesGuideFileMonitor::Instance().IsFileSigned()) return true;
    VXActionMessageO(Util::SourceContext(HERE), message::CatalogueNotGenuine);
    return false;
}

// --- service levels

std::int32_t ServicesGuide::GetESGServiceName(const ServiceLevel& level, char* out) {
    return CopyName(level, "ServiceName", out);
}

std::string ServicesGuide::GetESGServiceName(const ServiceLevel& level) {
    return LookupName(level, "ServiceName").text;
}

std::int32_t ServicesGuide::GetESGServiceFamilyName(const ServiceLevel& level, char* out) {
    return CopyName(level, "ServiceFamilyName", out);
}

std::string ServicesGuide::GetESGServiceFamilyName(const ServiceLevel& level) {
    return LookupName(level, "ServiceFamilyName").text;
}

std::int32_t ServicesGuide::GetESGBrandName(const ServiceLevel& level, char* out) {
    return CopyName(level, "BrandName", out);
}

std::string ServicesGuide::GetESGBrandName(const ServiceLevel& level) { return LookupName(level, "BrandName").text; }

std::int32_t ServicesGuide::GetESGServiceType(const ServiceLevel& level, char* out) {
    return CopyResult(Lookup(level, "ServiceType"), out);
}

std::string ServicesGuide::GetESGServiceType(const ServiceLevel& level) { return Lookup(level, "ServiceType").text; }

std::int32_t ServicesGuide::GetESGServiceDescription(const ServiceLevel& level, char* out) {
    return CopyResult(Lookup(level, "ServiceDescription"), out);
}

std::string ServicesGuide::GetESGServiceDescription(const ServiceLevel& level) {
    return Lookup(level, "ServiceDescription").text;
}

FSServiceCat ServicesGuide::GetESGServiceCategory(const ServiceLevel& level) {
    if (!level.IsValid() || !IsESGFileSigned()) return CategoryNone;
    const std::int64_t now = Clock::Seconds();
    if (cachedAt >= 0 && now >= cachedAt && now < cachedAt + categoryCacheSeconds) return cachedCategory;
    cachedCategory = ToCategory(Lookup(level, "ServiceCategory").text);
    cachedAt = now;
    return cachedCategory;
}

std::int32_t ServicesGuide::IsESGServiceExcluded(const ServiceLevel& level, const ServiceLevel& other,
                                                 std::uint8_t& excluded) {
    const CatalogueText list = Lookup(level, "ServiceExclusions");
    if (list.code == CatalogueUnsigned) return CatalogueUnsigned;
    excluded = 0;
    if (list.code != CatalogueFound) return 0;
    for (const std::string_view item : Fields(list.text, ','))
        if (ServiceLevel(item.empty() ? '\0' : item[0]) == other) excluded = 1;
    return 0;
}

bool ServicesGuide::IsFeatureIncluded(const ServiceLevel& level, const Util::TString& code) {
    std::set<Util::TString> codes;
    return GetESGRequestParamNames(level, RequestFeatureList, codes) == 0 && codes.contains(code);
}

bool ServicesGuide::IsFeatureIncluded(const ServiceLevel& level, FSFeature feature) {
    return IsFeatureIncluded(level, GetCodeFromFeature(feature));
}

// --- the pages of a service level

std::int32_t ServicesGuide::GetESGRequestURL(const ServiceLevel& level, FSRequest request, char* url) {
    return CopyResult(GetESGRequestURL(level, request), url);
}

CatalogueText ServicesGuide::GetESGRequestURL(const ServiceLevel& level, FSRequest request) {
    return Lookup(level, KeysOf(request).url);
}

CatalogueParams ServicesGuide::GetESGRequestParams(const ServiceLevel& level, FSRequest request) {
    return ReadList("ServiceType" + GetServiceSectionSuffix(level), KeysOf(request).list);
}

std::int32_t ServicesGuide::GetESGRequestParamList(const ServiceLevel& level, FSRequest request, char* list,
                                                   char* personalList) {
    if (!IsESGFileSigned()) return CatalogueUnsigned;
    list[0] = '\0';
    for (const auto& [name, value] : UrlBuilder::GetRequestPairs(level, request, GetESGRequestParams(level, request))) {
        if (value.IsEmpty()) continue;
        char* const text = personalList && UrlBuilder::IsPersonalIdentifiableInfo(name.c_str()) ? personalList : list;
        AppendRequestParam(text, name.c_str(), value.c_str(), text[0] != '\0');
    }
    return 0;
}

std::int32_t ServicesGuide::GetESGRequestParamNames(const ServiceLevel& level, FSRequest request,
                                                    std::set<Util::TString>& names) {
    if (!IsESGFileSigned()) return CatalogueUnsigned;
    for (const CatalogueParam& param : GetESGRequestParams(level, request))
        if (!param.name.empty()) names.insert(param.name);
    return 0;
}

// --- offers beyond payroll

std::int32_t ServicesGuide::GetESGBeyondPayrollUrl(BPUrlType type, char* url) {
    return CopyResult(Lookup(KeysOf(type).section, KeysOf(type).url), url);
}

std::string ServicesGuide::GetESGBeyondPayrollUrl(BPUrlType type) {
    return Lookup(KeysOf(type).section, KeysOf(type).url).text;
}

CatalogueParams ServicesGuide::GetESGBeyondPayrollParams(BPUrlType type) {
    return ReadList(KeysOf(type).section, KeysOf(type).list);
}

// --- features

std::vector<Util::TString> ServicesGuide::GetDefinedFeatures() {
    constexpr std::string_view prefix = "Feature_";
    constexpr std::size_t initialSize = 2048;
    if (!IsESGFileSigned()) return {};
    const Util::TString path = GetServicesGuideFilePath(false);
    std::string names(initialSize, '\0');
    const auto read = [&] {
        const auto capacity = static_cast<std::uint32_t>(names.size());
        return GetPrivateProfileStringA(nullptr, nullptr, "", names.data(), capacity, path.c_str());
    };
    std::uint32_t length = read();
    for (; length + 2 == names.size(); length = read()) names.resize(names.size() * 2); // the list was truncated

    std::vector<Util::TString> codes;
    for (std::size_t at = 0; at < length; at = names.find('\0', at) + 1) {
        const std::string_view name = names.c_str() + at;
        if (name.find(prefix) != name.npos) codes.emplace_back(name.substr(prefix.size()));
    }
    return codes;
}

std::int32_t ServicesGuide::GetESGFeatureDefaultStatus(const Util::TString& code, std::int32_t& status) {
    const CatalogueText result = Lookup(GetFeatureSectionName(code), "Status");
    status = ToNumber(result.text);
    return result.code;
}

std::int32_t ServicesGuide::GetESGFeatureDefaultStatus(FSFeature feature, std::int32_t& status) {
    return GetESGFeatureDefaultStatus(GetCodeFromFeature(feature), status);
}

Util::TString ServicesGuide::GetESGFeatureDescription(FSFeature feature) {
    return Lookup(GetFeatureSectionName(feature), "Description").text;
}

std::int32_t ServicesGuide::GetESGFeatureInfoLink(FSFeature feature, char* out) {
    return CopyIfFound(Lookup(GetFeatureSectionName(feature), "InfoLink"), out);
}

std::string ServicesGuide::GetESGFeatureInfoLink(FSFeature feature) {
    return Lookup(GetFeatureSectionName(feature), "InfoLink").text;
}

std::int32_t ServicesGuide::GetESGFeatureType(const Util::TString& code, char* out) {
    return CopyIfFound(Lookup(GetFeatureSectionName(code), "Type"), out);
}

std::int32_t ServicesGuide::GetESGFeatureType(FSFeature feature, char* out) {
    return GetESGFeatureType(GetCodeFromFeature(feature), out);
}

std::string ServicesGuide::GetESGFeatureType(const Util::TString& code) {
    return Lookup(GetFeatureSectionName(code), "Type").text;
}

// --- any section

std::int32_t ServicesGuide::GetFeatureType(const Util::TString& section, const Util::TString& key, char* out) {
    return out ? CopyIfFound(Lookup(section, key.c_str()), out) : std::int32_t{CatalogueNoBuffer};
}

std::string ServicesGuide::GetFeatureType(const Util::TString& section, const Util::TString& key) {
    return Lookup(section, key.c_str()).text;
}

CatalogueParams ServicesGuide::GetESGParams(const Util::TString& section, const Util::TString& key) {
    return ReadList(section, key.c_str());
}

// --- sending

std::uint32_t ServicesGuide::GetESGNonDDFrequency() {
    constexpr std::uint32_t defaultFrequency = 10;
    const CatalogueText result = Lookup("NonDDSend", "DataSendFrequency");
    if (result.code != CatalogueFound) return defaultFrequency;
    const std::int32_t frequency = ToNumber(result.text);
    Log::Trace("ESGService: Non DD frequency set to %d\n", frequency);
    return static_cast<std::uint32_t>(frequency);
}

bool ServicesGuide::GetDDepositEmpUrl(char* url) { return CopyUrl(GetDDepositEmpUrl(), url); }
std::string ServicesGuide::GetDDepositEmpUrl() { return LookupDDepositUrl("DDEmpPayUrl", "GetDDepositEmpUrl"); }
bool ServicesGuide::GetDDeposit4VendorUrl(char* url) { return CopyUrl(GetDDeposit4VendorUrl(), url); }
std::string ServicesGuide::GetDDeposit4VendorUrl() {
    return LookupDDepositUrl("DDVendorPayUrl", "GetDDeposit4VendorUrl");
}

bool ServicesGuide::GetGatewayEmpUrl(Util::TString& url) {
    if (!IsESGFileSigned()) return false;
    try {
        const bool found = ReadServicesGuideValue("DDPayrollService", "DDEmpPayUrl", url);
        Log::Trace("GetGatewayEmpUrl: SUCCESSFUL=%d", found);
        return found;
    } catch (const std::exception& error) {
        Log::Error("ServicesGuide::GetGatewayEmpUrl: Exception while getting the URL: %s", error.what());
        return false;
    }
}

bool ServicesGuide::GetApiKeyFromAuthTokenStore(Util::TString& key) {
    try {
        Util::TString token;
        if (!SimpleAuthTokenStore::GetInstance().GetSimpleAuthToken("PayrollService", token)) {
            Log::Error("ServicesGuide: GetApiKeyFromTokenStore: Unable to fetch simple auth token from token store.");
            return false;
        }
        Log::Trace("ServicesGuide: GetApiKeyFromTokenStore: Successfully fetched simple auth token from token store");
        std::vector<Util::TString> parts;
        token.Tokenize(" ", parts);
        if (parts.size() != 2) {
            Log::Error("ServicesGuide: GetApiKeyFromTokenStore: Unable to tokenize api key");
            return false;
        }
        Log::Trace("ServicesGuide: GetApiKeyFromTokenStore: Successfully tokenized and extracted api key");
        key = parts[1];
        return true;
    } catch (const std::exception& error) {
        Log::Error("ServicesGuide: GetApiKeyFromTokenStore:Exception while getting the auth token. Exception: %s",
                   error.what());
        return false;
    }
}

} // namespace EmployeeManagement

const StateReset stateReset([] { EmployeeManagement::cachedAt = -1; });
