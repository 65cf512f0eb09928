// The step "pay-vendors": writes payments to the vendors, and sends them with all that waits.
#include "app/commands.h"
#include "app/connection.h"
#include "app/enrol.h"
#include "app/example/vendors.h"
#include "app/format.h"
#include "app/host/paydates.h"
#include "app/host/unfinishedstep.h"
#include "app/host/vendorcomparison.h"
#include "app/output.h"
#include "app/send.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "app/vendorchecks.h"
#include "host/storehost/failedreads.h"

#include <algorithm>
#include <iostream>

namespace {

DateType32 InAWeek() {
    constexpr std::int32_t days = 7;
    return host::BusinessDayFrom(DateAdd(GetSystemDate(), days));
}

std::vector<host::NewVendorPayment> NewPayments(DateType32 date) {
    const ReadWatch reads;
    const std::vector<host::NewVendorPayment> payments = example::VendorPayments(date);
    if (reads.Failed()) throw ReadFailure("The vendors");
    if (payments.empty()) throw std::runtime_error("No vendor of this company has a bank account. Try the bakery.");
    return payments;
}

void WritePayments(const std::vector<host::NewVendorPayment>& payments) {
    if (!host::WriteVendorPayments(payments))
        throw std::runtime_error(
            "The vendor payments could not be saved, so none was written. " + host::WhyNotWritten());
    std::cout << payments.size() << " vendor payments of " << DayText(payments.front().date) << " were written.\n\n";
}

// Returns true if the service has payments that the company file lacks, and the user had not been told of them.
bool WarnOfMissingPayments(const Connection& connection) {
    const auto held = connection.VendorHoldings();
    if (!held) return false;
    const host::VendorDifferences differences = host::CompareVendorPayments(*held);
    if (!host::NeedsWarning(differences)) return false;
    std::cout << "No payments were written.\n";
    PrintVendorDifferences(differences);
    std::cout
        << "\nIf you want to make payments that the payroll service has paid, do not run this step again: it would "
           "pay them a second time. Otherwise run it again."
        << std::endl;
    RequireWrittenOutput(); // a warning that nobody could read is given again
    host::NoteWarningGiven(differences);
    return true;
}

bool PaymentsWait() { return !std::ranges::all_of(host::WaitingVendorPayments(), &host::VendorCheck::isVoid); }

} // namespace

int PayVendors(const Arguments& arguments, const std::string& company) {
    const DateType32 given = arguments.empty() ? NullDate : StringToDate(arguments.front());
    if (arguments.size() > (given.IsValid() ? 1u : 0u))
        throw UsageError("pay-vendors takes a date as YYYY-MM-DD and one company at most.");
    const state::Session session(company);
    RequireEnrolment(company);
    const std::vector<host::NewVendorPayment> payments = NewPayments(given.IsValid() ? given : InAWeek());
    RequireVendorDeposits(company);
    // Another step can write or send payments while this one waits for its turn.
    const bool waited = PaymentsWait();
    const std::int64_t paymentsBefore =
        host::BeforeUnfinishedStep(host::unfinishedVendorPayments, host::NewestVendorPayment());
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());
    if (WarnOfMissingPayments(connection)) return 1;
    if (waited || host::NewestVendorPayment() > paymentsBefore) {
        std::cout << "Vendor payments are already written, so this step writes no new ones. Once it succeeds, ./run "
                     "pay-vendors "
                  << company << " pays the vendors again.\n\n";
    } else {
        WritePayments(payments);
    }
    if (const int result = SendWaiting(connection, company); result != 0) return result;
    Terminal().EndScript(); // whoever corrects the script repeats the step
    RequireWrittenOutput(); // so does whoever has not seen the output
    host::NoteFinishedStep(host::unfinishedVendorPayments);
    return 0;
}
