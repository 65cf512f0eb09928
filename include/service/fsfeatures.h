#pragma once
// Every optional part of the payroll service is a feature with a short code: direct deposit, the tax service, usage
// reporting, cloud data ... A feature has a status in the company's service record and may be included in the company's
// service level. Both facts, and whether the company is a sample, are cached until the company closes, a user writes
// the record or the services catalogue changes.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string_view>

enum FSFeature : std::int32_t {
    FeatureNone = -1,
    FeatureEFP = 0,
    FeatureDD = 1, // direct deposit for employees
    FeatureWC = 2, // workers compensation
    FeatureSF = 3,
    FeaturePC = 4,
    FeatureNTG = 5,
    FeatureRTE = 6,
    FeatureBFF = 7,
    FeatureEFF = 8,
    FeatureTFP = 9, // the tax service
    FeatureBGV = 10,
    FeatureATF = 11,
    FeatureCRR = 12,
    FeatureFP = 13,
    FeatureMERVAN = 14,
    FeatureTRESKD = 15,
    FeatureTRACCT = 16, // accountants
    FeatureOSTRL = 17,
    FeatureOSTRLADV = 18,
    FeatureMERVANDSK = 19,
    FeatureTRESKDDSK = 20,
    FeatureTRACCTDSK = 21, // accountants, by disk
    FeatureGENMRVSVC = 22,
    FeatureGENTRKSVC = 23,
    FeatureGENOSLSVC = 24,
    FeatureOSTRL7 = 25,
    FeatureLUNLTD = 26,
    FeatureLUNUNLTD = 27,
    FeatureGENLUNDA = 28,
    FeatureLIMITED = 29,
    FeatureSUBNOTIFY = 30,
    FeatureTIMEPR = 31,
    FeatureEXPIREEIN = 32,
    FeatureSRK = 33,
    FeatureRESETPIN = 34,
    FeatureDD4V = 35, // direct deposit for vendors
    FeaturePlaceholder = 36,
    FeatureUSAGERPT = 37, // usage reporting
    FeatureCLOUD2 = 38,   // upload of cloud data
    FeatureSRK2 = 39,
    FeaturePAYGOWC = 40, // pay-as-you-go workers compensation
    FeatureGUIDELINE = 41,
};

enum ESGFeatureStatus : std::int32_t {
    ESG_FS_INACTIVE = 0,
    ESG_FS_APPLIED_FOR = 1,
    ESG_FS_ACTIVE = 2,
    ESG_FS_TERMINATED = 3,
    ESG_FS_VERIFIED = 4,
};

PAYROLL_API std::int32_t GetFeatureActivationStatus(const Util::TString& code);
PAYROLL_API std::int32_t GetFeatureActivationStatus(FSFeature feature);
PAYROLL_API bool IsFeatureIncluded(const Util::TString& code); // in the company's service level
PAYROLL_API bool IsFeatureIncluded(FSFeature feature);
PAYROLL_API bool IsFeatureActivated(const Util::TString& code); // included and active
PAYROLL_API bool IsFeatureActivated(FSFeature feature);
PAYROLL_API bool IsFeatureAvailable(const Util::TString& code); // the same as IsFeatureActivated
PAYROLL_API bool IsFeatureAvailable(FSFeature feature);
PAYROLL_API bool HasFeatureBeenAvailable(FSFeature feature); // ever, as far as it was recorded

// The services to test.
enum PSServiceType : std::int32_t {
    PSTaxService = 1,
    PSDirectDeposit = 2,
    PSEitherService = PSTaxService | PSDirectDeposit,
    PSBothServices = PSEitherService | 4,
};

// The statuses to accept, one bit for each feature status.
enum PSServiceStatus : std::int32_t {
    PSServiceInactive = 1 << ESG_FS_INACTIVE,
    PSServiceApplied = 1 << ESG_FS_APPLIED_FOR,
    PSServiceActive = 1 << ESG_FS_ACTIVE, // on its own it also accepts a verified direct deposit
    PSServiceTerminated = 1 << ESG_FS_TERMINATED,
    PSServiceVerified = 1 << ESG_FS_VERIFIED,
    PSServiceOff = PSServiceInactive | PSServiceTerminated,
    PSServicePending = PSServiceApplied | PSServiceVerified,
    PSServiceActiveOrVerified = PSServiceActive | PSServiceVerified,
    PSServiceInUse = PSServicePending | PSServiceActive,
};

PAYROLL_API bool PSTestServiceStatus(PSServiceType services, PSServiceStatus accepted);

// An offline feature has no status of its own: it is active wherever it is included.
bool IsOfflineFeature(const Util::TString& code);

PAYROLL_API Util::TString GetCodeFromFeature(FSFeature feature);              // "DD"; "" for an unknown one
PAYROLL_API FSFeature GetFeatureFromCode(const Util::TString& code);          // ignores case; FeatureNone if unknown
PAYROLL_API std::int32_t GetFeatureStatusFromText(const Util::TString& text); // an ESGFeatureStatus, or -1
PAYROLL_API Util::TString GetFeatureStatusText(std::int32_t status);

// Call this after the service record or the catalogue has changed.
PAYROLL_API void EmptyFeatureCaches();
