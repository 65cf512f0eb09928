#pragma once
// Human-capital management, and in it the company's 401(k) provider: whether they are switched on, how far the
// integration is, and whether employees and payroll items are fit for it.
#include "api.h"
#include "host/corekit/tstring.h"

#include <cstdint>

enum GUIDELINESTATUS : std::int32_t {
    GUIDELINE_NONE = 0,
    GUIDELINE_STARTED = 1, // on this computer; the service hasn't reported it yet
    GUIDELINE_INTEGRATED = 2,
    GUIDELINE_TERMINATED = 3,
    GUIDELINE_APPLIED = 4,
};

class PAYROLL_API HcmHelper {
public:
    static bool IsHcmAvailable();
    static bool IsGuidelineEnabled(); // also keeps the answer in the company preferences
    static GUIDELINESTATUS GetGuidelineStatus();
    // Takes a feature status of the service record. False = the record is in use or could not be written.
    static bool SetGuidelineStatus(std::int32_t featureStatus);
    static bool IsGuidelineIntegrated();
    static bool IsGuidelineIntegrationInProgress();
    static bool IsGuidelineDREnabledInIniOrDCE();
    static bool IsGuidelineEnabledForDR();
    static bool IsGuidelineProspectCreated();
    static bool IsGuidelineUserAdmin();
    // The provider's own payroll items may not be changed; true = this is one, and the user has been told.
    static bool IsGuidelinePItemOperationBlocked(Util::TString payItemName);
    static bool IsEmployeeInfoMissing(); // some active employee lacks what the provider needs

    // What every tracking line of the provider tells about the company; worked out once, before the first one.
    static void InitializeTrackingParams();
    static void TrackingForGuideline(Util::TString action, Util::TString accessPoint, Util::TString parameters);

    static bool IsUserLoggedIntoKYB() { return m_bIsUserLoggedInToKYB; }
    static void SetUserLoggedIntoKYB(bool loggedIn) { m_bIsUserLoggedInToKYB = loggedIn; }

    static Util::TString m_realmID;
    static Util::TString m_subscriptionType;
    static Util::TString m_ddStatus;
    static bool m_bIsUserLoggedInToKYB;
};

// Remembers whether the company still has to be restored at the provider.
void UpdateGuidelineStatus();
