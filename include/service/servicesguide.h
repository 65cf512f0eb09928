#pragma once
// The services catalogue describes each service level: its names, its pages and their parameters, its features and
// their defaults. It is one signed settings file that payroll updates keep current, and every query reads it again. If
// the signature is not valid, each query shows a message and ignores the contents.
//
// The host passes a buffer of at least 1,000 bytes (1,024 for the direct deposit addresses). The library uses the
// overloads that return a string, which is empty if there is no value.
#include "api.h"
#include "host/corekit/tstring.h"
#include "service/fsfeatures.h"
#include "service/servicelevel.h"

#include <cstdint>
#include <set>
#include <string>
#include <vector>

enum FSRequest : std::int32_t { // a page of the service, or a list of the catalogue
    RequestNone = 0,
    RequestSignup = 1,
    RequestMaintenance = 2,
    RequestStatus = 3,
    RequestUpgrade = 5,
    RequestActivation = 6,
    RequestFeatureList = 7,
    RequestUpgradeList = 8,
    RequestSurcharge = 9,
    RequestCardMaintenance = 10,
    RequestPinReset = 11,
    RequestPinAuthorisation = 12,
    RequestPayrollView = 13,
    RequestFeatureSync = 14,
    RequestDDStatusView = 15,
};

enum BPUrlType : std::int32_t { // an offer beyond payroll
    WorkersCompEligible = 0,
    WorkersCompIneligible = 1,
    HealthBenefit = 2,
    LaborLawCompliance = 3,
};

enum FSServiceCat : std::int32_t { CategoryNone = 0, CategoryOnline = 3, CategoryDisk = 4 };

namespace EmployeeManagement {

// Results of the queries.
enum CatalogueResult : std::int32_t {
    CatalogueNoKey = -1, // there is no such page
    CatalogueFound = 0,
    CatalogueNoBuffer = 1,
    CatalogueAbsent = 2,
    CatalogueUnsigned = 17,
};

struct CatalogueText {
    std::int32_t code = CatalogueAbsent;
    std::string text; // "" unless it was found
};

// A parameter of a page.
struct CatalogueParam {
    std::string name;
    std::string value; // the default, or a marker for the code that fills it in
};
using CatalogueParams = std::vector<CatalogueParam>; // empty when there is no list

class ServicesGuide {
public:
    // --- service levels
    PAYROLL_API static std::int32_t GetESGServiceName(const ServiceLevel& level, char* out);
    static std::string GetESGServiceName(const ServiceLevel& level);
    PAYROLL_API static std::int32_t GetESGServiceFamilyName(const ServiceLevel& level, char* out);
    static std::string GetESGServiceFamilyName(const ServiceLevel& level);
    PAYROLL_API static std::int32_t GetESGBrandName(const ServiceLevel& level, char* out);
    static std::string GetESGBrandName(const ServiceLevel& level);
    PAYROLL_API static std::int32_t GetESGServiceType(const ServiceLevel& level, char* out);
    static std::string GetESGServiceType(const ServiceLevel& level);
    PAYROLL_API static std::int32_t GetESGServiceDescription(const ServiceLevel& level, char* out);
    static std::string GetESGServiceDescription(const ServiceLevel& level);
    PAYROLL_API static FSServiceCat GetESGServiceCategory(const ServiceLevel& level); // cached for three seconds
    PAYROLL_API static std::int32_t IsESGServiceExcluded(const ServiceLevel& level, const ServiceLevel& other,
                                                         std::uint8_t& excluded);
    PAYROLL_API static bool IsFeatureIncluded(const ServiceLevel& level, const Util::TString& code);
    PAYROLL_API static bool IsFeatureIncluded(const ServiceLevel& level, FSFeature feature);

    // --- the pages of a service level
    PAYROLL_API static std::int32_t GetESGRequestURL(const ServiceLevel& level, FSRequest request, char* url);
    static CatalogueText GetESGRequestURL(const ServiceLevel& level, FSRequest request);
    static CatalogueParams GetESGRequestParams(const ServiceLevel& level, FSRequest request);
    // Writes the page's parameters that have a value as a query text. Personal ones are appended to `personalList`
    // instead, unless that is null. Both buffers need 2,048 bytes.
    PAYROLL_API static std::int32_t GetESGRequestParamList(const ServiceLevel& level, FSRequest request, char* list,
                                                           char* personalList);
    static std::int32_t GetESGRequestParamNames(const ServiceLevel& level, FSRequest request,
                                                std::set<Util::TString>& names);

    // --- offers beyond payroll
    PAYROLL_API static std::int32_t GetESGBeyondPayrollUrl(BPUrlType type, char* url);
    static std::string GetESGBeyondPayrollUrl(BPUrlType type);
    static CatalogueParams GetESGBeyondPayrollParams(BPUrlType type);

    // --- features
    PAYROLL_API static std::vector<Util::TString> GetDefinedFeatures();
    PAYROLL_API static std::int32_t GetESGFeatureDefaultStatus(const Util::TString& code, std::int32_t& status);
    PAYROLL_API static std::int32_t GetESGFeatureDefaultStatus(FSFeature feature, std::int32_t& status);
    PAYROLL_API static Util::TString GetESGFeatureDescription(FSFeature feature);
    PAYROLL_API static std::int32_t GetESGFeatureInfoLink(FSFeature feature, char* out);
    static std::string GetESGFeatureInfoLink(FSFeature feature);
    PAYROLL_API static std::int32_t GetESGFeatureType(const Util::TString& code, char* out);
    PAYROLL_API static std::int32_t GetESGFeatureType(FSFeature feature, char* out);
    static std::string GetESGFeatureType(const Util::TString& code);

    // --- any section
    PAYROLL_API static std::int32_t GetFeatureType(const Util::TString& section, const Util::TString& key, char* out);
    static std::string GetFeatureType(const Util::TString& section, const Util::TString& key);
    static CatalogueParams GetESGParams(const Util::TString& section, const Util::TString& key);

    // --- sending
    static std::uint32_t GetESGNonDDFrequency();
    // With the payment gateway enabled, these two addresses contain its API key and must never be logged.
    PAYROLL_API static bool GetDDepositEmpUrl(char* url);
    static std::string GetDDepositEmpUrl();
    PAYROLL_API static bool GetDDeposit4VendorUrl(char* url);
    static std::string GetDDeposit4VendorUrl();
    static bool GetGatewayEmpUrl(Util::TString& url);
    static bool GetApiKeyFromAuthTokenStore(Util::TString& key);

    PAYROLL_API static bool IsESGFileSigned(); // shows a message if it isn't

    // --- the file itself, without the signature check
    static Util::TString GetServicesGuideFolder();
    static Util::TString GetServicesGuideFilePath(bool regularOnly);
    static bool ReadServicesGuideValue(const Util::TString& section, const Util::TString& key, Util::TString& value);
    static Util::TString GetServiceSectionSuffix(const ServiceLevel& level);
    static Util::TString GetFeatureSectionName(const Util::TString& code);
    static Util::TString GetFeatureSectionName(FSFeature feature);
};

} // namespace EmployeeManagement
