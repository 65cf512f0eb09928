// A new payroll, written as the application writes one: everybody who was paid before and still works here gets a
// paycheck for the next pay period. It is written whole or not at all, and only when no other payroll waits.
#include "app/pay.h"

#include "app/commands.h"
#include "app/connection.h"
#include "app/deposits.h"
#include "app/enrol.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "app/paycheckquery.h"
#include "app/paydates.h"
#include "app/send.h"
#include "app/signup.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "foundation/waitingpaychecks.h"
#include "host/postings/paycheck.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "rules/workerscompmanager.h"
#include "service/servicestates.h"

#include <cstdio>
#include <iostream>
#include <set>

namespace {

struct Written {
    std::string employee;
    const char* remark = "";
    bool marked = true;
};

[[noreturn]] void Fail(const std::string& reason) {
    throw std::runtime_error(reason + "\nNo paycheck was written. Run this step again when that is fixed.");
}

[[noreturn]] void FailToWrite() { Fail("The company file could not be written. " + CompanyFile::LastError()); }

// Returns each employee's last paycheck that is not void. It is chosen by pay period, since a late payroll may have
// been recreated with a new date.
std::vector<std::uint32_t> LastPaychecks() {
    DQEWrapper query = rows::Select(RowKind::Paychecks, {Col::Transaction, Col::Employee, Col::PayPeriodEnd});
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    query.SetSorting(Col::PayPeriodEnd, DQE::Descending);
    query.SetSorting(Col::Transaction, DQE::Ascending);
    std::set<std::int32_t> employees;
    std::vector<std::uint32_t> found;
    for (bool row = rows::Run(query); row; row = query.Next()) {
        if (employees.insert(query.GetInt(1)).second) found.push_back(query.GetTransPtrType(0));
    }
    return found;
}

void MoveToPeriodAfter(CPaycheck& paycheck, DateType32 end) {
    const std::int32_t days = DateMinusDate(paycheck.GetPayPeriodEnd(), paycheck.GetPayPeriodBegin()) + 1;
    paycheck.SetPayPeriodBegin(IncDate(end));
    paycheck.SetPayPeriodEnd(DateAdd(end, days));
}

void Pay(const std::string& company, std::uint32_t last, const host::CheckedPayDate& day, DateType32 paidUntil,
         std::vector<Written>& payroll) {
    const std::unique_ptr<CPaycheck> paycheck = host::CopyPaycheck(last);
    if (!paycheck) Fail("The last paycheck of an employee could not be read.");
    const CPayrollEmployee employee(paycheck->GetPayee());
    if (!employee.IsValid()) Fail("An employee could not be read.");
    if (employee.GetIsHidden() || VXPEmpHasBeenReleased(employee)) return;
    MoveToPeriodAfter(*paycheck, paidUntil);
    const bool hasDeposit = paycheck->GetNumPayLines(CPaycheck::depositLines) > 0;
    if (hasDeposit && DirectDepositIsPending() && !AnyServiceIsActive()) { // it would not be marked to be sent
        Fail("Direct deposit is not active yet, so nobody would pay the deposits. Confirm the bank account first: " +
             EnrolCommand(company));
    }
    const bool checkForDeposit = hasDeposit && !DirectDepositIsInUse();
    const char* remark = checkForDeposit ? " as a check, since direct deposit has ended" : "";
    if (!hasDeposit && employee.GetUseDirDep()) remark = " as a check, like the last one";
    host::EditResult saved = host::SaveWithNewTaxes(*paycheck, day);
    if (saved && checkForDeposit) saved = PayByCheck(paycheck->GetRecNum());
    if (!saved) Fail("The paycheck of " + employee.GetName().str() + " could not be saved. " + saved.reason);
    payroll.push_back({employee.GetName().str(), remark, saved.marked});
}

void WritePaychecks(const std::string& company) {
    AgreeToNewQuarter();
    const host::CheckedPayDate day(NextPayDate()); // other users can write while the user is asked
    const std::string dayText = DateToString(day.Date(), FourDigitYear).str();
    Terminal().CheckScript();
    if (!day.Result()) Fail("The payroll cannot be dated " + dayText + ". " + day.Result().reason);
    RollbackOnExit whole;
    if (!whole) FailToWrite();
    const std::vector<UnpaidDeposit> unpaid = UnpaidDeposits();
    for (const UnpaidDeposit& deposit : unpaid) {
        if (const host::EditResult saved = PayByCheck(deposit.paycheck); !saved) {
            Fail("The check in place of the deposit of " + deposit.employee + " could not be saved. " + saved.reason);
        }
    }
    if (NextPayDate() != day.Date()) Fail("Another user has changed the payroll meanwhile.");
    const DateType32 paidUntil = NewestPayPeriodEnd();
    std::vector<Written> payroll;
    for (const std::uint32_t last : LastPaychecks()) Pay(company, last, day, paidUntil, payroll);
    if (!whole.Commit()) FailToWrite();

    if (!unpaid.empty()) {
        std::cout << "Checks in place of the direct deposits that were not paid; print them and hand them out\n";
        ShowDeposits(unpaid);
        std::cout << "\n";
    }
    std::cout << "Payroll of " << dayText << "\n";
    for (const Written& written : payroll) {
        std::printf("  %-24s written%s%s\n", written.employee.c_str(), written.remark,
                    written.marked ? "" : ", but the payroll service may not receive it");
    }
    std::cout << "\n";
}

} // namespace

int WritePayroll(const Arguments& arguments) {
    if (arguments.size() > 1) throw UsageError("pay takes one company at most.");
    const std::string company = arguments.empty() ? "bakery" : arguments.front();
    const state::Session session(company);
    RequireEnrolment(company); // the copies would be checks, and so would every later payroll
    if (WaitsForSignUp(company)) return 1;
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());

    if (!SendEarlierPayroll()) {
        std::cout << "No new payroll was written.\n";
        return 1;
    }
    WorkersCompManager::GetInstance()->CheckWCSetup(); // the payroll follows, whether the wizard was run or not
    Terminal().CheckScript();
    WritePaychecks(company);
    host::PaychecksWereMade();
    host::RunMessages();
    const int result = SendWaiting(connection, company);
    if (result != 0 && (UploadsInBackground() || ExistPaychecksToSend())) {
        std::cout << "The new payroll is saved. ./run send " << company << " sends it; pay would add another one.\n";
    }
    return result;
}
