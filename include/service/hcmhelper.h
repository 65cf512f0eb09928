#pragma once
// Human-capital management and the company's 401(k) provider: whether they are enabled, the status of the integration,
// and the provider's requirements for employees and payroll items.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

enum GUIDELINESTATUS : std::int32_t {
    GUIDELINE_NONE = 0,
    GUIDELINE_STARTED = 1, // in this company file; the service hasn't reported it yet
    GUIDELINE_INTEGRATED = 2,
    GUIDELINE_TERMINATED = 3,
    GUIDELINE_APPLIED = 4,
};

class PAYROLL_API HcmHelper {
public:
    static bool IsHcmAvailable();
    static bool IsGuidelineEnabled(); // also stores the result in the company preferences
    static GUIDELINESTATUS GetGuidelineStatus();
    // Takes an ESGFeatureStatus. Returns false if the service record is in use or could not be written.
    static bool SetGuidelineStatus(std::int32_t featureStatus);
    static bool IsGuidelineIntegrated();
    static bool IsGuidelineIntegrationInProgress();
    static bool IsGuidelineDREnabledInIniOrDCE();
    static bool IsGuidelineEnabledForDR();
    static bool IsGuidelineProspectCreated();
    static bool IsGuidelineUserAdmin();
    // The provider's own payroll items may not be changed. For such an item, shows a message and returns true.
    static bool IsGuidelinePItemOperationBlocked(Util::TString payItemName);
    static bool IsEmployeeInfoMissing(); // some active employee lacks what the provider needs

    // Collects the company data that all tracking events of the provider include. Call it before the first event.
    static void InitializeTrackingParams();
    static void TrackingForGuideline(Util::TString action, Util::TString accessPoint, Util::TString parameters);

    static bool IsUserLoggedIntoKYB() { return m_bIsUserLoggedInToKYB; }
    static void SetUserLoggedIntoKYB(bool loggedIn) { m_bIsUserLoggedInToKYB = loggedIn; }

    static Util::TString m_realmID;
    static Util::TString m_subscriptionType;
    static Util::TString m_ddStatus;
    static bool m_bIsUserLoggedInToKYB;
};

// Stores whether the company still has to be restored at the provider.
void UpdateGuidelineStatus();
