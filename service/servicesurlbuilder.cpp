#include "service/servicesurlbuilder.h"

#include "foundation/moduleinit.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/corekit/check.h"
#include "host/corekit/text.h"
#include "host/filingbridge/blobs.h"
#include "host/hostbase/product.h"
#include "host/hostbase/states.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/account.h"
#include "host/recordstore/lists.h"
#include "host/small/editioninfo.h"
#include "host/small/hostinfo.h"
#include "host/small/remotesession.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "resources/texts/servicepages.h"
#include "service/derozurirav.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/putils.h"
#include "service/sessionpin.h"
#include "service/validate.h"
#include "service/vendorpermission.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <vector>

namespace EmployeeManagement {
namespace {

using Text = Util::TString;

// One catalogue parameter while it is being filled.
struct Param {
    const ServiceLevel& level;
    FSRequest request;
    UrlBuilder::NVPairs& pairs;
    Text name;
    Text value; // the catalogue's default at first

    void AppendDefault() { pairs.push_back({name, value}); }
    void Append(const Text& text) {
        value = text;
        AppendDefault();
    }
    void AppendOrDefault(const Text& text) { Append(text.IsEmpty() ? value : text); }
    void AppendNumber(std::int64_t number) { Append(std::to_string(number)); }
    void AppendNumbered(std::int32_t number, const Text& text) {
        pairs.push_back({name + std::to_string(number), text});
    }
};

template <Text (PrefsTag::*get)() const>
void FillFromPreferences(Param& param) {
    const PrefsTag* preferences = PrefGetPrefHandle();
    param.AppendOrDefault(preferences ? (preferences->*get)() : Text());
}

template <Text (CDynamicPrefs::*get)() const>
void FillFromDynamicPreferences(Param& param) {
    const CDynamicPrefs* preferences = GetPDynPrefs();
    param.AppendOrDefault(preferences ? (preferences->*get)() : Text());
}

void FillLegalState(Param& param) {
    const PrefsTag* preferences = PrefGetPrefHandle();
    param.AppendOrDefault(preferences ? StateNameFromStateType(preferences->GetLegalState()) : Text());
}

// The library keeps no EIN besides the company's own.
void FillEinList(Param& param) {
    const PrefsTag* preferences = PrefGetPrefHandle();
    param.AppendNumbered(1, preferences ? preferences->GetEmpID() : Text());
}

void FillAllowDD4V(Param& param) {
    const CActiveSKU edition;
    param.Append(edition.IDEquals(zint) || edition.IDEquals(zintlimited) ? "N" : "Y");
}

void FillAppVersion(Param& param) {
    Text version;
    PSGetAppVerString(version, true);
    param.AppendOrDefault(version);
}

void FillProductName(Param& param) {
    Text name;
    UtilGetProdName(name, false, false, false);
    param.AppendOrDefault(name);
}

// --- the service record

const char* SignupAction(const ServiceLevel& level) {
    if (level.GetSubType() != 0) return "SIGNUP";
    switch (level.GetType()) {
    case CWendraAppNum::SERVICE_4: return "LUNDA";
    case CWendraAppNum::SERVICE_7: return "PLV";
    case CWendraAppNum::SERVICE_13:
    case CWendraAppNum::SERVICE_14: return "SIGNUP";
    default: return "";
    }
}

const char* MaintenanceAction(const ServiceLevel& level) {
    switch (level.GetType()) {
    case CWendraAppNum::SERVICE_4:
    case CWendraAppNum::SERVICE_7:
    case CWendraAppNum::SERVICE_8:
    case CWendraAppNum::SERVICE_13:
    case CWendraAppNum::SERVICE_14: return "MTCE";
    default: return level.GetSubType() != 0 ? "MTCE" : "";
    }
}

// Returns "" if the request has no action of its own.
const char* DesiredAction(const ServiceLevel& level, FSRequest request) {
    switch (request) {
    case RequestSignup: return SignupAction(level);
    case RequestMaintenance: return MaintenanceAction(level);
    case RequestStatus: return "STS";
    case RequestUpgrade: return "UPGRADE";
    case RequestActivation: return "ACTIVATE";
    case RequestSurcharge: return "SURCHARGE";
    case RequestCardMaintenance: return "CCMTCE";
    case RequestPinReset: return "RESETPIN";
    case RequestPinAuthorisation: return "AUTHPIN";
    case RequestPayrollView: return "VIEWP";
    case RequestFeatureSync: return "SYNCFEATURESTATUS";
    case RequestDDStatusView: return "VIEWDDSTATUS";
    default: return "";
    }
}

void FillUserId(Param& param) {
    if (!param.level.HasValidServiceType()) return;
    param.AppendOrDefault(GetPsid());
}

void FillServiceType(Param& param) {
    Text letter;
    if (param.level.HasValidServiceType()) {
        const ESGService* record = CachedServiceRecord(param.level, false);
        letter = record ? Text(std::string_view(record->GetEsServiceKey()).substr(0, 1)) : param.value;
    }
    param.Append(letter.IsEmpty() ? "0" : letter);
}

void FillFeatureStatuses(Param& param) {
    const ClassicPayrollService* record = CachedClassicServiceRecord();
    for (std::int32_t i = 0; record && i < record->GetNumFeatures(); ++i) {
        ESGServiceFeature feature;
        if (record->GetFeatureByIndex(i, &feature) != 0) continue;
        param.pairs.push_back({param.name + feature.featureCode, GetFeatureStatusText(feature.featureStatus)});
    }
}

// --- the company's lists and users

// The active bank accounts in the home currency.
std::vector<Text> BankAccountNames() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    const bool multiCurrency = preferences && preferences->GetUseMultiCurrency() != 0;
    std::vector<Text> names;
    EdListViewIter accounts(GetModuleHandles().accounts, AllRecordsView, HideInactive);
    CAccnt account;
    for (accounts.First(account); account.IsValid(); accounts.Next(account)) {
        if (account.DoAccntTypesMatch(BankAccount) && !(multiCurrency && account.IsForeignCurrency()))
            names.push_back(account.GetName());
    }
    return names;
}

void FillBankAccounts(Param& param) {
    std::int32_t number = 0;
    for (const Text& name : BankAccountNames()) param.AppendNumbered(++number, name);
}

void FillEmployeeCount(Param& param) {
    param.AppendNumber(EdListViewIter(GetModuleHandles().names, EmployeeView, ShowInactive).GetTotal());
}

template <std::string NameRecord::*part>
void FillOwnerName(Param& param) {
    if (!PayrollStatus::IsAppendOwnerNameEnabled()) return;
    EdListViewIter employees(GetModuleHandles().names, EmployeeView, HideInactive);
    CPayrollEmployee employee;
    for (employees.First(employee); employee.IsValid(); employees.Next(employee)) {
        if (employee.GetEmployeeType() == OwnerWithoutPayData) return param.Append(employee.CName::Fields().*part);
    }
    param.AppendDefault();
}

// Whom the current user may pay: "E" for employees, "V" for vendors.
void FillTransactionType(Param& param) {
    const bool vendors = UserMayPayVendors();
    const bool employees = FeaturePermissionAvailable(ProgramFeature::Payroll, 0, false);
    param.Append(std::string(employees ? "E" : "") + (vendors ? "V" : ""));
}

void FillMultiUserMode(Param& param) {
    if (MultiUserMode()) param.Append("Y");
}

// --- the table

enum Privacy : bool { Public = false, Personal = true };

struct Row {
    const char* catalogueName;
    const char* requestName;
    Privacy privacy;
    void (*fill)(Param& param);
};

// clang-format off
constexpr Row rows[] = {
    {"AllowDD4V", "AllowDD4V", Public, FillAllowDD4V},
    {"AppVer", "APPVER", Public, FillAppVersion},
    {"BrowsType", "browserType", Public, [](Param& p) { p.Append(ResourceText(text::BrowserType)); }},
    {"CoLAddr1", "CoLegalAddress1", Personal, FillFromPreferences<&PrefsTag::GetLegalAddr1>},
    {"CoLAddr2", "CoLegalAddress2", Personal, FillFromPreferences<&PrefsTag::GetLegalAddr2>},
    {"CoLCity", "CoLegalCity", Personal, FillFromPreferences<&PrefsTag::GetLegalCity>},
    {"CoLName", "CoLegalName", Personal, FillFromPreferences<&PrefsTag::GetLegalName>},
    {"CoLState", "CoLegalState", Personal, FillLegalState},
    {"CoLZip", "CoLegalZipCode", Personal, FillFromPreferences<&PrefsTag::GetLegalZip>},
    {"CoLEmail", "CoLegalEmail", Personal, FillFromDynamicPreferences<&CDynamicPrefs::GetEmailAddress>},
    {"CoLPhone", "CoLegalPhone", Personal, FillFromDynamicPreferences<&CDynamicPrefs::GetPhoneNumber>},
    {"DesAct", "DesiredAction", Public, [](Param& p) { p.AppendOrDefault(DesiredAction(p.level, p.request)); }},
    {"Ein", "EIN", Personal, FillFromPreferences<&PrefsTag::GetEmpID>},
    {"InstID", "InstallId", Personal, [](Param& p) { p.Append(LicenseUtility::GetInstallNo()); }},
    {"LPCD", "LPCD", Public,
     [](Param& p) { p.Append(BlobUnprotectedStorage::ReadLatestPaycheckActionDateFromBlob()); }},
    {"LicNum", "LicenseNum", Personal, [](Param& p) { p.Append(LicenseUtility::GetLicenseNumber()); }},
    {"ListEin", "FID", Personal, FillEinList},
    {"ListSts", "FeatureStatus_", Public, FillFeatureStatuses},
    {"NumAccts", "NUMACCTS", Public, [](Param& p) { p.AppendNumber(std::ssize(BankAccountNames())); }},
    {"NumEin", "NumFID", Public, [](Param& p) { p.AppendNumber(0); }},
    {"PSID", "PSID", Personal, FillUserId},
    {"Pin", "Pin", Public, [](Param& p) { p.AppendOrDefault(GetSessionPin()); }},
    {"PinSignature", "PinSignature", Public, [](Param& p) { p.Append(GetPINSignature()); }},
    {"PrdName", "ProductName", Public, FillProductName},
    {"PrdVer", "ProductVersion", Public, [](Param& p) { p.AppendOrDefault(GetCurrentSystemVersion().GetText()); }},
    {"PromoOffr", "OFFERCODE", Public, [](Param& p) { p.AppendDefault(); }},
    {"PromoSrc", "SOURCECODE", Public, [](Param& p) { p.AppendDefault(); }},
    {"VxAccts", "VXAcctName", Personal, FillBankAccounts},
    {"SCMonth", "SurchargeMonth", Public, [](Param& p) { p.Append(PayrollValidator::GetSurchargeMonth()); }},
    {"ServType", "ST", Public, FillServiceType},
    {"Subtype", "Subtype", Public, [](Param& p) { p.AppendNumber(p.level.GetSubType()); }},
    {"TTSubs", "TT", Personal, [](Param& p) { p.AppendOrDefault(CTaxTableSubscriber::GetSubscriberID()); }},
    {"Track", "TRACK", Public, [](Param& p) { p.AppendOrDefault(CTrackCode::GetTrackCode()); }},
    {"TxnType", "TxnType", Public, FillTransactionType},
    {"UserName", "UserName", Public, [](Param& p) { p.Append(VXGetUserName(GetCurrentUserID())); }},
    {"ValidPwd", "ValidPwd", Public, [](Param& p) { p.Append(UserHasAPassword() ? "true" : "false"); }},
    {"EmpCount", "EmpCount", Public, FillEmployeeCount},
    {"AllowWithoutEIN", "AllowWithoutEIN", Personal, [](Param& p) { p.Append("Y"); }},
    {"MultiUserMode", "MultiUserMode", Personal, FillMultiUserMode},
    {"OwnerFirstName", "OwnerFirstName", Personal, FillOwnerName<&NameRecord::first>},
    {"OwnerLastName", "OwnerLastName", Personal, FillOwnerName<&NameRecord::last>},
};
// clang-format on

const Row* FindRow(const char* Row::*column, Util::TextView name) {
    const auto found = std::ranges::find_if(
        rows, [&](const Row& row) { return Util::CompareStrings(row.*column, name, Util::CaseIgnored) == 0; });
    return found == std::end(rows) ? nullptr : found;
}

// Returns false for a name that is not in the table.
bool Fill(Param& param, Util::TextView catalogueName) {
    const Row* row = FindRow(&Row::catalogueName, catalogueName);
    if (!row) return false;
    param.name = row->requestName;
    row->fill(param);
    return true;
}

} // namespace

std::int32_t UrlBuilder::GetRequestValueFromParam(const ServiceLevel& level, FSRequest request, NVPairs* pairs,
                                                  const char* param, char* name, char* value) {
    constexpr std::size_t bufferSize = 1000;
    if (!Log::Check(param, "param!=NULL") || !Log::Check(name, "name!=NULL") || !Log::Check(value, "value!=NULL") ||
        !Log::Check(pairs, "pairs!=NULL"))
        return 1;
    Param filled{level, request, *pairs, "", value};
    if (!Fill(filled, param)) return 0;
    std::snprintf(name, bufferSize, "%s", filled.name.c_str());
    std::snprintf(value, bufferSize, "%s", filled.value.c_str());
    return 0;
}

UrlBuilder::NVPairs UrlBuilder::GetRequestPairs(const ServiceLevel& level, FSRequest request,
                                                const CatalogueParams& params) {
    NVPairs pairs;
    for (const CatalogueParam& listed : params) {
        Param param{level, request, pairs, "", listed.value};
        Fill(param, listed.name);
    }
    return pairs;
}

bool UrlBuilder::IsPersonalIdentifiableInfo(const char* name) {
    if (!Log::Check(name, "name!=NULL")) return true;
    const Row* row = FindRow(&Row::requestName, name);
    return !row || row->privacy == Personal;
}

} // namespace EmployeeManagement

void AppendRequestParam(std::string& text, const char* name, const char* value) {
    const bool isSignature = Util::CompareStrings(name, "PinSignature") == 0;
    if (!text.empty()) text += '&';
    text += URLEncode(name, true) + "=" + (isSignature ? URLEncodeSignature(value, true) : URLEncode(value, true));
}

std::int32_t AppendRequestParam(char* text, const char* name, const char* value, std::int32_t index) {
    std::string pair;
    AppendRequestParam(pair, name, value);
    if (index != 0) pair.insert(0, 1, '&');
    if (std::strlen(text) + pair.size() <= maxRequestParamsLength) std::strcat(text, pair.c_str());
    return 0;
}
