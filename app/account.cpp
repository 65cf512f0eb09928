#include "app/commands.h"

#include "app/connection.h"
#include "app/host/signin.h"
#include "app/state.h"
#include "host/hostshell/application.h"
#include "host/storehost/failedreads.h"
#include "service/crewlanehelper.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/payrollstatus.h"
#include "webservices/enablesrkviasoaprequest.h"
#include "webservices/ewssoaprequests.h"

#include <iostream>

namespace {

constexpr char entryName[] = "AccountStep";

// Returns why the library would not switch paystubs online on; "" if nothing is in the way.
std::string Obstacle(const std::string& company) {
    if (!IsDirectDepositActive(true)) return "the company has not applied for direct deposit.";
    if (MultiUserMode()) return "another user has the company open.";
    if (!IsFeatureAvailable(FeatureSRK2) && CrewlaneHelper::IsCompanyAutoEnabledForSRK() &&
        !EnableSrkViaSoapRequest::IsSrkStatusMissing())
        return "this step does that only once for a company. They are off again, for instance because its payroll "
               "service had ended. To switch them on, also for people who are paid by check:\n"
               "./run feature CLOUD2 ACTIVE " +
               company + "\n./run feature SRK2 ACTIVE " + company;
    return "";
}

int Fail(const std::string& what) {
    std::cout << what << " The log is " << state::Folder() << "/payroll.log.\n";
    return 1;
}

} // namespace

int SetUpAccount(const Arguments&, const std::string& company) {
    const state::Session session(company);
    const ReadWatch reads;
    const std::string obstacle = Obstacle(company);
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    if (!obstacle.empty()) {
        std::cout << "Paystubs online cannot be switched on: " << obstacle << "\n";
        return 1;
    }
    host::JoinCloud(entryName);
    const Connection connection;

    if (!EWSSoapRequests().UpdateRealmInPSP()) {
        return Fail("The payroll service did not take the company's realm ID: it could not be reached, refused the "
                    "request, or knows the company under another realm.");
    }
    std::cout << "The payroll service has the company's realm ID, " << PayrollStatus::GetRealmID().str() << ".\n";
    if (IsFeatureAvailable(FeatureSRK2)) {
        std::cout << "Paystubs online are on already. Nothing was added.\n";
        return 0;
    }
    // The result is false also when the service was active at the provider and has only been stored here.
    EnableSrkViaSoapRequest().AutoEnableSrkRequest(entryName);
    if (!IsFeatureAvailable(FeatureSRK2)) {
        return Fail(
            "Paystubs online were not switched on. The payroll service may lack the company's PIN: ./run update " +
            company + " sets it. Type the one in " + Connection::PinPath() + " there, then try again.");
    }
    std::cout << "Paystubs online are switched on.\n";
    return 0;
}
