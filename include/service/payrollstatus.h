#pragma once
// Payroll settings and state, read from the payroll status file, the remote switches, the data settings file, the cloud
// bridge and the open company file. Nothing is cached: each call reads its source again.
#include "api.h"
#include "foundation/transfertype.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

class PAYROLL_API PayrollStatus {
public:
    // --- the payroll status file. A missing file, section or key and an empty value all count as absent: the readers
    // then return false and leave `value` unchanged.
    static bool FileExists();
    static bool GetPaystatString(const Util::TString& section, const Util::TString& key, Util::TString& value);
    static bool GetPaystatValue(const Util::TString& section, const Util::TString& key, std::int32_t& value);

    static bool GetBrandedLogoGeneralAvailabilityFlag();
    static bool GetLogoEnabledForTreskPayAccountants();
    static bool GetDD4VPayBillsGeneralAvailabilityFlag();
    static bool GetDisableLoopPayrollUpdateErrorMessage();
    static bool GetEnableZURGrantForPayroll();
    static bool GetLiabilityLimitReminderActivationFlag();
    static bool GetMarkActiveCurrentEmployees();
    static bool GetMarkInactiveEmployees();
    static bool GetMarkReleasedEmployees();
    static bool GetPayCardGeneralAvailabilityFlag();
    static bool GetPayCardRemoveFlag();
    static bool GetShouldUseUploadThreshold();
    static bool GetSRKActivationFlag();
    static bool GetSRKGeneralAvailabilityFlag();
    static bool GetSRKRemoveFlag();
    static bool GetWCReminderActivationFlag();
    static bool IsFirstUseEnabled();
    static bool IsForceFGDwnldEnabled();
    static bool IsPayrollAuthEnabled();
    static bool GetComparePaycheckTaxCalcFlag() { return false; }
    static bool GetUsePayrollTaxEngineForPaycheckFlag() { return false; }

    static std::int16_t GetDataXferTimeoutInSeconds();
    static std::int16_t GetSignonTimeoutInSeconds();
    static std::int16_t GetUsageDataSignonTimeoutInSeconds();
    static std::int16_t GetUsageDataXferTimeoutInSeconds();
    static std::int16_t GetPayrollTaxEngineLogVerbosity();
    static std::uint32_t GetEmailOptionForOnlineW2();
    static std::uint32_t GetUploadThreshold();
    static std::uint16_t GetNumOfPayCardAccounts();
    static std::int32_t getDdStatusHeight(); // these two throw a standard exception if the value is not a number
    static std::int32_t getDdStatusWidth();

    static Util::TString GetHelpURLForOnlineW2();
    static Util::TString GetURLToAccessW2();
    static Util::TString GetVXPayrollSupportBaseURL();
    static Util::TString GetGenericLocationString(const Util::TString& key);
    static Util::TString GetEFPWelcomeKitURL(bool withDirectDeposit);
    static Util::TString GetPaycardGenericString(Util::TString key);
    static Util::TString GetPayCardNAccountRegExp(std::uint16_t n); // cards are recognised by numbered patterns
    static Util::TString GetPayCardNBankName(std::uint16_t n);
    static Util::TString GetPayCardNRoutingRegExp(std::uint16_t n);
    static Util::TString GetSRKGenericString(Util::TString key);

    // --- remote switches: on unless the value is exactly "0"
    static bool PayrollFeatureAvailable(std::string key);
    static bool FeatureAvailableBadgeReminder();
    static bool IsAppendOwnerNameEnabled();
    static bool IsEESSApprovalAlertEnabled();
    static bool IsOTSFixAvailable();
    static bool IsWCFServiceAvailable();
    static bool isDdStatusFeatureAvailable();
    static bool isSickPayFeatureAvailable();
    static bool IsFeatureAvailableOstrelOnboarding();
    static bool IsFeatureAvailableKORVAMoneyMovement();
    static bool IsFeatureAvailableW4();
    static bool IsEmployeeSelfSetupEnabled(); // the exception: off unless switched on

    // --- the data settings file
    static bool IsKORVAEnabledFromVXWIni();
    static bool ShouldClearPrefFlag();

    // --- the signed-in user, from the cloud bridge; empty or false if the bridge is missing
    static Util::TString GetCompanyPSID();
    static Util::TString GetOAuth2HeaderString(); // a secret
    static bool RefreshOAuth2Header();
    static bool IsUserMmaOrCAOfRealm(Util::TString& realmId);
    static bool CheckIfPayrollKYBMFAIsEnabled();
    // Shows the sign-in screen unless a user is already signed in. Returns whether a user is signed in afterwards.
    static bool HCMLaunchKYB(Util::TString source, Util::TString url);

    // --- the open company file
    static Util::TString GetRealmID(); // "" without a file, or when it has none
    static Util::TString GetOAuth2OfxTagValue(PayrollServiceTransferType type);
    static std::int32_t GetEmployeesMarkedToSend();
    static std::int32_t GetPaychecksMarkedToSend();
    static bool IsEmployeeListEmpty(); // true if no active employee is still employed
    static bool IsFullPayrollServiceEnabled();
    static bool IsNewPayrollSetupActive();

    // Sends a tracking event with the company's realm, its service user ID and the message.
    static void PayrollQuickLogToSplunkAndDataLake(std::string event, std::string action, std::string accessPoint,
                                                   std::string message);
};

// The folder that payroll updates keep current, with a backslash at the end.
Util::TString GetPayrollChannelPath();
Util::TString GetPaystatFilePath();
