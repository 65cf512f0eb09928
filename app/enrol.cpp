#include "app/enrol.h"

#include "app/commands.h"
#include "app/connection.h"
#include "app/format.h"
#include "app/host/host.h"
#include "app/host/newpayroll.h"
#include "app/host/paydates.h"
#include "app/signup.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "service/enrolment.h"
#include "service/flexsubs.h"
#include "service/fsfeatures.h"
#include "service/servicelevel.h"
#include "service/servicestates.h"
#include "service/validate.h"

#include <algorithm>
#include <iostream>
#include <span>

namespace {

using terminal::PageEnd;

struct Enrolment {
    const char* name;
    const char* label;
    FSFeature feature;
    bool (*open)();
};

constexpr Enrolment enrolments[] = {
    {"direct-deposit", "Direct deposit", FeatureDD, [] { return DoDDActivate() != 0; }},
    {"vendors", "Direct deposit for vendors", FeatureDD4V, [] { return DoDD4VendorsActivation("VendorMenu") != 0; }},
    {"tax-service", "The tax service", FeatureTFP, [] { return DoTaxServiceActivate() != 0; }},
};

struct AccountPage {
    const char* name;
    bool resetsPin; // the others are only read
    bool (*open)();
};

constexpr AccountPage accountPages[] = {
    {"reset-pin", true, DoResetPin},
    {"payroll", false, DoViewPayroll},
    {"deposits", false, [] { return DoViewDdStatus(host::NewestPayDate()); }},
};

// Returns the row that the argument names.
template <class Row>
const Row& Chosen(const std::string& step, std::span<const Row> rows, const Arguments& arguments) {
    std::string names;
    for (const Row& row : rows) {
        if (arguments == Arguments{row.name}) return row;
        names += (names.empty() ? "" : ", ") + std::string(row.name);
    }
    throw UsageError(step + " takes one of " + names + ", and one company at most.");
}

// Returns whether the page handed data back.
bool Open(bool (*open)()) {
    const bool handedBack = open();
    host::RunMessages(); // a local page is shown from there
    Terminal().CheckScript();
    return handedBack;
}

void PrintWhyNothingCameBack() {
    switch (Terminal().LastPageEnd()) {
    case PageEnd::NotOpened: std::cout << "The payroll service's page could not be opened for this company.\n"; break;
    case PageEnd::Failed:
        std::cout << "No answer of the payroll service was stored. Run this step again; nothing is done twice.\n";
        break;
    case PageEnd::ClosedByUser:
        std::cout << "The page was closed, so nothing has changed.\n";
        if (!Terminal().IsAnybodyThere()) std::cout << "The input lines \"page\" and \"1\" follow its first link.\n";
        break;
    case PageEnd::ClosedByOwner:
        const std::string& why = CompanyFile::LastError();
        std::cout << "The payroll service's answer could not be stored in the company file. "
                  << (why.empty() ? "Another user may be changing the company's services." : why)
                  << " Run this step again; nothing is done twice.\n";
        break;
    }
}

void PrintNextStep(FSFeature feature, std::int32_t before, std::int32_t status, const std::string& company) {
    if ((before == status || status == ESG_FS_VERIFIED) && DepositsWaitForSignUp(company)) return;
    if (status == ESG_FS_APPLIED_FOR && before == status && MustSignUpFirst()) {
        std::cout << "The sign-up for the tax service activates it: ./run sign-up " << company << "\n";
    } else if (status == ESG_FS_APPLIED_FOR) {
        std::cout << "Run this step again to confirm the bank account.\n";
    } else if (feature == FeatureDD && status == ESG_FS_ACTIVE) {
        if (host::AnyoneUsesDirectDeposit()) std::cout << "./run pay " << company << " sends deposits.";
        else
            std::cout << "No employee is set up for direct deposit, so ./run pay " << company
                      << " still writes checks.";
        if (!TaxServiceIsActive())
            std::cout << " " << EnrolCommand(company, "tax-service") << " applies for the tax service.";
        std::cout << "\n";
    } else if (feature == FeatureTFP && status == ESG_FS_VERIFIED) {
        std::cout << "It becomes active with the first upload of this year's payroll:\n"
                     "./run command send_payroll_balance_file earlySignup=false fileThisQtr=true initialDate="
                  << DayText(GetSystemDate()) << " " << company << "\n";
        std::cout << "On another day, first run this step again: it prints the command with that day's date.\n";
        std::cout << "The taxes of the paychecks in that upload are yours to pay, also for those that are dated after "
                     "today, unless the payroll service has withdrawn them before.\n";
    }
}

// Prints why the company cannot enrol yet, if that is so.
bool LacksDirectDeposit(const Enrolment& enrolment, const std::string& company) {
    const bool hasBegun = enrolment.feature == FeatureTFP && TaxServiceIsInUse(); // and goes on without deposits
    const bool lacks =
        enrolment.feature != FeatureDD && (WhatClassicService() < 0 || (!IsDirectDepositActive(false) && !hasBegun));
    if (lacks) std::cout << "Direct deposit comes first: " << EnrolCommand(company) << "\n";
    return lacks;
}

// A company that has left its service still has a user ID.
bool IsEnrolled() { return WhatClassicService() >= 0 && HasPSUserID(); }

} // namespace

void RequireReadableService() {
    const ReadWatch reads;
    WhatClassicService();
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
}

std::string EnrolCommand(const std::string& company, const char* service) {
    return std::string("./run enrol ") + service + " " + company;
}

void RequireEnrolment(const std::string& company) {
    const ReadWatch reads;
    if (IsEnrolled()) return;
    const bool hasPlan = WhatClassicService() >= 0;
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    if (hasPlan) throw std::runtime_error("The company has not signed up yet. Do that first: ./run sign-up " + company);
    throw std::runtime_error("The company has no payroll service. Enrol it first: " + EnrolCommand(company));
}

int Enrol(const Arguments& arguments, const std::string& company) {
    const Enrolment& enrolment = Chosen<Enrolment>("enrol", enrolments, arguments);
    const state::Session session(company);
    RequireReadableService();
    const std::int32_t before = GetFeatureActivationStatus(enrolment.feature);
    const Connection connection;
    const bool onlyWaits = enrolment.feature == FeatureTFP && before == ESG_FS_VERIFIED; // a local page says so

    const bool handedBack = Open(enrolment.open);
    const std::int32_t now = GetFeatureActivationStatus(enrolment.feature);
    const bool lacks = (!handedBack || now == before) && LacksDirectDeposit(enrolment, company);
    const bool done = !lacks && (handedBack || (onlyWaits && Terminal().LastPageEnd() == PageEnd::ClosedByUser));
    if (!done && !lacks) PrintWhyNothingCameBack();
    std::cout << enrolment.label << (now == before ? " is still " : " is now ") << GetFeatureStatusText(now) << ".\n";
    // The page may ask for an update, or show another status than the company file has.
    if (now == before && !lacks && !onlyWaits && IsEnrolled())
        std::cout << "./run update " << company
                  << " gets the present status of direct deposit and of the tax service.\n";
    if (done) PrintNextStep(enrolment.feature, before, now, company);
    return done ? 0 : 1;
}

int OpenAccountPage(const Arguments& arguments, const std::string& company) {
    const AccountPage& page = Chosen<AccountPage>("page", accountPages, arguments);
    const state::Session session(company);
    if (!HasPSUserID()) RequireEnrolment(company); // the account outlives the service
    const Connection connection;
    const bool handedBack = Open(page.open);
    if (!handedBack && (page.resetsPin || Terminal().LastPageEnd() != PageEnd::ClosedByUser)) {
        PrintWhyNothingCameBack();
        return 1;
    }
    if (page.resetsPin) {
        std::cout << "The PIN is reset, and the next sign-on sets the new one. send and pay use the PIN in "
                  << Connection::PinPath() << ".\n";
    }
    return 0;
}
