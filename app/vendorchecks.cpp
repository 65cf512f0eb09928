#include "app/vendorchecks.h"

#include "app/connection.h"
#include "app/enrol.h"
#include "app/format.h"
#include "app/host/failures.h"
#include "app/state.h"
#include "host/dialogkit/messages.h"
#include "service/flexsubs.h"

#include <algorithm>
#include <cstdio>
#include <iostream>

namespace {

const char* StatusText(const host::VendorCheck& check) {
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
                amountWidth, MoneyText(check.cents).c_str(), kind, StatusText(check));
}

// Vendors are paid only while employees can be paid too, also if the company has direct deposit for vendors.
std::string MissingService() { return IsDirectDepositActive(false) ? "direct deposit for vendors" : "direct deposit"; }

std::string CommandToPay(const std::string& company) {
    return EnrolCommand(company, IsDirectDepositActive(false) ? "vendors" : "direct-deposit");
}

// Once its date has come, the void of a payment that was sent recovers nothing, yet takes it out of the books.
bool WantsVoid(const host::VendorCheck& check) {
    if (check.isVoid || !check.atService || check.date > GetSystemDate()) return true;
    return MessageContextContainer({HERE}).YesNoMsgO(
               Module::Payroll, 0, "Void",
               "The payroll service may have paid this already, and then the vendor may keep the money. Void the "
               "payment in your books all the same?") == 1;
}

} // namespace

void RequireVendorDeposits(const std::string& company) {
    if (!host::HasVendorDeposits())
        throw std::runtime_error("The company has no " + MissingService() + ": " + CommandToPay(company));
}

void ListVendorChecks() {
    const std::vector<host::VendorCheck> checks = host::VendorChecks();
    if (!checks.empty()) std::cout << "\nVendor payments and their fees\n";
    std::ranges::for_each(checks, PrintCheck);
}

void PrintVendorDifferences(const host::VendorDifferences& differences) {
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

void ShowVendorChecks(const Connection& connection) {
    ListVendorChecks();
    const auto held = connection.VendorHoldingsToShow();
    if (!held) return;
    std::cout << "The payroll service pays vendors " << MoneyText(held->Paid()) << " in all, for fees of "
              << MoneyText(held->Fees()) << ".\n";
    PrintVendorDifferences(host::CompareVendorPayments(*held));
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
