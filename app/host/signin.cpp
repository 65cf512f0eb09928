#include "app/host/signin.h"

#include "foundation/payrollstatus.h"
#include "foundation/putils.h"
#include "host/small/cloudgate.h"

namespace host {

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
}

} // namespace host
