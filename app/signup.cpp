#include "app/signup.h"

#include "app/commands.h"
#include "app/connection.h"
#include "app/enrol.h"
#include "app/host/deposits.h"
#include "app/host/host.h"
#include "app/host/waitingpayroll.h"
#include "app/sendreport.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/small/hostinfo.h"
#include "host/wagecalc/taxtable.h"
#include "host/windows/paths.h"
#include "resources/forms.h"
#include "service/psdates.h"
#include "service/psidshared.h"
#include "service/servicestates.h"
#include "service/waitingpaychecks.h"
#include "wizards/initialsend.h"
#include "wizards/psapply.h"

#include <iostream>

namespace {

bool IsSignedUp() { return TaxServiceIsActive() && !SignUpUploadCanBeRepeated(); }

void RequireReadyToSignUp(const std::string& company) {
    if (IsSignedUp()) throw std::runtime_error("The " + company + " already has the tax service.");
    if (DirectDepositIsActive() && !TaxServiceIsPending() && !TaxServiceIsActive())
        throw std::runtime_error("A company with direct deposit applies with ./run enrol tax-service " + company + ".");
    if (!IsFeatureIncluded(FeatureTFP)) {
        throw std::runtime_error("The plan of the " + company + " does not include the tax service. Apply with " +
                                 EnrolCommand(company) + " and then " + EnrolCommand(company, "tax-service") + ".");
    }
    if (!CTaxTable::GetTaxTable())
        throw std::runtime_error("There is no tax table. Run ./run get-updates " + company + " first.");
    if (!Terminal().IsAnybodyThere()) throw std::runtime_error("The sign-up needs somebody to answer its questions.");
}

// Returns true if the run has ended at something that the user must put right.
bool HasFailed() {
    using namespace form::SignUp;
    const bool notEnrolled = Terminal().HasShownPane(ApplyPane) && !Terminal().HasShownPane(AppliedPane) &&
                             !Terminal().HasShownPane(AppliedWithPatchPane);
    return notEnrolled || Terminal().HasShownPane(WrongTaxesPane) || Terminal().HasShownPane(DifferencesFoundPane) ||
           Terminal().HasShownPane(NotSentPane);
}

// The wizard does not report on the backup that it offers after an exchange.
void PrintBackup(const std::string& company) {
    using namespace form::SignUp;
    const auto shown = [](std::int16_t pane) { return Terminal().HasShownPane(pane); };
    if (!shown(AppliedPane) && !shown(AppliedWithPatchPane) && !shown(SentPane)) return;
    const std::vector<std::string> backups = CreatedBackups();
    if (backups.empty())
        std::cout << "No backup was made. ./run command backuponly_wizard " << company << " makes one.\n";
    else std::cout << "The company file is backed up as " << NativePath(backups.back().c_str()).string() << "\n";
}

} // namespace

bool MustSignUpFirst() {
    // With a verified bank account, the sign-up itself first demands that the paychecks and voids that wait are sent.
    const auto mustSend = [] {
        return PSTestServiceStatus(PSDirectDeposit, PSServiceActiveOrVerified) &&
               (ExistPaychecksToSend() || host::VoidsOfSentPaychecksWait());
    };
    return TaxServiceIsPending() && DirectDepositIsPending() && IsFeatureIncluded(FeatureTFP) && !mustSend();
}

bool DepositsWaitForSignUp(const std::string& company) {
    if (!MustSignUpFirst()) return false;
    const host::WaitingDeposits waiting = host::ReadWaitingDeposits();
    if (waiting.toPay.empty() && waiting.toStop.empty()) return false;
    // A sign-up that has begun keeps the page from confirming the bank account until it is confirmed for the taxes.
    const bool isVerified = PSTestServiceStatus(PSTaxService, PSServiceVerified);
    std::cout << "The sign-up for the tax service pays and stops no deposits. Make direct deposit active before it: "
              << (isVerified ? "" : EnrolCommand(company, "tax-service") + " and then ") << EnrolCommand(company)
              << "\n";
    return true;
}

bool WaitsForSignUp(const std::string& company) {
    if (!MustSignUpFirst()) return false;
    if (!DepositsWaitForSignUp(company))
        std::cout << "No payroll can be sent before the sign-up is complete: ./run sign-up " << company << "\n";
    return true;
}

void ReportPendingTaxService(const std::string& company) {
    if (!TaxServiceIsPending()) return;
    std::cout << "\nThe tax service is not active yet, so the company itself must pay and file its payroll taxes, "
                 "unless the service has withdrawn them before. ";
    if (!WaitsForSignUp(company)) std::cout << EnrolCommand(company, "tax-service") << " goes on with it.\n";
    if (OtherCopyHasNewerPaychecks()) {
        std::cout
            << "Another copy of this company file has newer paychecks. If this one is a restored backup, first get "
               "its present status: ./run update "
            << company << "\n";
    }
}

int SignUpForTaxService(const Arguments&, const std::string& company) {
    // This comes before the company is opened, so that a sign-up that had to wait sees what the other one did.
    const state::PathLock turn(state::Folder() + "/signup.lock", state::PathLock::Mode::Exclusive,
                               "Another sign-up is running. This one waits for its end.\n");
    const state::Session session(company);
    RequireReadableService();
    RequireReadyToSignUp(company);
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());
    const host::WaitingDeposits waiting = host::ReadWaitingDeposits();
    DoWendraApply(ApplySignUp, true, nullptr);
    host::RunMessages();
    Terminal().CheckScript();
    if (!Terminal().HasShownForm()) {
        throw std::runtime_error("The sign-up did not start. Another user may be working with payroll; try again when "
                                 "they are done.");
    }
    PrintBackup(company);
    if (NoServiceIsInUse()) PrintWaitingDeposits(waiting); // a withdrawal of the application has cleared their marks
    if (IsSignedUp()) {
        std::cout << "The tax service is active. ";
        if (GetOnTaxServiceDate() > GetSystemDate()) PrintWhoPaysTaxes();
        else std::cout << "./run pay " << company << " sends the next payroll.\n";
        return 0;
    }
    std::cout << "The sign-up is not complete. ./run sign-up " << company << " goes on with it.\n";
    if (Terminal().HasShownPane(form::SignUp::WrongTaxesPane))
        std::cout << "First, ./run correct " << company << " books the taxes that are wrong.\n";
    if (MustSignUpFirst() && Terminal().HasShownPane(form::SignUp::FinishPayrollPane)) {
        std::cout << "No payroll can be written before that. If one is still to be paid, answer Yes all the same: "
                  << "./run pay " << company << " pays it afterwards.\n";
    }
    return HasFailed() ? 1 : 0;
}
