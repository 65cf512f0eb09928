// Shows a company as its owner would want to see it: who works there, what is paid, the last payroll.
#include "app/show.h"

#include "app/commands.h"
#include "app/host/paycheckquery.h"
#include "app/host/paydates.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/payitem.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "host/windows/results.h"

#include <cstdio>
#include <iostream>
#include <map>

namespace {

std::string Standing(const CPayrollEmployee& employee) {
    const DateType32 lastDay = employee.GetReleaseDate();
    if (VXPEmpHasBeenReleased(employee))
        return (lastDay < GetSystemDate() ? "left " : "leaves ") + DateToString(lastDay, FourDigitYear).str();
    return employee.GetIsHidden() ? "inactive" : "active";
}

const char* KindOf(const CCPayItem& item) {
    constexpr const char* kinds[] = {
        "salary",      "hourly wage",       "commission", "addition",     "deduction", "company's part",
        "federal tax", "state withholding", "disability", "unemployment", "local tax", "direct deposit",
        "bonus"};
    const std::int16_t type = item.GetPayItemType();
    return type >= 0 && type < std::ssize(kinds) ? kinds[type] : "";
}

void ShowItems() {
    std::cout << "\nPayroll items\n";
    for (const CCPayItem& item : Records<CCPayItem>(AllRecordsView, HideInactive)) {
        std::printf("  %-32s %-18s %s\n", item.GetName().c_str(), KindOf(item),
                    item.GetDefaultAmount().IsNonZero() ? Money2Str(item.GetDefaultAmount()).c_str() : "");
    }
}

// What each person gets: by check the amount of the check, by direct deposit what goes to the bank.
void ShowLastPayroll() {
    const DateType32 date = host::NewestPayDate();
    if (date.IsZero()) {
        std::cout << "\nNobody has been paid yet.\n";
        return;
    }
    std::cout << "\nPayroll of " << DateToString(date, FourDigitYear).str() << "\n";
    DQEWrapper query = DQE::Select(
        {RowKind::PaycheckLines}, {Col::Employee, Col::PayItem, Col::Amount, Col::AmountState, Col::CompanyPaidHalf});
    query.SetStatement(Col::Date, SelectOp::Equal, date);
    const std::int32_t deposit = CCPayItem().FindSpecialPayItem(DirectDeposit).GetRecNum();
    std::map<std::int32_t, std::pair<BalType, BalType>> people; // net pay, of it by direct deposit
    for (bool more = rows::Run(query); more; more = query.Next()) {
        if (query.GetInt(4) != NotCompanyPaid) continue;
        auto& [net, paid] = people[query.GetListElementIDType(0)];
        const BalType amount = query.GetBalType(2, 3);
        if (query.GetInt(1) == deposit) BalSubtractPtr(&paid, &amount);
        else BalAddPtr(&net, &amount);
    }
    BalType total;
    for (const auto& [record, pay] : people) {
        std::printf("  %-24s %12s  %s\n", CPayrollEmployee(record).GetName().c_str(), Money2Str(pay.first).c_str(),
                    pay.second.IsNonZero() ? "direct deposit" : "check");
        BalAddPtr(&total, &pay.first);
    }
    std::printf("  %-24s %12s\n", "together", Money2Str(total).c_str());
}

} // namespace

void ShowPeople() {
    std::cout << "\nPeople\n";
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        std::printf("  %-24s %-18s %s\n", employee.GetName().c_str(), Standing(employee).c_str(),
                    employee.GetNumDirDep() > 0 ? "direct deposit" : "check");
    }
}

void ServeEmployeesCommand(const std::string& company) {
    SetHostCommand("vxw:employee_domain", [company](const CArguments&, const VXCommandMap*) {
        Terminal().EndLine();
        ShowPeople();
        std::cout << "\n./run pay " << company << " writes their next payroll.\n";
        return S_OK;
    });
}

int ShowCompany(const Arguments&, const std::string& company) {
    const state::Session session(company);
    const ReadWatch reads;
    std::cout << PrefGetPrefHandle()->GetCompanyName().str() << "\n";
    ShowPeople();
    ShowItems();
    ShowLastPayroll();
    if (reads.Failed()) throw ReadFailure("Part of this company");
    return 0;
}
