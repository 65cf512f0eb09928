#include "webservices/ewssoaprequests.h"

#include "foundation/payrolltracking.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/format.h"
#include "host/corekit/log.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/hostbase/states.h"
#include "host/hostbase/switches.h"
#include "host/hostshell/permissions.h"
#include "host/storehost/failedreads.h"
#include "mapping/pscprefs.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "webservices/ewsreplies.h"

namespace {

constexpr char provider[] = "Duduruzur";

// Unless a remote switch says otherwise, a realm ID that the account has is overwritten.
bool MustWriteRealm(const Util::TString& realmOfAccount) {
    const Util::TString force = KillSwitchHelper::getInstance().GetKeyValueFromIniOrDCE(provider, "ForceUpdateRealm");
    return realmOfAccount.IsEmpty() || force.IsEmpty() || force == "1";
}

struct Address {
    Util::TString line1, city, zip;
    VxEnumerations::StateType state{};

    bool HasState() const { return static_cast<std::int32_t>(state) > 0; }
    bool IsComplete() const { return !line1.IsEmpty() && !city.IsEmpty() && !zip.IsEmpty() && HasState(); }
    bool IsBlank() const { return line1.IsEmpty() && city.IsEmpty() && zip.IsEmpty() && !HasState(); }
};

} // namespace

EWSSoapRequests::EWSSoapRequests()
    : m_subscriptionType(CSubscriptionStatus::GetInstance()->GetPayrollSubscriptionType()),
      m_ddStatus(IsDirectDepositActive(true) ? "TRUE" : "FALSE") {}

bool EWSSoapRequests::CanMakeSOAPCall(const Util::TString& entryName) const {
    const PrefsTag* const prefs = PrefGetPrefHandle();
    Util::TString realm = m_realmID;
    const ReadWatch reads;
    return EWSSoapRequestsUtil::CanMakeSOAPCall(entryName) && PayrollStatus::IsUserMmaOrCAOfRealm(realm) && prefs &&
           prefs->GetIsAccntntCopy() == 0 && !reads.Failed();
}

bool EWSSoapRequests::CanUpdateRealm() const {
    return CanMakeSOAPCall(provider) && FeaturePermissionAvailable(ProgramFeature::PayrollSetup, 1, false);
}

bool EWSSoapRequests::UpdateRealmInPSP() {
    if (!CanUpdateRealm()) return false;
    SoapRequestHandler account;
    if (!GetQueryAccountDetailsFromEWS(account)) {
        Log::Trace("UpdateRealm: Got an error code:%s during GetValue of Query Account SOAP Request",
                   ews::QueryValue(account, ews::responseCode));
        return false;
    }
    const Util::TString realm = ews::QueryValue(account, ews::realmId);
    if (MustWriteRealm(realm)) {
        if (!UpdateRealm(account)) return false;
        Track("REALM_UPDATE_SUCCESS");
        return true;
    }
    if (ews::Matches(realm, m_realmID)) return true;
    Log::Trace("AutoEnableSrkRequest: Realm Id on PSP and DT is different. Aborting...");
    return false;
}

bool EWSSoapRequests::AutoEnableSrkRequest(Util::TString entryName) {
    SoapRequestHandler account;
    if (!CanMakeSOAPCall(entryName) || !GetQueryAccountDetailsFromEWS(account)) return false;
    SyncLegalAddressFromPSP(account);
    if (IsFeatureAvailable(FeatureSRK2)) return true;

    if (const Util::TString status = ews::QueryValue(account, ews::srkStatus); ews::Matches(status, "Active")) {
        Track("CREWLANE_ENABLED_ON_PSP_BUT_NOT_ON_DT");
        const bool stored = SyncSrkCloudV2Status(status, ews::QueryValue(account, ews::cloudStatus));
        Log::Trace("EnableCrewlane: SRK already active on PSP");
        return stored;
    }
    const Util::TString realm = ews::QueryValue(account, ews::realmId);
    if (MustWriteRealm(realm)) {
        if (!UpdateRealm(account)) return false;
    } else if (!ews::Matches(realm, m_realmID)) {
        Log::Trace("UpdateRealm: Realm Id on PSP and DT is different.");
        return false;
    }
    if (!AddSRKServiceAndSyncWithDT()) return false;
    Track("CREWLANE_ENABLE_SUCCESS");
    return true;
}

bool EWSSoapRequests::SyncLegalAddressFromPSP(SoapRequestHandler& queryReply) const {
    const PrefsTag* const prefs = PrefGetPrefHandle();
    if (!prefs) {
        Log::CheckFailed("hPref != NULL");
        Log::Trace("SyncLegalAddressFromPSP: could not get pref handle.");
        return false;
    }
    const ReadWatch reads;
    const Address legal{prefs->GetLegalAddr1(), prefs->GetLegalCity(), prefs->GetLegalZip(), prefs->GetLegalState()};
    if (reads.Failed()) return false; // the address would seem blank and be overwritten
    if (legal.IsComplete()) {
        Log::Trace("SyncLegalAddressFromPSP: All Legal Address fields already filled.");
        return true;
    }
    const auto part = [&](const std::string& name) {
        return ews::QueryValue(queryReply, "CompanyResponse/MailingAddress/" + name);
    };
    const Util::TString state = part("State");
    const Address mailing{part("AddressLine1"), part("City"), part("Zip"), GetStateTypeFromString(state.c_str())};
    if (!mailing.IsComplete()) {
        Track("LEGAL_ADDRESS_SYNC_FAILED_INCOMPLETE_DATA_ON_PSP");
        Log::Trace("SyncLegalAddressFromPSP: Atleast one field of Legal Address is not available on PSP.");
        return false;
    }
    if (!legal.IsBlank()) {
        Track("LEGAL_ADDRESS_SYNC_FAILED_PARTIAL_ADDRESS_FILLED");
        Log::Trace("SyncLegalAddressFromPSP: Atleast one field of Legal Address is filled.");
        return false;
    }
    SetCompanyPrefsAddress(mailing.line1.c_str(), "", mailing.city.c_str(), state.c_str(), mailing.zip.c_str(), true);
    if (!PrefsWriteAll(PrefGroupCompany)) {
        Log::Error("SyncLegalAddressFromPSP: The legal address could not be stored.");
        return false;
    }
    Log::Trace("SyncLegalAddressFromPSP: Updated Legal Address in Company from PSP.");
    Track("LEGAL_ADDRESS_SYNC_SUCCESS");
    return true;
}

void EWSSoapRequests::Track(const char* userAction) const {
    TrackingEWSSoapRequests("PLUGIN_LEARNMORE", m_realmID, userAction, "", "", "");
}

void EWSSoapRequests::TrackingEWSSoapRequests(Util::TString accessPoint, Util::TString realmId,
                                              Util::TString userAction, Util::TString, Util::TString,
                                              Util::TString) const {
    TrackAction(
        "GUIDELINE", userAction, accessPoint,
        Util::FormatText("REALM=%s;SUBSCRIPTION_TYPE=%s;DDSTATUS=%s;", realmId, m_subscriptionType, m_ddStatus));
}
