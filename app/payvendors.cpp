#include "app/payvendors.h"

#include "app/commands.h"
#include "app/connection.h"
#include "app/enrol.h"
#include "app/example/vendors.h"
#include "app/format.h"
#include "app/host/paydates.h"
#include "app/host/unfinishedstep.h"
#include "app/host/vendorcomparison.h"
#include "app/send.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/dialogkit/messages.h"
#include "host/storehost/failedreads.h"
#include "service/flexsubs.h"

#include <algorithm>
#include <cstdio>
#include <iostream>

namespace {

const char* StandingOf(const host::VendorCheck& check) {
    switch (check.status) {
    case VendorDepositToSend: return "waits to be sent";
    case VendorDepositVoidToSend: return "void, waits to be sent";
    case VendorDepositFeeCheck: return "booked";
    default: break;
    }
    if (!check.isVoid) return "sent";
    return check.memo.starts_with("VOID:") ? "void, not recovered" : "void";
}

void PrintCheck(const host::VendorCheck& check) {
    const char* const kind = check.status == VendorDepositFeeCheck ? "fee" : check.paysBill ? "bill" : "check";
    constexpr std::size_t payeeAndAmount = 28; // a long name takes its room from a short amount
    const int amountWidth = static_cast<int>(payeeAndAmount - std::min(payeeAndAmount, check.payee.size()));
    std::printf("%6u  %s  %s %*s  %-5s  %s\n", check.record, DayText(check.date).c_str(), check.payee.c_str(),
                amountWidth, MoneyText(check.cents).c_str(), kind, StandingOf(check));
}

// Vendors are paid only while employees can be paid too, also if the company has direct deposit for vendors.
std::string MissingService() { return IsDirectDepositActive(false) ? "direct deposit for vendors" : "direct deposit"; }

std::string CommandToPay(const std::string& company) {
    return EnrolCommand(company, IsDirectDepositActive(false) ? "vendors" : "direct-deposit");
}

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

void Print(const host::VendorDifferences& differences) {
    if (!differences.missing.empty())
        std::cout
            << "\nThe payroll service has paid these too, which the company file lacks, as after restoring a backup\n";
    for (const host::VendorHoldings::Payment& payment : differences.missing)
        std::printf("%8s%s  %-24s %10s\n", "", DayText(StringToDate(payment.date)).c_str(), payment.payee.c_str(),
                    MoneyText(payment.cents).c_str());
    if (!differences.cancelled.empty())
        std::cout << "\nThese are not paid: they were voided at the payroll service. Void them here: ./run void NUMBER "
                  << state::OpenCompanyName() << "\n";
    std::ranges::for_each(differences.cancelled, PrintCheck);
}

// Returns true if the service has payments that the company file lacks, and the user had not been told of them.
bool WarnOfMissingPayments(const Connection& connection) {
    const auto held = connection.VendorHoldings();
    if (!held) return false;
    const host::VendorDifferences differences = host::CompareVendorPayments(*held);
    if (!host::NeedsWarning(differences)) return false;
    std::cout << "No payments were written.\n";
    Print(differences);
    std::cout
        << "\nIf you want to make payments that the payroll service has paid, do not run this step again: it would "
           "pay them a second time. Otherwise run it again."
        << std::endl;
    host::NoteWarningGiven(differences);
    return true;
}

bool PaymentsWait() { return !std::ranges::all_of(host::WaitingVendorPayments(), &host::VendorCheck::isVoid); }

// Once its date has come, the void of a payment that was sent recovers nothing, yet takes it out of the books.
bool WantsVoid(const host::VendorCheck& check) {
    if (check.isVoid || !check.atService || check.date > GetSystemDate()) return true;
    return MessageContextContainer({HERE}).YesNoMsgO(
               Module::Payroll, 0, "Void",
               "The payroll service may have paid this already, and then the vendor may keep the money. Void the "
               "payment in your books all the same?") == 1;
}

} // namespace

void ListVendorChecks() {
    const std::vector<host::VendorCheck> checks = host::VendorChecks();
    if (!checks.empty()) std::cout << "\nVendor payments and their fees\n";
    std::ranges::for_each(checks, PrintCheck);
}

void ShowVendorChecks(const Connection& connection) {
    ListVendorChecks();
    const auto held = connection.VendorHoldingsToShow();
    if (!held) return;
    std::cout << "The payroll service pays vendors " << MoneyText(held->Paid()) << " in all, for fees of "
              << MoneyText(held->Fees()) << ".\n";
    Print(host::CompareVendorPayments(*held));
}

bool ReportWaitingVendorPayments(const std::string& company, bool vendorsEnded) {
    const std::vector<host::VendorCheck> waiting = host::WaitingVendorPayments();
    if (waiting.empty()) return false;
    std::cout << "\nThese vendor payments still wait\n";
    std::ranges::for_each(waiting, PrintCheck);
    if (vendorsEnded || !host::HasVendorDeposits()) {
        const bool allVoid = std::ranges::all_of(waiting, &host::VendorCheck::isVoid);
        std::cout << "They cannot be sent while " << MissingService() << " is not active. " << CommandToPay(company)
                  << " applies for it. Otherwise ask the payroll service whether it has paid them"
                  << (allVoid ? "." : ", and void those that it has not: ./run void NUMBER " + company) << "\n";
        return !allVoid;
    }
    std::cout << (std::ranges::any_of(waiting, &host::VendorCheck::atService)
                      ? "Do not pay them in another way: the payroll service may have them."
                      : "Before you pay one in another way, void it. The next send then shows whether the vendor "
                        "already has the money.")
              << " ./run send " << company
              << " sends them, and each is paid only once.\nA payment that was never sent and is more than a week old, "
                 "or that has no bank account, holds back the others until ./run void NUMBER "
              << company << " voids it.\n";
    return true;
}

int VoidVendorCheck(std::uint32_t number, const std::string& company) {
    const auto check = host::FindVendorCheck(number);
    if (check) {
        PrintCheck(*check);
        if (!WantsVoid(*check)) {
            std::cout << "The vendor payment was not voided.\n";
            return 1;
        }
    }
    switch (host::VoidVendorPayment(number)) {
    case host::VendorVoid::Done:
        std::cout << "The vendor payment was voided. ";
        if (host::HasVendorDeposits())
            std::cout << "./run send " << company << " tells the payroll service"
                      << (check && check->atService ? ", which may pay it until then.\n" : ".\n");
        else
            std::cout << "The payroll service is not told while " << MissingService()
                      << " is not active. Ask it to stop the payment if it has it.\n";
        return 0;
    case host::VendorVoid::AlreadyVoid: std::cout << "The vendor payment is void already.\n"; break;
    case host::VendorVoid::NoPayment: std::cout << "A fee of the payroll service cannot be voided.\n"; break;
    case host::VendorVoid::InUse: std::cout << "Another user has the payment open, so it was not voided.\n"; break;
    case host::VendorVoid::Failed: std::cout << "The void could not be saved. " << host::WhyNotWritten() << "\n"; break;
    }
    return 1;
}

int PayVendors(const Arguments& arguments, const std::string& company) {
    const DateType32 given = arguments.empty() ? NullDate : StringToDate(arguments.front());
    if (arguments.size() > (given.IsValid() ? 1u : 0u))
        throw UsageError("pay-vendors takes a date as YYYY-MM-DD and one company at most.");
    const state::Session session(company);
    RequireEnrolment(company);
    const std::vector<host::NewVendorPayment> payments = NewPayments(given.IsValid() ? given : InAWeek());
    if (!host::HasVendorDeposits())
        throw std::runtime_error("The company has no " + MissingService() + ": " + CommandToPay(company));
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
    host::NoteFinishedStep(host::unfinishedVendorPayments);
    return 0;
}
