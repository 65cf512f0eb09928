#include "app/payvendors.h"

#include "app/connection.h"
#include "app/enrol.h"
#include "app/example/vendors.h"
#include "app/send.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "host/hostbase/money.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "service/fsfeatures.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <iostream>
#include <map>

namespace {

const char* StandingOf(const host::VendorCheck& check) {
    switch (check.status) {
    case VendorDepositToSend: return "waits to be sent";
    case VendorDepositVoidToSend: return "void, waits to be sent";
    case VendorDepositFeeCheck: return "booked";
    default: break;
    }
    if (!check.isVoid) return "sent";
    return check.memo.starts_with("VOID:") ? "void, funds not recovered" : "void";
}

void PrintCheck(const host::VendorCheck& check) {
    const char* const kind = check.status == VendorDepositFeeCheck ? "fee" : check.paysBill ? "bill payment" : "check";
    std::printf("%6u  %s  %-24s %10s  %-12s  %s\n", check.record, DateToString(check.date, FourDigitYear).c_str(),
                check.payee.c_str(), Money2Str(BalFromCents(check.cents)).c_str(), kind, StandingOf(check));
}

bool HasVendorDeposits() {
    const ReadWatch reads;
    const bool active = IsFeatureAvailable(FeatureDD4V) && IsFeatureAvailable(FeatureDD);
    if (reads.Failed()) throw ReadFailure("The company's payroll service");
    return active;
}

DateType32 InAWeek() {
    constexpr std::int32_t days = 7;
    DateType32 date = DateAdd(GetSystemDate(), days);
    while (!DateIsBusinessDay(date)) date = IncDate(date);
    return date;
}

void WritePayments(DateType32 date) {
    const ReadWatch reads;
    const std::vector<host::NewVendorPayment> payments = example::VendorPayments(date);
    if (reads.Failed()) throw ReadFailure("The vendors");
    if (payments.empty()) throw std::runtime_error("No vendor has a bank account. ./run reset recreates the examples.");
    RollbackOnExit transaction;
    if (!transaction || !std::ranges::all_of(payments, host::WriteVendorPayment) || !transaction.Commit())
        throw std::runtime_error("The vendor payments could not be saved, so none was written. Try again.");
    std::cout << payments.size() << " vendor payments of " << DateToString(date, FourDigitYear).str()
              << " were written.\n\n";
}

// Where the service's payments differ from the company file's, as they do after a backup has been restored.
struct Differences {
    std::vector<host::VendorHoldings::Payment> missing; // paid, but not in the company file
    std::vector<host::VendorCheck> cancelled;           // not paid, but not void in the company file
};

Differences DifferencesFrom(const Connection& connection) {
    Differences differences;
    const auto held = connection.VendorHoldings();
    if (!held) return differences;
    std::map<std::string, host::VendorCheck> checks;
    for (const host::VendorCheck& check : host::VendorChecks()) checks[check.guid] = check;
    for (const host::VendorHoldings::Payment& payment : held->payments) {
        const bool paid = payment.state != host::VendorHoldings::State::Cancelled;
        const auto found = checks.find(payment.guid);
        if (found == checks.end() && paid) differences.missing.push_back(payment);
        if (found != checks.end() && !paid && !found->second.isVoid) differences.cancelled.push_back(found->second);
    }
    return differences;
}

void Print(const Differences& differences) {
    if (!differences.missing.empty())
        std::cout
            << "\nThe payroll service has paid these too, which the company file lacks, as after restoring a backup\n";
    for (const host::VendorHoldings::Payment& payment : differences.missing)
        std::printf("%20s%-24s %10s\n", "", payment.payee.c_str(), Money2Str(BalFromCents(payment.cents)).c_str());
    if (!differences.cancelled.empty())
        std::cout
            << "\nThese are not paid: they were voided at the payroll service. Void them here: ./run void NUMBER\n";
    std::ranges::for_each(differences.cancelled, PrintCheck);
}

// Returns true if the service has payments that the company file lacks. The user is told only once of the same ones.
bool TellOfMissingPayments(const Connection& connection) {
    constexpr char preference[] = "MISSING_VENDOR_PAYMENTS_TOLD"; // their number
    const Differences differences = DifferencesFrom(connection);
    const std::string count = std::to_string(differences.missing.size());
    std::string told;
    DBPreferences::GetCompanyDBPreference(preference, told); // if it cannot be read, the user is told again
    if (differences.missing.empty() || told == count) return false;
    std::cout << "No payments were written.\n";
    Print(differences);
    std::cout << "\nCheck that no vendor would be paid twice, then run this step again." << std::endl;
    if (!DBPreferences::SetCompanyDBPreference(preference, count).Succeeded())
        throw std::runtime_error("The company file could not be written. Try again.");
    return true;
}

} // namespace

bool VendorPaymentsWait() { return HasVendorDeposits() && !host::WaitingVendorPayments().empty(); }

void ShowVendorChecks(const Connection& connection) {
    std::cout << "\nVendor payments and their fees\n";
    std::ranges::for_each(host::VendorChecks(), PrintCheck);
    const auto held = connection.VendorHoldings();
    if (!held) return;
    std::cout << "The payroll service pays vendors " << Money2Str(BalFromCents(held->Paid())).str()
              << " in all, for fees of " << Money2Str(BalFromCents(held->Fees())).str() << ".\n";
    Print(DifferencesFrom(connection));
}

bool ReportWaitingVendorPayments(const std::string& company) {
    const std::vector<host::VendorCheck> waiting = host::WaitingVendorPayments();
    if (waiting.empty()) return false;
    std::cout << "\nThese vendor payments still wait\n";
    std::ranges::for_each(waiting, PrintCheck);
    if (!HasVendorDeposits()) {
        std::cout << "They cannot be sent while direct deposit for vendors is not active. Ask the payroll service "
                     "whether it has paid them, and void those that it has not: ./run void NUMBER "
                  << company << "\n";
        return !std::ranges::all_of(waiting, &host::VendorCheck::isVoid);
    }
    std::cout << "Do not pay them in another way: the payroll service may have them. ./run send " << company
              << " sends them, and each is paid only once.\nA payment that is more than a week old or has no bank "
                 "account holds back all of them, until ./run void NUMBER "
              << company << " voids it.\n";
    return true;
}

int VoidVendorCheck(std::uint32_t number, const std::string& company) {
    if (const auto check = host::FindVendorCheck(number)) PrintCheck(*check);
    switch (host::VoidVendorPayment(number)) {
    case host::VendorVoid::Done:
        std::cout << "The vendor payment was voided. ./run send " << company
                  << " tells the payroll service, which may pay it until then.\n";
        return 0;
    case host::VendorVoid::AlreadyVoid: std::cout << "The vendor payment is void already.\n"; break;
    case host::VendorVoid::NoPayment: std::cout << "A fee of the payroll service cannot be voided.\n"; break;
    case host::VendorVoid::InUse: std::cout << "Another user has the payment open, so it was not voided.\n"; break;
    case host::VendorVoid::Failed: std::cout << "The void could not be saved. Try again.\n"; break;
    }
    return 1;
}

int PayVendors(const Arguments& arguments) {
    const DateType32 given = arguments.empty() ? NullDate : StringToDate(arguments.front());
    const std::size_t dates = given.IsValid() ? 1 : 0;
    const bool badDate =
        dates == 0 && !arguments.empty() && std::isdigit(static_cast<unsigned char>(arguments.front()[0]));
    if (badDate || arguments.size() > dates + 1)
        throw UsageError("pay-vendors takes a date as YYYY-MM-DD and one company at most.");
    const std::string company = arguments.size() > dates ? arguments.back() : "bakery";
    const state::Session session(company);
    RequireEnrolment(company);
    if (!HasVendorDeposits())
        throw std::runtime_error("The company has no direct deposit for vendors: ./run enrol vendors " + company);
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());
    if (TellOfMissingPayments(connection)) return 1;
    // Running the step again after a failure must not pay the vendors twice.
    if (std::ranges::all_of(host::WaitingVendorPayments(), &host::VendorCheck::isVoid))
        WritePayments(given.IsValid() ? given : InAWeek());
    else std::cout << "Earlier vendor payments still wait, so no new ones are written.\n\n";
    return SendWaiting(connection, company);
}
