#include "app/commands.h"

#include "app/host/employeesums.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/corekit/format.h"
#include "host/filingbridge/payrolllock.h"
#include "host/journalengine/checkpoint.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/psverify.h"
#include "sync/verifystuckpaychecks.h"
#include "wizards/pverify.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <iostream>
#include <sstream>

namespace {

using Finding = ProblemCheckpoint::Finding;
using Findings = std::vector<Finding>;
using Kind = ProblemCheckpoint::Kind;

// The library's results do not say what was repaired and what is left, so the outcome is read from its findings.
Findings RunCheck(const std::function<void(bool fix)>& check, bool fix) {
    ProblemCheckpoint::ClearFindings();
    const ReadWatch reads;
    check(fix);
    if (reads.Failed()) throw ReadFailure("The data to verify");
    return ProblemCheckpoint::Findings();
}

bool HasProblem(const Findings& findings) {
    return std::ranges::find(findings, Kind::Problem, &Finding::kind) != findings.end();
}

std::string OrNone(const std::string& value) { return value.empty() || value == "0" ? "none" : value; }

// The library's text for a wrong year-to-date record counts the quarters from 0. Any other text is returned as it is.
std::string WithPlainQuarter(const std::string& text) {
    constexpr std::string_view start = "employee ytd does not match trans for employee:", between = " payroll item: ";
    const std::size_t nameEnd = text.find(between), itemEnd = text.rfind(" period: ");
    int period = 0, year = 0;
    if (!text.starts_with(start) || nameEnd == std::string::npos || itemEnd == std::string::npos ||
        std::sscanf(text.c_str() + itemEnd, " period: %d year: %d", &period, &year) != 2)
        return text;
    const std::size_t item = nameEnd + between.size();
    return Util::FormatText(
        "The year-to-date record of %s for %s differs from the paychecks in quarter %d of %d.",
        text.substr(start.size(), nameEnd - start.size()), text.substr(item, itemEnd - item), period + 1, year);
}

// The text of a finding on one line.
std::string TextOf(const Finding& finding) {
    const std::vector<std::string>& values = finding.values;
    switch (finding.number) {
    case ProblemCheckpoint::AccountNumberTooLong:
        return "The number of the service's bank account, ending in " + values.at(0) + ", is too long.";
    case ProblemCheckpoint::WrongLastCheckDate:
    case ProblemCheckpoint::WrongLastCheckMaster:
        return std::string(finding.number == ProblemCheckpoint::WrongLastCheckDate ? "The date" : "The number") +
               " of the last paycheck of " + values.at(2) + " is stored as " + OrNone(values.at(0)) +
               ", but should be " + OrNone(values.at(1)) + ".";
    case ProblemCheckpoint::WrongAddressLines:
        return "The printed address of " + values.at(2) + " differs from the address fields.";
    default: break;
    }
    std::istringstream words(finding.text);
    std::string line;
    for (std::string word; words >> word;) line += (line.empty() ? "" : " ") + word;
    return WithPlainQuarter(line);
}

void Print(const Finding& finding) {
    switch (finding.kind) {
    case Kind::Problem: std::cout << "  Problem: " << TextOf(finding) << "\n"; break;
    case Kind::Fixed: std::cout << "    Repaired: " << TextOf(finding) << "\n"; break;
    case Kind::NotFixed: std::cout << "    Not repaired: " << TextOf(finding) << "\n"; break;
    case Kind::NotFixable: std::cout << "    This cannot be repaired here.\n"; break;
    case Kind::Information:
    case Kind::Record: break;
    }
}

enum class Outcome : std::uint8_t { Clean, Repaired, ProblemsLeft }; // from best to worst

Outcome CheckAndRepair(const char* heading, void (*check)(bool fix)) {
    const Findings findings = RunCheck(check, true);
    Terminal().EndLine();
    std::cout << heading << "\n";
    std::ranges::for_each(findings, Print);
    if (HasProblem(findings)) return HasProblem(RunCheck(check, false)) ? Outcome::ProblemsLeft : Outcome::Repaired;
    std::cout << "  No problems.\n";
    return Outcome::Clean;
}

// A rebuild of the year-to-date records does not say what was wrong, so this looks first and repairs only if needed.
// Other users cannot write meanwhile: a paycheck stored after the lines were added up would be missing in the rebuild.
Outcome CheckAndRepairEmployees() {
    RollbackOnExit transaction;
    if (!transaction) throw std::runtime_error("Another user is writing to the company file. Try again.");
    std::optional<VerifyEmpYTDMap> sums = host::SumPayrollOfEmployees();
    if (!sums) throw ReadFailure("The payroll");
    const auto check = [&sums](bool fix) {
        VerifyEmpYTDBal(*sums, fix);
        VerifyEmpAddress(fix);
    };
    const Findings found = RunCheck(check, false);
    std::cout << "Employees' year-to-date records, last paychecks and addresses\n";
    if (!HasProblem(found)) {
        std::cout << "  No problems.\n";
        return Outcome::Clean;
    }
    std::ranges::for_each(found, Print);
    RunCheck(check, true);
    const Findings left = RunCheck(check, false);
    if (!transaction.Commit()) throw std::runtime_error("The repairs could not be stored. " + CompanyFile::LastError());
    for (const Finding& finding : left) {
        if (finding.kind == Kind::Problem) std::cout << "    Not repaired: " << TextOf(finding) << "\n";
    }
    if (HasProblem(left)) return Outcome::ProblemsLeft;
    std::cout << "    Repaired: the employees' data now agrees with the paychecks and the address fields.\n";
    return Outcome::Repaired;
}

void CheckServiceData(bool fix) {
    bool onlyReported = false;
    VerifyPayrollServiceData(fix, onlyReported);
}

void CheckStuckPaychecks(bool fix) { VerifyStuckPaychecks(fix); }

} // namespace

int VerifyCompany(const Arguments&, const std::string& company) {
    const state::Session session(company);
    VXPLock lock; // no other user may send while IDs and marks change
    if (!lock.LockFeature(nullptr, true)) return 1;

    const Outcome employees = CheckAndRepairEmployees();
    const Outcome ids = CheckAndRepair("Service IDs and the bank account", CheckServiceData);
    const Outcome stuck = CheckAndRepair("Paychecks that the service can never accept", CheckStuckPaychecks);
    if (stuck == Outcome::Repaired) std::cout << "  These paychecks no longer wait to be sent.\n";
    if (!TestRetrievalOfPaychecks().Succeeded()) throw ReadFailure("The paychecks that wait to be sent");

    switch (std::max({employees, ids, stuck})) {
    case Outcome::Clean: std::cout << "\nThe payroll service data is in order.\n"; return 0;
    case Outcome::Repaired: std::cout << "\nAll problems were repaired.\n"; return 0;
    case Outcome::ProblemsLeft: break;
    }
    std::cout << "\nSome problems are left. Verify again when no other user has the company open; if they stay, ask "
                 "the payroll service for help before you send.\n";
    return 1;
}
