#include "app/commands.h"

#include "app/connection.h"
#include "app/format.h"
#include "app/host/efiling.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "efile/efpaudittrail.h"
#include "host/hostbase/clocktime.h"
#include "host/storehost/failedreads.h"

#include <cstdio>
#include <iostream>

namespace {

using namespace LiabilityPayment;
using Outcome = host::EFileResult::Outcome;

void PrintTrail(const host::TaxSubmission& submission) {
    const EFPHistoryType type = submission.isPayment ? EFPHistoryPayment : EFPHistoryFiling;
    for (const EFP::EFPAuditTrail::Data& entry : EFP::EFPAuditTrail().GetAuditTrail(type, submission.record)) {
        std::string line = DayText(DateAndTimeToDate(entry.serverTimestamp)) + "  " + entry.statusMessage.str();
        if (!entry.agencyAckNumber.IsEmpty()) line += ", number " + entry.agencyAckNumber.str();
        if (!entry.errorCode.IsEmpty())
            line += ": " + (entry.errorCode + " " + entry.errorMessage + " " + entry.errorHelpText).str();
        std::cout << "        trail: " << line << "\n";
    }
}

void PrintSubmissions() {
    const ReadWatch reads;
    const std::vector<host::TaxSubmission> submissions = host::TaxSubmissions();
    if (!submissions.empty()) std::cout << "\nPayments and forms, with the end of their period\n";
    for (const host::TaxSubmission& one : submissions) {
        const std::string status = EFPGetStatusMessage(one.status).str();
        std::printf("  %-5s %-28s %s %10s  %s%s\n", one.isPayment ? "check" : "form", one.name.c_str(),
                    DayText(one.periodEnd).c_str(), one.isPayment ? MoneyText(one.cents).c_str() : "",
                    status.substr(0, status.find(" by ")).c_str(), // the trail says by whom
                    one.isVoid ? "; void" : "");
        PrintTrail(one);
    }
    if (reads.Failed()) throw ReadFailure("The audit trail");
}

void PrintDue() {
    const std::vector<host::Liability> due = host::DueLiabilities();
    std::cout << (due.empty() ? "\nNo taxes are due.\n" : "\nTaxes that are due\n");
    for (const host::Liability& one : due) {
        std::printf("  %-12s %-24s %s %10s  due on %s\n", one.kind->name, one.kind->description,
                    DayText(one.payment.periodEnd).c_str(), MoneyText(one.Cents()).c_str(),
                    DayText(one.payment.dueDate1).c_str());
    }
    if (host::AnyLiabilityWaitsForSend())
        std::cout << "Taxes of months whose paychecks wait to be sent are left out. Send the payroll to see whether "
                     "any are due: ./run send "
                  << state::OpenCompanyName() << "\n";
    const std::vector<host::Liability> overpaid = host::OverpaidLiabilities();
    if (!overpaid.empty()) std::cout << "\nMore was paid than is owed. Ask the agency to refund or credit it.\n";
    for (const host::Liability& one : overpaid) {
        std::printf("  %-12s %-24s %s %10s\n", one.kind->name, one.kind->description,
                    DayText(one.payment.periodEnd).c_str(), MoneyText(-one.Cents()).c_str());
    }
}

// The outcome comes first, so that it is shown even if the lists cannot be read. A failure is repeated after them,
// since they grow with the years.
int Report(const host::EFileResult& result, const std::string& headline) {
    const std::string outcome = headline + (headline.empty() || result.reason.empty() ? "" : " ") + result.reason;
    Terminal().EndLine();
    std::cout << outcome << "\n";
    PrintSubmissions();
    PrintDue();
    if (result) return 0;
    std::cout << "\n" << outcome << "\n";
    return 1;
}

// The company keeps no record of W-2 forms, so no synchronisation can tell what became of them.
std::string AdviceIfUnknown(bool isW2) {
    const std::string company = state::OpenCompanyName();
    return isW2 ? "Hand it over again: ./run file-form W-2 " + company +
                      ". The service only keeps these forms, so a second copy does no harm."
                : "Do not submit it in another way; ./run efile-sync " + company + " finds out.";
}

int ReportSubmission(const host::EFileResult& result, const std::string& what, bool isW2 = false) {
    switch (result.outcome) {
    case Outcome::NotSent: return Report(result, "Nothing was sent.");
    case Outcome::Unknown:
        return Report(
            result, "It is not known yet whether the filing service got " + what + ". " + AdviceIfUnknown(isW2));
    default: return Report(result, "Submitted: " + what + ".");
    }
}

} // namespace

int PayTaxes(const Arguments& arguments, const std::string& company) {
    const host::TaxKind* const kind = arguments.empty() ? nullptr : host::FindTaxKind(arguments.front());
    if (arguments.size() > (kind ? 1u : 0u))
        throw UsageError("pay-taxes takes federal, unemployment or state, and one company at most.");
    const state::Session session(company);
    const Connection connection;
    return ReportSubmission(host::EFiling(IsCancelled).Pay(kind), "the payment");
}

int FileForm(const Arguments& arguments, const std::string& company) {
    const host::TaxFormKind* const form = arguments.empty() ? nullptr : host::FindTaxFormKind(arguments.front());
    const bool pays = arguments.size() == 2 && arguments.back() == "pay";
    if (!form || arguments.size() > (pays ? 2u : 1u))
        throw UsageError("file-form takes 941, 940, NY-1 or W-2, then pay to pay with it, and one company at most.");
    const state::Session session(company);
    const Connection connection;
    const int code =
        ReportSubmission(host::EFiling(IsCancelled).File(*form, pays),
                         std::string("form ") + form->name + (pays ? " with its payment" : ""), form->IsW2());
    const DateType32 open = host::PeriodStillToFile(*form);
    if (!open.IsZero()) {
        std::cout << "\nForm " << form->name << " is still to be filed for the period that ends on " << DayText(open)
                  << ": ./run file-form " << form->name << " " << company << "\n";
    }
    return code;
}

int SynchroniseEFile(const Arguments& arguments, const std::string& company) {
    const bool acknowledges = arguments == Arguments{"acknowledge"};
    if (!arguments.empty() && !acknowledges && arguments != Arguments{"reject"})
        throw UsageError("efile-sync takes acknowledge or reject, and one company at most.");
    const state::Session session(company);
    Connection connection;
    host::EFiling filing;
    if (!arguments.empty() && !connection.DecideForAgencies(acknowledges))
        throw std::runtime_error("Only the local service can be told to acknowledge or reject.");
    const host::EFileResult result = filing.Synchronise();
    return Report(result, result ? "All responses of the filing service are applied." : "The synchronisation failed.");
}

int ResetEFileToken(const Arguments&, const std::string& company) {
    const state::Session session(company);
    host::EFiling filing;
    const std::uint32_t before = filing.Token();
    filing.ResetToken();
    const std::uint32_t after = filing.Token();
    if (after < before) {
        std::cout << "The token was set back from " << before << " to " << after << ". ./run efile-sync " << company
                  << " fetches the later responses again.\n";
        return 0;
    }
    std::cout << "The token stays at " << before << ". It can only be set back.\n";
    return 1;
}
