// The checkup's wizard names no employee and no amount, so the differences come from a second verification.
#include "app/commands.h"

#include "app/correct.h"
#include "app/enrol.h"
#include "app/host/host.h"
#include "app/host/paycheckquery.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/payitem.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "resources/forms.h"
#include "service/psdates.h"
#include "wizards/paydiag.h"
#include "wizards/verifcallbacks.h"

#include <cstdio>
#include <iostream>
#include <memory>

namespace {

constexpr std::int32_t quarters = 4;

struct Difference {
    std::string employee;
    std::int32_t quarter = 0; // from 0
    std::string item;
    BalType recorded, expected;
};

std::runtime_error DidNotStart() {
    return std::runtime_error("The checkup did not start. Another user may be working with payroll; try again when "
                              "they are done.");
}

// Returns false if the user left before the taxes were checked.
bool ShowWizard() {
    DoPayrollDiagnostic(false);
    host::RunMessages();
    Terminal().CheckScript();
    if (!Terminal().HasShownForm()) throw DidNotStart();
    return Terminal().HasShownPane(form::Checkup::OutcomePane);
}

void AddDifferences(void* results, std::int32_t employee, std::int32_t quarter, std::vector<Difference>& differences) {
    char employeeName[verifNameSize] = "", itemName[verifNameSize] = "";
    VerifGetEmpName(results, employee, employeeName);
    for (std::int32_t item = 0; item < VerifGetNumOfPIForEe(results, employee); ++item) {
        if (!VerifIsPIProblemForQtr(results, employee, item, quarter)) continue;
        BalType tax, expectedTax, wageBase, expectedWageBase;
        VerifGetAmountsForQtr(results, employee, item, &tax, &expectedTax, &wageBase, &expectedWageBase, quarter);
        VerifGetPIName(results, employee, item, itemName);
        differences.push_back({employeeName, quarter, itemName, tax, expectedTax});
    }
}

using Results = std::unique_ptr<void, decltype(&VerifTerminate)>;

Results VerifyByQuarter() {
    const ReadWatch reads;
    Results results(VerifInit(true, 0), VerifTerminate);
    Terminal().EndLine();
    if (reads.Failed()) throw ReadFailure("This year's payroll");
    if (!results) throw DidNotStart();
    return results;
}

std::vector<Difference> DifferencesIn(const Results& results) {
    std::vector<Difference> differences;
    for (std::int32_t employee = 0; employee < VerifGetNumOfEmployees(results.get()); ++employee) {
        for (std::int32_t quarter = 0; quarter < quarters; ++quarter)
            AddDifferences(results.get(), employee, quarter, differences);
    }
    return differences;
}

void PrintDifferences(const std::vector<Difference>& differences) {
    constexpr char row[] = "  %-9s %-29s %12s %12s %12s\n";
    const std::string* employee = nullptr;
    for (const Difference& one : differences) {
        if (!employee || *employee != one.employee) {
            std::printf("\n%s\n", one.employee.c_str());
            std::printf(row, "quarter", "tax", "recorded", "expected", "missing");
        }
        employee = &one.employee;
        std::printf(row, std::to_string(one.quarter + 1).c_str(), one.item.c_str(), Money2Str(one.recorded).c_str(),
                    Money2Str(one.expected).c_str(), Money2Str(BalSubtract(one.expected, one.recorded)).c_str());
    }
}

// Returns 0 if there is none.
std::int32_t NewestAdjustmentLine() {
    DQEWrapper lines = DQE::Select({RowKind::AdjustmentLines}, {Col::Line});
    lines.SetSorting(Col::Line, DQE::Descending);
    return rows::Run(lines) ? lines.GetInt(0) : 0;
}

using WageBases = std::vector<CWizPayDiag::WageBaseDifference>;

// Each of the wizard's verifications books wage bases and keeps no log, so they are read from the company file.
WageBases WageBasesBookedAfter(std::int32_t line) {
    enum Column : std::int32_t { Employee, Date, Item, WageBase, Income };
    DQEWrapper lines =
        DQE::Select({RowKind::AdjustmentLines},
                    {Col::Employee, Col::EffectiveDate, Col::PayItem, Col::WageBase, Col::IncomeSubjectToTax});
    lines.SetStatement(Col::Line, SelectOp::Greater, line);
    lines.SetStatement(Col::CompanyPaidHalf, SelectOp::NotEqual, MinorHalf);
    WageBases booked;
    for (bool found = rows::Run(lines); found; found = lines.Next()) {
        const BalType wageBase = lines.GetBalType(WageBase, DQE::NoStateColumn);
        const BalType income = lines.GetBalType(Income, DQE::NoStateColumn);
        if (!wageBase.IsNonZero() && !income.IsNonZero()) continue;
        booked.push_back({CName(lines.GetInt(Employee)).GetName().str(), lines.GetDateType(Date),
                          CCPayItem(lines.GetInt(Item)).GetName().str(), wageBase, income});
    }
    return booked;
}

void PrintWageBases(const char* heading, const WageBases& wageBases) {
    constexpr char row[] = "  %-15s %-8s %-25s %11s  %14s\n";
    if (wageBases.empty()) return;
    std::printf("\n%s\n", heading);
    std::printf(row, "employee", "quarter", "tax", "wage base", "taxable income");
    for (const auto& one : wageBases) {
        std::printf(row, one.employee.c_str(), std::to_string(DateToQuarter(one.date) % quarters + 1).c_str(),
                    one.tax.c_str(), Money2Str(one.wageBase).c_str(), Money2Str(one.income).c_str());
    }
}

void PrintBookedWageBases(std::int32_t newestLineBefore) {
    PrintWageBases("These adjustments were booked to correct wage bases:", WageBasesBookedAfter(newestLineBefore));
}

void PrintRemedy(const std::string& company) {
    if (DateSubjectToTaxService(CVfyWizBase::GetToday())) {
        std::cout << "\nCorrections made here would not reach the tax service. Ask the payroll service to correct "
                     "these taxes.\n";
    } else {
        std::cout << "\n./run correct " << company << " books these differences.\n";
    }
}

} // namespace

int RunCheckup(const Arguments&, const std::string& company) {
    const state::Session session(company);
    RequireReadableService();
    if (!CTaxTable::GetTaxTable()) throw NoTaxTable();
    const std::int32_t newestLine = NewestAdjustmentLine();
    if (!Terminal().IsAnybodyThere()) {
        std::cout << "Nobody is there to answer, so the taxes are checked without the wizard.\n";
    } else if (!ShowWizard()) {
        std::cout << "The checkup was left before it had checked the taxes.\n";
        PrintBookedWageBases(newestLine);
        return 0;
    }
    const Results results = VerifyByQuarter();
    const auto& verification = *static_cast<const CWizPayDiag*>(results.get());
    PrintBookedWageBases(newestLine);
    const WageBases notBooked = verification.GetUnbookedWageBases();
    PrintWageBases("These changes would correct wage bases:", notBooked);
    const std::vector<Difference> differences = DifferencesIn(results);
    PrintDifferences(differences);
    const bool leftOver = PrintLeftOver(verification);
    if (!differences.empty() || !notBooked.empty()) {
        PrintRemedy(company);
    } else if (Terminal().HasShownPane(form::Checkup::OtherProblemPane)) { // the wizard adds the earlier quarters up
        std::cout
            << "\nA tax is off by more than a dollar in the earlier quarters together, though in no single one.\n";
        PrintRemedy(company);
    } else if (!leftOver) {
        std::cout << "\nNo differences: no tax of this year is off by more than a dollar in a quarter.\n";
    }
    return leftOver ? 1 : 0;
}
