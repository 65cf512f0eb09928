#include "service/payrollstatus.h"

#include "host/corekit/format.h"
#include "host/corekit/inifile.h"
#include "host/corekit/remoteconfig.h"
#include "host/hostbase/files.h"
#include "host/hostbase/product.h"
#include "host/hostshell/application.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <stdexcept>

namespace {

constexpr std::int16_t maxShort = std::numeric_limits<std::int16_t>::max();

// The values that turn a flag on.
enum class Rule { Yes, YesOrAbsent, OneOrAbsent };

bool IsEnabled(Rule rule, const Util::TString& value) {
    if (value.IsEmpty()) return rule != Rule::Yes;
    return rule == Rule::OneOrAbsent ? value == "1" : value == "Y" || value == "y";
}

Util::TString ReadText(const char* section, const Util::TString& key) {
    Util::TString value;
    PayrollStatus::GetPaystatString(section, key, value);
    return value;
}

// Parses the leading number of a text, clamped to the range of the type.
template <class Number>
Number ToNumber(const char* text) {
    const std::int64_t number = std::strtoll(text, nullptr, 10);
    return static_cast<Number>(
        std::clamp<std::int64_t>(number, std::numeric_limits<Number>::min(), std::numeric_limits<Number>::max()));
}

// A negative number wraps around, as it does with strtoul.
std::uint32_t ReadUnsigned(const char* section, const char* key) {
    const Util::TString text = ReadText(section, key);
    const std::int64_t number = std::strtoll(text.c_str(), nullptr, 10);
    constexpr std::int64_t largest = std::numeric_limits<std::uint32_t>::max();
    return number < -largest || number > largest ? static_cast<std::uint32_t>(largest)
                                                 : static_cast<std::uint32_t>(number);
}

// Returns `tooLarge` for a value that is negative or does not fit in 16 bits.
std::int16_t ReadShort(const char* section, const char* key, std::int32_t defaultValue, std::int16_t tooLarge) {
    PayrollStatus::GetPaystatValue(section, key, defaultValue);
    return defaultValue < 0 || defaultValue > maxShort ? tooLarge : static_cast<std::int16_t>(defaultValue);
}

std::int32_t ReadSize(const char* key) {
    const Util::TString text = ReadText("DdStatusFeature", key);
    if (text.IsEmpty()) return 0;
    try {
        return std::stoi(text.str());
    } catch (const std::invalid_argument&) {
        throw std::invalid_argument("invalid stoi argument");
    } catch (const std::out_of_range&) {
        throw std::out_of_range("stoi argument out of range");
    }
}

Util::TString Numbered(const char* key, std::uint16_t n) { return Util::FormatText("%s%d", key, n); }

// Only the first character of the setting matters.
bool StartsWithYes(const char* key, const char* defaultValue) {
    char value[10] = {};
    _UtilGetPrivateProfileString("MoneyMovementOnboarding", key, defaultValue, value, sizeof value,
                                 GetVXDataIniFileName().c_str(), __FILE__, __LINE__);
    return value[0] == 'Y';
}

} // namespace

Util::TString GetPayrollChannelPath() { return GetStartupDir() + "Components\\Payroll\\"; }

Util::TString GetPaystatFilePath() { return GetPayrollChannelPath() + "PAYSTAT.DAT"; }

bool PayrollStatus::FileExists() { return GFileExists(GetPaystatFilePath().c_str()) == 1; }

bool PayrollStatus::GetPaystatString(const Util::TString& section, const Util::TString& key, Util::TString& value) {
    char text[1000] = {};
    if (_UtilGetPrivateProfileString(
            section.c_str(), key.c_str(), "", text, sizeof text, GetPaystatFilePath().c_str(), __FILE__, __LINE__) < 1)
        return false;
    value = text;
    return true;
}

bool PayrollStatus::GetPaystatValue(const Util::TString& section, const Util::TString& key, std::int32_t& value) {
    Util::TString text;
    if (!GetPaystatString(section, key, text)) return false;
    value = ToNumber<std::int32_t>(text.c_str());
    return true;
}

#define FLAG(Getter, section, key, rule) \
    bool PayrollStatus::Getter() { return IsEnabled(Rule::rule, ReadText(section, key)); }
FLAG(GetBrandedLogoGeneralAvailabilityFlag, "BrandedLogo", "GeneralAvailabilityFlag", YesOrAbsent)
FLAG(GetLogoEnabledForTreskPayAccountants, "BrandedLogo", "EnableForTreskPayAcct", Yes)
FLAG(GetDD4VPayBillsGeneralAvailabilityFlag, "DD4V", "PayBillsGeneralAvailabilityFlag", Yes)
FLAG(GetDisableLoopPayrollUpdateErrorMessage, "PayrollUpdateError", "DisableHelpMessageLooping", YesOrAbsent)
FLAG(GetEnableZURGrantForPayroll, "ZURPayrollGrants", "EnablePayrollGrant", YesOrAbsent)
FLAG(GetLiabilityLimitReminderActivationFlag, "LiabilityLimitReminder2", "ActivationFlag", YesOrAbsent)
FLAG(GetMarkActiveCurrentEmployees, "Cloud2EmployeeResend", "MarkActiveCurrentEmployees", YesOrAbsent)
FLAG(GetMarkInactiveEmployees, "Cloud2EmployeeResend", "MarkInactiveEmployees", Yes)
FLAG(GetMarkReleasedEmployees, "Cloud2EmployeeResend", "MarkReleasedEmployees", Yes)
FLAG(GetPayCardGeneralAvailabilityFlag, "PAYCARD", "GeneralAvailabilityFlag", Yes)
FLAG(GetPayCardRemoveFlag, "PAYCARD", "RemoveFlag", Yes)
FLAG(GetShouldUseUploadThreshold, "CloudDataUpload", "ShouldUseUploadThreshold", YesOrAbsent)
FLAG(GetSRKActivationFlag, "SRK", "ActivationFlag", YesOrAbsent)
FLAG(GetSRKGeneralAvailabilityFlag, "SRK", "GeneralAvailabilityFlag", Yes)
FLAG(GetSRKRemoveFlag, "SRK", "RemoveFlag", Yes)
FLAG(GetWCReminderActivationFlag, "WCREMINDER", "ActivationFlag", YesOrAbsent)
FLAG(IsFirstUseEnabled, "PayrollFTU", "EnableFirstUse", Yes)
FLAG(IsForceFGDwnldEnabled, "ForceFGDwld", "Enable", OneOrAbsent)
FLAG(IsPayrollAuthEnabled, "PayrollAuth", "Enable", OneOrAbsent)
#undef FLAG

#define SHORT(Getter, section, key, defaultValue, tooLarge) \
    std::int16_t PayrollStatus::Getter() { return ReadShort(section, key, defaultValue, tooLarge); }
SHORT(GetDataXferTimeoutInSeconds, "OFXConnection", "DataXferTimeoutInSeconds", 300, maxShort)
SHORT(GetSignonTimeoutInSeconds, "OFXConnection", "SignonTimeoutInSeconds", 120, maxShort)
SHORT(GetUsageDataSignonTimeoutInSeconds, "OFXConnection", "UsageDataSignonTimeoutInSeconds", 10, maxShort)
SHORT(GetUsageDataXferTimeoutInSeconds, "OFXConnection", "UsageDataXferTimeoutInSeconds", 20, maxShort)
SHORT(GetPayrollTaxEngineLogVerbosity, "PayrollTaxEngine", "LogLevel", 2, 2)
#undef SHORT

std::uint32_t PayrollStatus::GetEmailOptionForOnlineW2() { return ReadUnsigned("OnlineW2", "EmailOption"); }

std::uint32_t PayrollStatus::GetUploadThreshold() { return ReadUnsigned("CloudDataUpload", "UploadThreshold"); }

std::uint16_t PayrollStatus::GetNumOfPayCardAccounts() {
    return static_cast<std::uint16_t>(ToNumber<std::int32_t>(GetPaycardGenericString("NumOfMask").c_str()));
}

std::int32_t PayrollStatus::getDdStatusHeight() { return ReadSize("Height"); }

std::int32_t PayrollStatus::getDdStatusWidth() { return ReadSize("Width"); }

Util::TString PayrollStatus::GetHelpURLForOnlineW2() { return ReadText("OnlineW2", "HelpURL"); }

Util::TString PayrollStatus::GetURLToAccessW2() { return ReadText("OnlineW2", "URLToAccessW2"); }

Util::TString PayrollStatus::GetVXPayrollSupportBaseURL() { return ReadText("VXPAYROLLSUPPORT", "BaseUrl"); }

Util::TString PayrollStatus::GetGenericLocationString(const Util::TString& key) {
    return ReadText("Vexley Locations", key);
}

Util::TString PayrollStatus::GetEFPWelcomeKitURL(bool withDirectDeposit) {
    return GetGenericLocationString(withDirectDeposit ? "WelcomePacketEFPandDD" : "WelcomePacketEFP");
}

Util::TString PayrollStatus::GetPaycardGenericString(Util::TString key) { return ReadText("PAYCARD", key); }

Util::TString PayrollStatus::GetPayCardNAccountRegExp(std::uint16_t n) {
    return GetPaycardGenericString(Numbered("MaskAccount", n));
}

Util::TString PayrollStatus::GetPayCardNBankName(std::uint16_t n) {
    return GetPaycardGenericString(Numbered("MaskBankName", n));
}

Util::TString PayrollStatus::GetPayCardNRoutingRegExp(std::uint16_t n) {
    return GetPaycardGenericString(Numbered("MaskRouting", n));
}

Util::TString PayrollStatus::GetSRKGenericString(Util::TString key) { return ReadText("SRK", key); }

bool PayrollStatus::PayrollFeatureAvailable(std::string key) {
    std::string value;
    FileSystem::DCE::GetValue(std::move(key), value);
    return value != "0";
}

#define SWITCH(Getter, key) \
    bool PayrollStatus::Getter() { return PayrollFeatureAvailable(key); }
SWITCH(FeatureAvailableBadgeReminder, "enablePayrollBadgeReminder")
SWITCH(IsAppendOwnerNameEnabled, "appendOwnerNameInPurchaseURL")
SWITCH(IsEESSApprovalAlertEnabled, "EnableEESSApprovalAlert")
SWITCH(IsOTSFixAvailable, "enableOTSFix")
SWITCH(IsWCFServiceAvailable, "enableWCFService")
SWITCH(isDdStatusFeatureAvailable, "enableViewDdStatusFeature")
SWITCH(isSickPayFeatureAvailable, "enableSickPayFeature")
SWITCH(IsFeatureAvailableOstrelOnboarding, "ostrelOnboardingEnabled")
SWITCH(IsFeatureAvailableKORVAMoneyMovement, "moneyMovementKORVAPluginEnabled")
SWITCH(IsFeatureAvailableW4, "W4Available")
#undef SWITCH

// The status file selects the source of this flag: the remote configuration or the file itself.
bool PayrollStatus::IsEmployeeSelfSetupEnabled() {
    constexpr char section[] = "EmployeeSelfSetup";
    if (!IsEnabled(Rule::Yes, ReadText(section, "DCEOn")))
        return IsEnabled(Rule::Yes, ReadText(section, "EnableSelfSetup"));
    std::string value;
    FileSystem::DCE::GetValue2(section, "EnableSelfSetup", value);
    return value == "1";
}

bool PayrollStatus::IsKORVAEnabledFromVXWIni() { return StartsWithYes("UseKORVA", "Y"); }

bool PayrollStatus::ShouldClearPrefFlag() { return StartsWithYes("ClearFlag", "N"); }
