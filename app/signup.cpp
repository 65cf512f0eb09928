#include "app/signup.h"

#include "app/connection.h"
#include "app/host/host.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/wagecalc/taxtable.h"
#include "resources/forms.h"
#include "service/servicestates.h"
#include "wizards/psapply.h"

#include <iostream>

namespace {

void RequireReadyToSignUp(const std::string& company) {
    if (TaxServiceIsActive()) throw std::runtime_error("The " + company + " already has the tax service.");
    if (DirectDepositIsActive() && !TaxServiceIsPending())
        throw std::runtime_error("A company with direct deposit applies with ./run enrol tax-service " + company + ".");
    if (!IsFeatureIncluded(FeatureTFP))
        throw std::runtime_error("The plan of the " + company + " does not include the tax service. Try the cafe.");
    if (!CTaxTable::GetTaxTable()) throw std::runtime_error("There is no tax table. Run ./run get-updates first.");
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

} // namespace

int SignUpForTaxService(const Arguments& arguments) {
    if (arguments.size() > 1) throw UsageError("sign-up takes one company at most.");
    const std::string company = arguments.empty() ? "cafe" : arguments.front();
    const state::Session session(company);
    RequireReadyToSignUp(company);
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());
    DoWendraApply(ApplySignUp, true, nullptr);
    host::RunMessages();
    Terminal().CheckScript();
    if (!Terminal().HasShownForm()) {
        throw std::runtime_error("The sign-up did not start. Another user may be working with payroll; try again when "
                                 "they are done.");
    }
    if (TaxServiceIsActive()) {
        std::cout << "The tax service is active. ./run pay " << company << " sends the next payroll.\n";
        return 0;
    }
    std::cout << "The sign-up is not complete. ./run sign-up " << company << " goes on with it.\n";
    if (Terminal().HasShownPane(form::SignUp::WrongTaxesPane))
        std::cout << "First, ./run correct " << company << " books the taxes that are wrong.\n";
    return HasFailed() ? 1 : 0;
}
