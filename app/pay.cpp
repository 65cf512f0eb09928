// A new payroll, written as the application writes one: everybody who was paid last time and still works here gets a
// paycheck. It then goes to the payroll service alone.
#include "app/commands.h"
#include "app/connection.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "app/latepayroll.h"
#include "app/paydates.h"
#include "app/send.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/hostbase/query.h"
#include "host/postings/paycheck.h"
#include "host/wagecalc/employee.h"

#include <cstdio>
#include <iostream>

namespace {

constexpr std::uint32_t paychecks = 253;
constexpr ColumnId date(paychecks * 65536 + 1784);
constexpr ColumnId transaction(paychecks * 65536 + 1786);
constexpr ColumnId isVoid(paychecks * 65536 + 884);

std::vector<std::uint32_t> PaychecksOf(DateType32 day) {
    DQEWrapper query;
    query.SetTrans(paychecks);
    query.SetSelect(transaction);
    query.SetStatement(date, SelectOp::Equal, day);
    query.SetStatement(isVoid, SelectOp::Equal, false);
    if (!query.DoQuery().Succeeded()) throw std::runtime_error("The last payroll could not be read.");
    std::vector<std::uint32_t> found;
    for (bool row = query.First(); row; row = query.Next()) found.push_back(query.GetTransPtrType(0));
    return found;
}

bool StillWorks(const CPayrollEmployee& employee) {
    return employee.IsValid() && !employee.GetIsHidden() && !VXPEmpHasBeenReleased(employee);
}

// False = this one could not be written; the reason has been told.
bool Pay(std::uint32_t last, DateType32 day) {
    const std::unique_ptr<CPaycheck> paycheck = host::CopyPaycheck(last);
    if (!paycheck) {
        std::printf("  The last paycheck of one employee could not be read.\n");
        return false;
    }
    const CPayrollEmployee employee(paycheck->GetPayee());
    if (!StillWorks(employee)) return true;
    const std::int32_t days = DateMinusDate(day, paycheck->GetDate());
    paycheck->SetDate(day);
    paycheck->SetPayPeriodBegin(DateAdd(paycheck->GetPayPeriodBegin(), days));
    paycheck->SetPayPeriodEnd(DateAdd(paycheck->GetPayPeriodEnd(), days));
    const host::EditResult saved = host::SaveTransaction(*paycheck);
    const char* const written = saved.marked ? "written" : "written, but the payroll service may not hear of it";
    std::printf("  %-24s %s\n", employee.GetName().c_str(), saved ? written : saved.reason.c_str());
    return static_cast<bool>(saved);
}

}

int WritePayroll(const Words& arguments) {
    if (arguments.size() > 1) throw UsageError("pay takes one company at most.");
    const state::Session session(arguments.empty() ? "bakery" : arguments.front());
    const Connection connection;
    Terminal().AnswerAlone(Connection::Pin());

    if (!RenewLatePayroll()) return 1;
    const DateType32 day = NextPayDate();
    std::cout << "Payroll of " << DateToString(day, 2).str() << "\n";
    bool good = true;
    for (const std::uint32_t paycheck : PaychecksOf(NewestPayDate())) good = Pay(paycheck, day) && good;
    host::PaychecksWereMade();
    host::RunMessages();
    std::cout << "\n";
    return good ? SendWaiting(connection) : 1;
}
