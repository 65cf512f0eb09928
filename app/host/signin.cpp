#include "app/host/signin.h"

#include "app/host/failures.h"
#include "host/corekit/remoteconfig.h"
#include "host/filingbridge/subscriptionstatus.h"
#include "host/small/cloudgate.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/filemgr.h"
#include "service/hcmhelper.h"
#include "service/payrollstatus.h"
#include "service/putils.h"

namespace host {

void JoinCloud(const std::string& entryName) {
    const ReadWatch reads;
    const std::string userId = GetPsid();
    const bool hasRealm = !PayrollStatus::GetRealmID().IsEmpty();
    if (reads.Failed()) throw ReadFailure("The company's realm ID");
    if (!hasRealm) DBMgr::SetRealmId("9130" + userId);
    CSubscriptionStatus& subscription = *CSubscriptionStatus::GetInstance();
    subscription.Set(subscription.GetPayrollSubscriptionType(), userId);
    FileSystem::SetRemoteValue({"PayrollAutoEnableCrewlane", "Enabled"}, "1");
    FileSystem::SetRemoteValue({"PayrollAutoEnableCrewlane", entryName}, "1");
    FileSystem::SetRemoteValue({"Duduruzur", "ForceUpdateRealm"}, "0"); // another realm's account is left alone
}

void SignIn(const std::string& header) {
    SignedInUser& user = CloudGate::User();
    user = {};
    user.userId = "rosa.albers";
    user.header = header;
    user.companyId = GetPsid().str();
    if (const std::string realm = PayrollStatus::GetRealmID(); !realm.empty()) {
        user.roles[realm] = RealmMember | RealmCompanyAdmin | RealmMasterAdmin;
    }
    CloudGate::Register();
    HcmHelper::SetUserLoggedIntoKYB(true);
}

} // namespace host
