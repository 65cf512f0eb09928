#include "service/servicesguide.h"

#include "foundation/fields.h"
#include "foundation/payrollstatus.h"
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

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <limits>
#include <string_view>

namespace EmployeeManagement {
namespace {

struct Place {
    const char* section;
    const char* key; // null = the catalogue has none
};

const char* UrlKey(FSRequest request) {
    switch (request) {
    case RequestSignup: return "SignupURL";
    case RequestMaintenance:
    case RequestCardMaintenance:
    case RequestPayrollView:
    case RequestDDStatusView: return "MaintenanceURL";
    case RequestStatus: return "StatusURL";
    case RequestUpgrade: return "UpgradeURL";
    case RequestActivation: return "ActivationURL";
    case RequestSurcharge: return "SurchargeURL";
    case RequestPinReset: return "ResetURL";
    case RequestPinAuthorisation: return "AuthURL";
    default: return nullptr;
    }
}

const char* ListKey(FSRequest request) {
    switch (request) {
    case RequestSignup: return "SignupParam";
    case RequestMaintenance:
    case RequestCardMaintenance:
    case RequestPayrollView:
    case RequestDDStatusView: return "MaintenanceParam";
    case RequestStatus: return "StatusParam";
    case RequestUpgrade: return "UpgradeParam";
    case RequestActivation: return "ActivationParam";
    case RequestFeatureList: return "FeatureList";
    case RequestUpgradeList: return "UpgradeList";
    case RequestSurcharge: return "SurchargeParam";
    case RequestPinReset: return "ResetParam";
    case RequestPinAuthorisation: return "AuthParam";
    default: return nullptr;
    }
}

Place OfferUrl(BPUrlType type) {
    switch (type) {
    case WorkersCompEligible: return {"PayAsYouGoWC", "EligibleUrl"};
    case WorkersCompIneligible: return {"PayAsYouGoWC", "IneligibleUrl"};
    case HealthBenefit: return {"HalvernHealthBenefit", "Url"};
    case LaborLawCompliance: return {"LaborLawCompliance", "Url"};
    }
    return {"", nullptr};
}

Place OfferList(BPUrlType type) {
    switch (type) {
    case WorkersCompEligible: return {"PayAsYouGoWC", "EligibleParam"};
    case WorkersCompIneligible: return {"PayAsYouGoWC", "InEligibleParam"};
    case HealthBenefit: return {"HalvernHealthBenefit", "Param"};
    case LaborLawCompliance: return {"LaborLawCompliance", "Param"};
    }
    return {"", nullptr};
}

// The one way to a value: nothing is read from a catalogue that isn't signed.
CatalogueText Ask(const Util::TString& section, const char* key) {
    if (!ServicesGuide::IsESGFileSigned()) return {CatalogueUnsigned, ""};
    if (!key) return {CatalogueNoKey, ""};
    Util::TString value;
    if (!ServicesGuide::ReadServicesGuideValue(section, key, value)) return {CatalogueAbsent, ""};
    return {CatalogueFound, value};
}

CatalogueText Ask(const ServiceLevel& level, const char* key) {
    return Ask("ServiceType" + ServicesGuide::GetServiceSectionSuffix(level), key);
}

// Names belong to a service.
CatalogueText AskName(const ServiceLevel& level, const char* key) {
    const CatalogueText answer = Ask(level, key);
    if (answer.code == CatalogueUnsigned || level.IsValid()) return answer;
    Log::CheckFailed("service.GetType() != SERVICE_NONE");
    return {};
}

std::int32_t GiveFound(const CatalogueText& answer, char* out) {
    if (answer.code == CatalogueFound) std::strcpy(out, answer.text.c_str());
    return answer.code;
}

// What is absent empties the buffer.
std::int32_t Give(const CatalogueText& answer, char* out) {
    if (answer.code != CatalogueUnsigned) std::strcpy(out, answer.text.c_str());
    return answer.code;
}

std::int32_t GiveName(const ServiceLevel& level, const char* key, char* out) {
    const CatalogueText answer = AskName(level, key);
    return level.IsValid() ? Give(answer, out) : answer.code;
}

std::int32_t ToNumber(const std::string& text) {
    using Limits = std::numeric_limits<std::int32_t>;
    return static_cast<std::int32_t>(
        std::clamp<std::int64_t>(std::strtoll(text.c_str(), nullptr, 10), Limits::min(), Limits::max()));
}

// "Pin:,State:0": a list ends at its first empty item, a value at the next ":".
CatalogueParams ReadList(const Util::TString& section, const char* key) {
    const CatalogueText list = Ask(section, key);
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

// The endpoint of direct deposit. The payment gateway wants its key behind the address.
std::string AskDDepositUrl(const char* key, const char* name) {
    constexpr std::size_t longest = 1023;
    if (!ServicesGuide::IsESGFileSigned()) return {};
    bool isNewServer = false;
    Util::TString url;
    try {
        Util::TString apiKey;
        isNewServer = KillSwitchHelper::getInstance().IsFeatureEnabled("DDPaymentGateway", "ENABLED") &&
                      ServicesGuide::GetApiKeyFromAuthTokenStore(apiKey);
        const char* section = isNewServer ? "DDPayrollService" : "DirectDeposit";
        if (ServicesGuide::ReadServicesGuideValue(section, key, url) && isNewServer) url += "?" + apiKey;
        if (url.GetLength() > longest) url.Empty();
    } catch (const std::exception& error) {
        Log::Error("ServicesGuide::%s:Exception while getting the URL. Exception: %s", name, error.what());
    }
    const Util::TString realm = PayrollStatus::GetRealmID();
    TrackAction("PAYROLL_DDPAYMENT", "DDPAYMENTSERVICE", "SERVER_TYPE",
                Util::FormatText("REALMID=%s;  SERVER_TYPE=%s;", realm.IsEmpty() ? "NoRealm" : realm.c_str(),
                                 isNewServer ? "NEW SERVER" : "OLD SERVER"));
    return url;
}

bool GiveUrl(const std::string& url, char* out) {
    std::strcpy(out, url.c_str());
    return !url.empty();
}

} // namespace

bool ServicesGuide::IsESGFileSigned() {
    if (ServicesGuideFileMonitor::Instance().IsFileSigned()) return true;
    VXActionMessageO(Util::SourceContext(HERE), message::CatalogueNotGenuine);
    return false;
}

// --- of a service level

std::int32_t ServicesGuide::GetESGServiceName(const ServiceLevel& level, char* out) {
    return GiveName(level, "ServiceName", out);
}

std::string ServicesGuide::GetESGServiceName(const ServiceLevel& level) { return AskName(level, "ServiceName").text; }

std::int32_t ServicesGuide::GetESGServiceFamilyName(const ServiceLevel& level, char* out) {
    return GiveName(level, "ServiceFamilyName", out);
}

std::string ServicesGuide::GetESGServiceFamilyName(const ServiceLevel& level) {
    return AskName(level, "ServiceFamilyName").text;
}

std::int32_t ServicesGuide::GetESGBrandName(const ServiceLevel& level, char* out) {
    return GiveName(level, "BrandName", out);
}

std::string ServicesGuide::GetESGBrandName(const ServiceLevel& level) { return AskName(level, "BrandName").text; }

std::int32_t ServicesGuide::GetESGServiceType(const ServiceLevel& level, char* out) {
    return Give(Ask(level, "ServiceType"), out);
}

std::string ServicesGuide::GetESGServiceType(const ServiceLevel& level) { return Ask(level, "ServiceType").text; }

std::int32_t ServicesGuide::GetESGServiceDescription(const ServiceLevel& level, char* out) {
    return Give(Ask(level, "ServiceDescription"), out);
}

std::string ServicesGuide::GetESGServiceDescription(const ServiceLevel& level) {
    return Ask(level, "ServiceDescription").text;
}

// One answer is kept for a moment, whatever level it was asked for.
namespace {
FSServiceCat keptCategory = CategoryNone;
std::int64_t keptAt = -1; // in seconds; -1 = no category is kept
} // namespace

FSServiceCat ServicesGuide::GetESGServiceCategory(const ServiceLevel& level) {
    if (!level.IsValid() || !IsESGFileSigned()) return CategoryNone;
    const std::int64_t now = Clock::Seconds();
    if (keptAt >= 0 && now >= keptAt && now < keptAt + 3) return keptCategory;
    keptCategory = ToCategory(Ask(level, "ServiceCategory").text);
    keptAt = now;
    return keptCategory;
}

std::int32_t ServicesGuide::IsESGServiceExcluded(const ServiceLevel& level, const ServiceLevel& other,
                                                 std::uint8_t& excluded) {
    const CatalogueText list = Ask(level, "ServiceExclusions");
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

// --- its pages

std::int32_t ServicesGuide::GetESGRequestURL(const ServiceLevel& level, FSRequest request, char* url) {
    return Give(GetESGRequestURL(level, request), url);
}

CatalogueText ServicesGuide::GetESGRequestURL(const ServiceLevel& level, FSRequest request) {
    return Ask(level, UrlKey(request));
}

CatalogueParams ServicesGuide::GetESGRequestParams(const ServiceLevel& level, FSRequest request) {
    return ReadList("ServiceType" + GetServiceSectionSuffix(level), ListKey(request));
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
    const Place place = OfferUrl(type);
    return Give(Ask(place.section, place.key), url);
}

std::string ServicesGuide::GetESGBeyondPayrollUrl(BPUrlType type) {
    const Place place = OfferUrl(type);
    return Ask(place.section, place.key).text;
}

CatalogueParams ServicesGuide::GetESGBeyondPayrollParams(BPUrlType type) {
    const Place place = OfferList(type);
    return ReadList(place.section, place.key);
}

// --- features

std::vector<Util::TString> ServicesGuide::GetDefinedFeatures() {
    constexpr std::string_view mark = "Feature_";
    if (!IsESGFileSigned()) return {};
    const Util::TString path = GetServicesGuideFilePath(false);
    std::string names(2048, '\0');
    const auto read = [&] {
        const auto room = static_cast<std::uint32_t>(names.size());
        return GetPrivateProfileStringA(nullptr, nullptr, "", names.data(), room, path.c_str());
    };
    std::uint32_t length = read();
    for (; length + 2 == names.size(); length = read()) names.resize(names.size() * 2); // it was cut

    std::vector<Util::TString> codes;
    for (std::size_t at = 0; at < length; at = names.find('\0', at) + 1) {
        const std::string_view name = names.c_str() + at;
        if (name.find(mark) != name.npos) codes.emplace_back(name.substr(std::min(mark.size(), name.size())));
    }
    return codes;
}

std::int32_t ServicesGuide::GetESGFeatureDefaultStatus(const Util::TString& code, std::int32_t& status) {
    const CatalogueText answer = Ask(GetFeatureSectionName(code), "Status");
    status = ToNumber(answer.text);
    return answer.code;
}

std::int32_t ServicesGuide::GetESGFeatureDefaultStatus(FSFeature feature, std::int32_t& status) {
    return GetESGFeatureDefaultStatus(GetCodeFromFeature(feature), status);
}

Util::TString ServicesGuide::GetESGFeatureDescription(FSFeature feature) {
    return Ask(GetFeatureSectionName(feature), "Description").text;
}

std::int32_t ServicesGuide::GetESGFeatureInfoLink(FSFeature feature, char* out) {
    return GiveFound(Ask(GetFeatureSectionName(feature), "InfoLink"), out);
}

std::string ServicesGuide::GetESGFeatureInfoLink(FSFeature feature) {
    return Ask(GetFeatureSectionName(feature), "InfoLink").text;
}

std::int32_t ServicesGuide::GetESGFeatureType(const Util::TString& code, char* out) {
    return GiveFound(Ask(GetFeatureSectionName(code), "Type"), out);
}

std::int32_t ServicesGuide::GetESGFeatureType(FSFeature feature, char* out) {
    return GetESGFeatureType(GetCodeFromFeature(feature), out);
}

std::string ServicesGuide::GetESGFeatureType(const Util::TString& code) {
    return Ask(GetFeatureSectionName(code), "Type").text;
}

// --- any section

std::int32_t ServicesGuide::GetFeatureType(const Util::TString& section, const Util::TString& key, char* out) {
    return out ? GiveFound(Ask(section, key.c_str()), out) : std::int32_t{CatalogueNoBuffer};
}

std::string ServicesGuide::GetFeatureType(const Util::TString& section, const Util::TString& key) {
    return Ask(section, key.c_str()).text;
}

CatalogueParams ServicesGuide::GetESGParams(const Util::TString& section, const Util::TString& key) {
    return ReadList(section, key.c_str());
}

// --- sending

std::uint32_t ServicesGuide::GetESGNonDDFrequency() {
    const CatalogueText answer = Ask("NonDDSend", "DataSendFrequency");
    if (answer.code != CatalogueFound) return 10;
    const std::int32_t frequency = ToNumber(answer.text);
    Log::Trace("ESGService: Non DD frequency set to %d\n", frequency);
    return static_cast<std::uint32_t>(frequency);
}

bool ServicesGuide::GetDDepositEmpUrl(char* url) { return GiveUrl(GetDDepositEmpUrl(), url); }
std::string ServicesGuide::GetDDepositEmpUrl() { return AskDDepositUrl("DDEmpPayUrl", "GetDDepositEmpUrl"); }
bool ServicesGuide::GetDDeposit4VendorUrl(char* url) { return GiveUrl(GetDDeposit4VendorUrl(), url); }
std::string ServicesGuide::GetDDeposit4VendorUrl() { return AskDDepositUrl("DDVendorPayUrl", "GetDDeposit4VendorUrl"); }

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
        std::vector<Util::TString> words;
        token.Tokenize(" ", words);
        if (words.size() != 2) {
            Log::Error("ServicesGuide: GetApiKeyFromTokenStore: Unable to tokenize api key");
            return false;
        }
        Log::Trace("ServicesGuide: GetApiKeyFromTokenStore: Successfully tokenized and extracted api key");
        key = words[1];
        return true;
    } catch (const std::exception& error) {
        Log::Error("ServicesGuide: GetApiKeyFromTokenStore:Exception while getting the auth token. Exception: %s",
                   error.what());
        return false;
    }
}

} // namespace EmployeeManagement

const StateReset stateReset([] { EmployeeManagement::keptAt = -1; });
