#include "app/employees.h"

#include "app/connection.h"
#include "app/correct.h"
#include "app/host/host.h"
#include "app/show.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/listactions.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/editors.h"
#include "host/wagecalc/taxtable.h"
#include "wizards/psapply.h"

namespace {

void OpenAccounts() {
    if (!CTaxTable::GetTaxTable()) throw NoTaxTable(); // the window would not open
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin()); // confirms a change
    DirectDepositWindow(0);
    host::RunMessages(); // the window is not modal, and is worked here
    if (!Terminal().HasShownForm()) throw ReadFailure("The list of employees");
}

} // namespace

int EditEmployees(const Arguments& arguments) {
    const std::string window = arguments.empty() ? "" : arguments.front();
    const bool accounts = window == "accounts", earlierPay = window == "earlier-pay";
    const Arguments company(arguments.begin() + (accounts || earlierPay ? 1 : 0), arguments.end());
    if (company.size() > 1) throw UsageError("employees takes accounts or earlier-pay, and one company at most.");
    const state::Session session(company.empty() ? "bakery" : company.front());
    if (accounts) OpenAccounts();
    else if (earlierPay) DoSetupYTD();
    else EdListDoEdit(GetNameListPtr(), listEditorMode);
    const ReadWatch reads;
    ShowPeople();
    if (reads.Failed()) throw ReadFailure("The list of employees");
    return 0;
}
