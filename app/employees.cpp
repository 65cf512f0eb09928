#include "app/commands.h"

#include "app/connection.h"
#include "app/correct.h"
#include "app/host/host.h"
#include "app/show.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/listactions.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/storefailures.h"
#include "host/wagecalc/editors.h"
#include "host/wagecalc/taxtable.h"
#include "wizards/psapply.h"

#include <iostream>

namespace {

void OpenAccounts() {
    if (!CTaxTable::GetTaxTable()) throw NoTaxTable(); // the window would not open
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin()); // confirms a change
    const FailureWatch changes;
    DirectDepositWindow(0);
    host::RunMessages(); // the window is not modal, and is worked here
    if (!Terminal().HasShownForm()) throw ReadFailure("The list of employees");
    if (changes.Failed()) std::cout << "Why a change could not be saved: " << CompanyFile::LastError() << "\n";
}

} // namespace

int EditEmployees(const Arguments& arguments, const std::string& company) {
    const bool accounts = arguments == Arguments{"accounts"}, earlierPay = arguments == Arguments{"earlier-pay"};
    if (!arguments.empty() && !accounts && !earlierPay)
        throw UsageError("employees takes accounts or earlier-pay, and one company at most.");
    const state::Session session(company);
    if (accounts) OpenAccounts();
    else if (earlierPay) DoSetupYTD();
    else EdListDoEdit(GetNameListPtr(), listEditorMode);
    const ReadWatch reads;
    ShowPeople();
    if (reads.Failed()) throw ReadFailure("The list of employees");
    return 0;
}
