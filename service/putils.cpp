/*
 * Gathers helpers for the payroll code: they convert amounts, dates and text, read settings and
 * feature flags, warn about employee dates and turn payroll on. They are largely independent, and
 * related ones share a private helper, as the two URL encoders do with Encode and the two date
 * warnings with WarnWhenEarlier. Bal2WholeNumberRate builds on the result of Bal2WholeNumber.
 * Where preferences, a service record or a text is missing, the readers return an empty, zero or
 * false result instead of failing.
 */
#include "service/putils.h"

#include "foundation/payrolltracking.h"
#include "host/commandhub/desktop.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/factories.h"
#include "host/corekit/format.h"
#include "host/corekit/inifile.h"
#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/product.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/name.h"
#include "host/small/outputkit.h"
#include "host/wageassets/resourceloader.h"
#include "host/wageassets/resources.h"
#include "host/windows/clock.h"
#include "host/windows/machine.h"
#include "host/windows/xml.h"
#include "resources/messages.h"
#include "resources/texts/employeerecords.h"
#include "resources/texts/settings.h"
#include "service/cloudbridge.h"
#include "service/derozurirav.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <exception>
#include <memory>

namespace {

constexpr std::uint32_t moneyDecimals = BaltypeLimits::GetLimit(BaltypeLimits::DollarDecimals);
constexpr std::uint32_t quantityDecimals = BaltypeLimits::GetLimit(BaltypeLimits::QuantityDecimals);
constexpr std::uint32_t percentDecimals = 2; // 1% is 0.01

// The kinds of the two payroll commands on the host's icon bar.
constexpr std::int32_t payrollBarCommands[] = {21, 26};

// Encodes everything except letters, digits and a few symbols. A plus sign is escaped so that it isn't read as a space.
CString Encode(const char* text, bool spacesAsPlus, std::int32_t rules) {
    // The loop works on text that is already encoded. With UriKeepPlus and spacesAsPlus, "a b+c"
    // first becomes "a%20b+c" and then "a+b%2Bc". The plus made from a space goes straight to the
    // output, so it isn't escaped in turn.
    const Util::TString encoded = Util::EncodeURIComponent(text, rules);
    CString out;
    for (const char* at = encoded.c_str(); *at; ++at) {
        if (*at == '+') {
            out += "%2B";
        } else if (spacesAsPlus && std::string_view(at).starts_with("%20")) {
            out += '+';
            // Skips two characters here and the third in the loop header.
            at += 2;
        } else {
            out += *at;
        }
    }
    return out;
}

// One loader for the whole program run. GetWizardResourceLoader hands out its address, so callers
// must not delete it.
ExternalResourceLoader wizardResources(ExternalResourceLoader::WizardForms);

bool MayLaunchPayroll() {
    return FeaturePermissionAvailable(ProgramFeature::PayrollSetup, 0, false) &&
           ApproveLaunchFeature(ProgramFeature::Payroll, 0, false).ApproveAll().Succeeded();
}

std::uint8_t WarnWhenEarlier(DateType32 date, DateType32 than, TextId warning, const Util::SourceContext& place) {
    // A zero date counts as not entered and gives no warning, and equal dates are in order. The
    // result is 1 only if the warning was shown.
    if (date.IsZero() || than.IsZero() || date >= than) return 0;
    WarnMsgO(place, warning);
    return 1;
}

} // namespace

// The dash keeps pairs apart that would otherwise run together: 1 and 23 give "1-23", 12 and 3
// give "12-3".
Util::TString AssembleUniqueID(std::uint32_t a, std::uint32_t b) { return Util::FormatText("%lu-%lu", a, b); }

// Maps 1 to "A" and 26 to "Z"; 0 and numbers out of range give an empty string, never null. The
// array is static, so the pointer stays valid.
const char* AlphabetMap(std::int32_t number) {
    static constexpr char letters[27][2] = {"",  "A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M",
                                            "N", "O", "P", "Q", "R", "S", "T", "U", "V", "W", "X", "Y", "Z"};
    return letters[number >= 0 && number <= 26 ? number : 0];
}

std::uint32_t Bal2TaxTableRate(const BalType& amount) {
    BalType plain = amount;
    // The flag is cleared on a copy, which leaves the caller's amount as it was.
    plain.flags &= static_cast<std::uint8_t>(~BalType::Percentage);
    // Gives thousandths, rounded by adding a half before the cast cuts off the fraction: 6.2
    // becomes 6200. The clamp must come before the cast, because converting a double outside the
    // target's range is undefined. Negative amounts therefore end as 0 and huge ones as the
    // largest 32-bit number.
    return static_cast<std::uint32_t>(std::clamp(Bal2Double(plain) * 1000 + 0.5, 0.0, double{UINT32_MAX}));
}

// Splits an amount into digits and a count of decimals, so that 1.23 becomes number 123 and
// decimals 2. Zero and negative amounts give 0 and 0. A maxDecimals of 0 or less means no limit.
// The return value is 0 in every case; the results are in the two references.
std::uint32_t Bal2WholeNumber(const BalType& amount, std::int32_t maxDecimals, std::uint64_t& number,
                              std::uint32_t& decimals) {
    number = 0;
    decimals = 0;
    if (!amount.IsNonZero() || amount.IsNegative()) return 0;
    number = static_cast<std::uint64_t>(amount.value);
    decimals = (amount.IsQuantity() ? quantityDecimals : moneyDecimals) + (amount.IsPercentage() ? percentDecimals : 0);
    // Stops one digit short of the limit so that the next step can round once. With 12350, 4
    // decimals and a limit of 2, this leaves 1235 with 3 decimals, and rounding gives 124 with 2,
    // that is 1.24.
    for (; maxDecimals > 0 && decimals > static_cast<std::uint32_t>(maxDecimals) + 1; --decimals) number /= 10;
    if (maxDecimals > 0 && decimals > static_cast<std::uint32_t>(maxDecimals)) {
        number = (number + 5) / 10; // rounds by the first digit that is dropped
        --decimals;
    }
    // Drops trailing zeros of the fraction only: the test of decimals keeps 100 with no decimals
    // intact and also ends the loop when the number was rounded to 0.
    for (; decimals > 0 && number % 10 == 0; --decimals) number /= 10;
    return 0;
}

// Gives percentages in percent rather than as a fraction: 7.65% arrives as 765 with 4 decimals and
// leaves as 765 with 2. The limit is applied before this shift, so a maxDecimals of 4 leaves at
// most two decimals of a percent. Other amounts come back as Bal2WholeNumber made them.
std::uint32_t Bal2WholeNumberRate(const BalType& amount, std::int32_t maxDecimals, std::uint64_t& number,
                                  std::uint32_t& decimals) {
    Bal2WholeNumber(amount, maxDecimals, number, decimals);
    if (!amount.IsPercentage() || number == 0) return 0;
    // Makes room for the subtraction, which would wrap below zero in an unsigned count. 10%
    // arrives as 1 with 1 decimal, becomes 10 with 2, and ends as 10 with 0.
    for (; decimals < percentDecimals; ++decimals) number *= 10;
    decimals -= percentDecimals;
    return 0;
}

DateType32 MakeDateFromString(const char* text) {
    const char* at = text ? text : "";
    // Takes characters up to the given length or a slash, then skips one slash. Both "3/7/2024"
    // and "03072024" therefore give month 3, day 7 and year 2024. A part with no characters
    // becomes 0, so null or empty text gives zeros throughout.
    const auto part = [&at](std::size_t longest) {
        std::string digits;
        while (digits.size() < longest && *at && *at != '/') digits += *at++;
        if (*at == '/') ++at;
        return std::atoi(digits.c_str());
    };
    // Each call moves the shared position on, so the parts must be read in this order. Separate
    // declarators guarantee it; function arguments would not.
    const std::int32_t month = part(2), day = part(2), year = part(4);
    return {month, day, year};
}

Util::TString GetDateTimeStamp() {
    const SystemTime now = GetSystemTime();
    // The zero-padded fields run from year to second, so comparing two stamps as text also
    // compares them in time.
    return Util::FormatText(
        "%04d-%02d-%02dT%02d:%02d:%02d", now.year, now.month, now.day, now.hour, now.minute, now.second);
}

Util::TString GetEmpIDDigits() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    std::string id = preferences ? preferences->GetEmpID().str() : std::string();
    // The parameter is unsigned because isdigit is undefined for negative characters. "12-3456789"
    // becomes "123456789".
    std::erase_if(id, [](unsigned char character) { return !std::isdigit(character); });
    return id;
}

CString URLEncode(const char* text, bool spacesAsPlus) { return Encode(text, spacesAsPlus, Util::UriKeepPlus); }

CString URLEncodeSignature(const char* text, bool spacesAsPlus) {
    return Encode(text, spacesAsPlus, Util::UriEncodePlus);
}

// Reads only the attributes of the root element; child elements are ignored. The old pairs are
// gone even when the result is false, and the new ones count only when it is true.
bool SetValuePairsFromXML(ValuePairs& pairs, const char16_t* xml) {
    pairs.clear();
    if (!xml) return false;
    try {
        const auto document = Util::MSXML_XML::CreateDOMDocumentPtr();
        if (!document || document->loadXML(NarrowText(xml).c_str()) != S_OK) return false;
        for (const XmlAttribute& attribute : document->documentElement().attributes()) {
            // Drops a namespace prefix, so "a:Name" becomes "Name". Without a colon, find returns
            // npos, and npos + 1 wraps to 0, which keeps the whole name.
            const std::string base = attribute.name.substr(attribute.name.find(':') + 1);
            pairs.emplace_back(_bstr_t(base), _bstr_t(attribute.value));
        }
        return true;
    } catch (const _com_error&) {
        return false;
    }
}

// The first pair with the name wins. A missing name and an empty value both give null. The
// returned pointer belongs to the pair's string, so it must not be used after the pairs change or
// are destroyed.
const char* GetValueFromValuePairs(const ValuePairs& pairs, const char* name, std::int32_t ignoreCase) {
    const auto mode = ignoreCase ? Util::CaseIgnored : Util::CaseExact;
    const auto found = std::ranges::find_if(pairs, [&](const auto& pair) {
        return Util::CompareStrings(static_cast<const char*>(pair.first), name, mode) == 0;
    });
    return found == pairs.end() || found->second.length() == 0 ? nullptr : static_cast<const char*>(found->second);
}

bool VXPIsCurrentlyOnline() { return InternetGetConnectedState(); }

std::uint8_t CheckRealmUnhealthy() {
    // Starts as unhealthy, so a check that throws before it answers counts as a problem.
    std::uint8_t unhealthy = 1;
    try {
        CallLibrary<std::uint8_t()>(
            "tenancy.DLL", "CheckForLegacyRealm", [&](const auto& check) { unhealthy = check(); });
    } catch (const std::exception& error) {
        Log::Error("CheckRealmUnhealthy: Error while calling CheckForLegacyRealm. Exception: %s", error.what());
    }
    return unhealthy;
}

std::int16_t GetDataXferTimeoutInSeconds() { return PayrollStatus::GetDataXferTimeoutInSeconds(); }

std::int16_t GetSignonTimeoutInSeconds() { return PayrollStatus::GetSignonTimeoutInSeconds(); }

std::int16_t GetUsageDataSignonTimeoutInSeconds() { return PayrollStatus::GetUsageDataSignonTimeoutInSeconds(); }

std::int16_t GetUsageDataXferTimeoutInSeconds() { return PayrollStatus::GetUsageDataXferTimeoutInSeconds(); }

DateType32 GetPayrollTestDate() {
    char text[100] = {};
    const std::uint32_t length = _UtilGetPrivateProfileString(
        "debugging", "PayrollTestDateYYYYMMDD", "", text, sizeof text, GetVXDataIniFileName().c_str(), __FILE__,
        __LINE__);
    // Anything but exactly eight characters, including a missing entry, means that no test date is
    // set and gives the empty date.
    if (length != 8) return {};
    const auto number = [&text](std::int32_t from, std::int32_t to) {
        std::int32_t value = 0;
        for (; from < to; ++from) value = value * 10 + text[from] - '0';
        return value;
    };
    // The text runs year, month, day, but the date takes month, day, year: "20240307" gives 3, 7
    // and 2024.
    return {number(4, 6), number(6, 8), number(0, 4)};
}

Util::TString GetPsid() {
    const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
    return record ? Util::TString(record->GetEsWendraUserID()) : Util::TString();
}

bool IsStateFormsAvailable() { return IsFeatureAvailable(FeatureSF) || IsActiveAccountantUser(); }

void TrackPayrollData(Util::TString line) { TrackPayrollEvent(payrollCategory, line); }

ExternalResourceLoader* GetWizardResourceLoader() { return &wizardResources; }

// Accountants print their own company's picture; all other users print the payroll picture.
Picture GetCustomOrDefaultImage() {
    constexpr std::int16_t payrollImage = 2130;
    if (!IsAccountantUser()) return GetImageFromResource(payrollImage);
    // Static, so the proxy is built on the first call by an accountant and reused afterwards.
    static Util::DeferredProxy<Outkit_FunctionsInterface> outkit(
        "Outkit_FunctionsInterface", Util::outkitFactory, Util::outkitLibrary, new Util::ArgumentPacket0P<void>);
    Picture picture = 0;
    try {
        picture = outkit->GetCustomOrDefaultImage(GetVXWinInstance(), Outkit_FunctionsInterface::PaystubImage);
    } catch (...) {
        Log::UnexpectedError("GetCustomOrDefaultImage");
    }
    // Covers both an exception above and an interface that returned no picture, so either way the
    // payroll picture is tried.
    return picture ? picture : GetImageFromResource(payrollImage);
}

Picture GetImageFromResource(std::int16_t id) { return LoadImageA(GetVXPInstance(), id); }

std::uint8_t IsPrintingBrandedLogoFeatureAvailable() {
    return PayrollStatus::GetBrandedLogoGeneralAvailabilityFlag() &&
           (!IsAccountantUser() || PayrollStatus::GetLogoEnabledForTreskPayAccountants());
}

// Covers the user's own choice, while IsPrintingBrandedLogoFeatureAvailable covers what the
// service permits. Neither checks the other. In both, an accountant needs a second flag on top of
// the general one.
std::uint8_t IsPrintingBrandedLogoFeaturePrefEnabled() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    return preferences && preferences->GetPayPrintPayStubLogo() &&
           (!IsAccountantUser() || preferences->GetPrintEP4ALogo());
}

// HERE is expanded in the caller of WarnWhenEarlier, so the warning carries this function's place
// and not the helper's.
std::uint8_t HrWarnEmployeeHireOrigHireDates(DateType32 hire, DateType32 originalHire) {
    return WarnWhenEarlier(hire, originalHire, text::OriginalHireDateTooLate, {HERE});
}

std::uint8_t HrWarnEmployeeLeaveDates(DateType32 first, DateType32 second) {
    // The arguments are swapped on purpose of the helper's order: it warns when its first date is
    // earlier, here when the second leave date precedes the first.
    return WarnWhenEarlier(second, first, text::LeaveDatesInWrongOrder, {HERE});
}

bool ShouldHrGuideButtonsBeEnabled(CName* name) {
    // Only a result of exactly 1 enables the buttons.
    if (name) return name->IsNotNew() == 1;
    Log::CheckFailed("pName");
    return false;
}

void ModifyToolBarPayroll(std::uint8_t add) {
    for (const std::int32_t kind : payrollBarCommands) {
        BarCommand* command = BatchNewCommand(kind);
        add ? AddToPowerBar(command) : RemoveFromPowerBar(command);
    }
}

// Counterpart of TurnOnPayrollPrefIfNecessary: the conditions are the same except for the mode. In
// multi-user mode the user is only told to switch; in single-user mode the other function turns
// payroll on.
void ShowMUMessageIfNecessary() {
    if (!MayLaunchPayroll() || PayrollIsIntegrated() || !MultiUserMode()) return;
    MessageContextContainer({HERE}).InfoMsgO(text::TurnOnPayrollInSingleUserMode);
}

void TurnOnPayrollPrefIfNecessary() {
    if (MultiUserMode() || !MayLaunchPayroll() || PayrollIsIntegrated()) return;
    PrefsTag* preferences = PrefGetPrefHandle();
    // Checked before any window is closed, so the user isn't disturbed when the setting can't be
    // changed.
    if (!preferences) return;
    // The warning comes before the windows close, and they close before the setting changes.
    if (AnyWindowsOpenSpecial(0)) {
        VXWarnMsgO({HERE}, message::WindowsWillClose);
        PrefCloseAllWindows(1, 0);
    }
    preferences->SetPayrollSetting(PayrollOn);
    if (!VXPayChangePreference(1, nullptr, false)) Log::CheckFailed("VXPayChangePreference(1, NULL, FALSE)");
}
