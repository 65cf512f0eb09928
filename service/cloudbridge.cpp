// The members of PayrollStatus that identify the signed-in user and the company.
#include "service/cloudbridge.h"

#include "host/corekit/log.h"
#include "host/storehost/filemgr.h"
#include "host/windows/machine.h"
#include "host/windows/paths.h"
#include "service/payrollstatus.h"
#include "sync/nonddhelper.h"

#include <exception>
#include <string>

Util::TString PayrollStatus::GetCompanyPSID() {
    Util::TString id;
    try {
        CallBridge<const char*()>("GetPSID", [&](const auto& entry) { id = entry(); });
    } catch (...) {
        Log::Error("GetCompanyPSID: Failed to get PsId. GetLastError - %d", GetLastError());
    }
    return id;
}

Util::TString PayrollStatus::GetOAuth2HeaderString() {
    std::string header;
    try {
        CallBridge<std::string(const char*, bool)>(
            "GetOAuth2Header", [&](const auto& entry) { header = entry(nullptr, false); });
    } catch (const std::exception& error) {
        Log::Error("GetOAuth2Header::Exception while getting the OAuth2 header. Exception: %s", error.what());
    }
    header.erase(header.find_last_not_of("\r\n") + 1); // the bridge may append a line end
    return header;
}

bool PayrollStatus::RefreshOAuth2Header() {
    bool refreshed = false;
    try {
        CallBridge<bool()>("RefreshOAuth2Header", [&](const auto& entry) { refreshed = entry(); });
    } catch (const std::exception& error) {
        Log::Error("RefreshOAuth2Header: Error while refreshing OAuth2 token. Exception: %s", error.what());
    }
    return refreshed;
}

bool PayrollStatus::IsUserMmaOrCAOfRealm(Util::TString& realmId) {
    try {
        return HasRealmRole("IsUserAdminOfRealm", realmId);
    } catch (const std::exception& error) {
        Log::Error("IsUserMmaOrCAOfRealm: Error while calling IsUserMmaOrCAOfRealm. Exception: %s", error.what());
    }
    return false;
}

bool PayrollStatus::CheckIfPayrollKYBMFAIsEnabled() {
    if (!InternetGetConnectedState()) return false;
    bool enabled = false;
    try {
        CallBridge<bool()>("CheckIfPayrollKYBMFAIsEnabled", [&](const auto& entry) { enabled = entry(); });
    } catch (...) {
        Log::Error("CheckIfPayrollKYBMFAIsEnabled: Error occured in function.");
    }
    return enabled;
}

Util::TString PayrollStatus::GetRealmID() {
    Util::TString realm;
    if (DBMgr::IDBFileMgr* file = DBMgr::DBManager::GetActiveFileMgr()) file->GetRealmId(realm);
    return realm;
}

Util::TString PayrollStatus::GetOAuth2OfxTagValue(PayrollServiceTransferType type) {
    const bool eligible = NonDDHelper::GetInstance().GetNonDDEligibilityStatus();
    return eligible && type == DirectDepositTransfer ? "Payroll" : "";
}
