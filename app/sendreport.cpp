#include "app/sendreport.h"

#include "app/commands.h"
#include "app/connection.h"
#include "app/format.h"
#include "app/host/paydates.h"
#include "app/host/waitingpayroll.h"
#include "app/output.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "exchange/psstat.h"
#include "host/storehost/companyfile.h"
#include "host/wageassets/resources.h"
#include "resources/texts/depositnotice.h"
#include "service/behaviours.h"
#include "service/psdates.h"
#include "service/servicestates.h"

#include <algorithm>
#include <cstdio>
#include <iostream>
#include <string_view>

namespace {

// For checks in place of deposits. Without their paychecks, the year's totals would lack wages and taxes.
constexpr char adviceOnChecks[] = "Do not hand out the check of anybody whom you have paid in another way.";

std::string_view Trimmed(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of('\n'), text.size()));
    return text.substr(0, text.find_last_not_of('\n') + 1);
}

// Drops the end of a confirmation, which repeats the request's report.
std::string_view WithoutRequest(std::string_view text, std::string_view request) {
    const auto [end, other] = std::mismatch(text.rbegin(), text.rend(), request.rbegin(), request.rend());
    return text.substr(0, static_cast<std::size_t>(text.rend() - end));
}

// A request lists the vendor payments after its last separator, and the payroll's confirmation leaves them out.
std::string_view WithoutVendorPayments(std::string_view request) {
    constexpr std::string_view separatorEnd = "--------------------\n";
    const std::size_t last = request.rfind(separatorEnd);
    return last == request.npos ? request : request.substr(0, last + separatorEnd.size());
}

// Returns the line with the amount to be withdrawn, which is negative for a credit.
std::string_view TotalIn(std::string_view confirmation) {
    const std::size_t total = std::min(confirmation.find("Total payment"), confirmation.size());
    return confirmation.substr(total, confirmation.find('\n', total) - total);
}

void PrintWhyHeldBack(host::HeldBack reason) {
    switch (reason) {
    case host::HeldBack::No: break;
    case host::HeldBack::OtherUser:
        std::cout << "Another user is sending or changing this company's payroll. Try again when they are done.\n";
        break;
    case host::HeldBack::NotPrepared:
        std::cout << "The exchange could not be prepared";
        if (!CompanyFile::LastError().empty()) std::cout << ".\n"; // the reason follows
        else
            std::cout << ": records are in use or unreadable, or no bank account is chosen for the payroll service. "
                         "Try again when no other user has the company open.\n";
        break;
    case host::HeldBack::Cancelled: std::cout << "The send was cancelled.\n"; break;
    case host::HeldBack::TooLate:
        const host::Payrolls unanswered = host::LateUnanswered();
        if (unanswered.empty())
            std::cout << "It is too late for the date of a payment that waits. Send again to give it a later date.\n";
        for (const auto& [date, paychecks] : unanswered) {
            std::cout << paychecks.size() << " paychecks of " << DayText(date)
                      << " are held back. The response to their send was lost, the payroll service does not report "
                         "whether it has them, and it is now too late for that date.\n"
                         "Do not pay them in another way. Send again and confirm the late payroll: the payroll "
                         "service pays each paycheck only once.\n";
        }
        break;
    }
}

std::string CommandToDelete() { return "./run delete NUMBER " + state::OpenCompanyName(); }

// With direct deposit alone, the service gets no paycheck that is paid by check.
bool SendsChecks() {
    return TaxServiceIsActive() || EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudData();
}

} // namespace

void TextPrinter::operator()(const host::SendReport::Text& text) {
    Terminal().EndLine();
    const bool confirms = text.kind == text.Confirmation;
    std::string_view detail = Trimmed(text.detail);
    if (confirms) detail = Trimmed(WithoutRequest(detail, Trimmed(WithoutVendorPayments(m_request))));
    if (text.kind == text.VendorConfirmation) detail = Trimmed(WithoutRequest(detail, Trimmed(m_request)));
    std::cout << text.summary << "\n" << detail << (detail.empty() ? "\n" : "\n\n");
    if (detail.find(Trimmed(ResourceText(text::DepositCorrectRecord).c_str())) != detail.npos)
        std::cout << "./run employees accounts " << state::OpenCompanyName() << " changes bank accounts.\n\n";
    const std::string_view total = confirms ? TotalIn(detail) : "";
    if (total.find('-') != total.npos)
        std::cout << "The total is negative, so it is a credit: the payroll service pays it back.\n\n";
    if (m_mayRepeat && total.ends_with(" 0.00")) {
        std::cout << "The payroll service had this payroll already, so nothing is withdrawn again. The report of the "
                     "payroll update shows what it has withdrawn.\n\n";
    }
    if (text.kind == text.Request) m_request = text.detail;
}

void PrintObstacle(const host::SendReport& report) {
    PrintWhyHeldBack(report.heldBack);
    const bool failed = !report.sent && !report.updated &&
                        (report.heldBack == host::HeldBack::No || report.heldBack == host::HeldBack::NotPrepared);
    if (failed && !CompanyFile::LastError().empty()) std::cout << CompanyFile::LastError() << "\n";
    if (report.status != PSStatSignOnRefused) return;
    // The program supplies the stored PIN, so trying again does not help.
    std::cout << "If the right PIN is no longer in " << Connection::PinPath() << ", ./run page reset-pin "
              << state::OpenCompanyName() << " lets the next sign-on set a new one.\n";
}

void PrintServiceHadMorePayroll(const char* next) {
    std::cout << "The payroll service had payroll that this company file lacked, as happens with a restored backup. ";
    if (!SendsChecks())
        std::cout << "Paychecks without a direct deposit are not listed, since the service never had them. ";
    PrintCheckFirst(next);
    if (TaxServiceIsActive()) return; // it takes no such entry, and its updates recover the paychecks
    std::cout << "If paychecks are missing, ./run employees earlier-pay " << state::OpenCompanyName()
              << " adds their pay and taxes to this file once their pay date has come. The service must keep its own "
                 "record of them.\n";
}

void PrintCheckFirst(const char* next) {
    std::cout << "Check that nobody would be paid twice, then " << next << ". ./run paychecks "
              << state::OpenCompanyName() << " lists what waits to be sent, and " << CommandToDelete()
              << " removes a paycheck for a period that has been paid already.\n";
}

void PrintRenewal(const host::Payrolls& late, const host::Renewal& renewal) {
    if (!renewal.result) {
        std::cout << "It is too late for the payroll of " << DayText(late.begin()->first)
                  << ", and it could not be recreated for a later date. " << renewal.result.reason
                  << "\nNo paycheck was changed. Try again.\n";
        return;
    }
    for (const auto& [date, paychecks] : late) {
        std::cout << paychecks.size() << " paychecks of " << DayText(date)
                  << " never reached the payroll service, and it is too late for their date. They are recreated for "
                  << DayText(renewal.date) << ".\n\n";
    }
    if (!renewal.printedChecks.empty()) {
        std::cout << "These printed checks are replaced: " << renewal.printedChecks
                  << ". Destroy them. Whoever has already been given one must not get the new check too.\n\n";
    }
    if (!renewal.formerDeposits.empty())
        std::cout << "Direct deposit has ended, so these employees get a check: " << renewal.formerDeposits << ". "
                  << adviceOnChecks << "\n\n";
    for (const auto& [date, paychecks] : renewal.deletedVoids)
        std::cout << "Void paychecks of " << DayText(date) << " that were never sent either are deleted.\n\n";
}

void PrintServiceLeft(const host::WaitingDeposits& waiting) {
    std::cout << "The company has left its payroll service.\n";
    ReportDepositsStillPaid();
    PrintWaitingDeposits(waiting);
}

void ReportDepositsStillPaid() {
    if (host::AnyDepositIsAhead())
        std::cout << "The service still pays the direct deposits for which it has withdrawn the money.\n";
}

void PrintWaitingDeposits(const host::WaitingDeposits& waiting) {
    const host::WaitingDeposits marked = host::ReadWaitingDeposits();
    const bool waitOn = !marked.toPay.empty() || !marked.toStop.empty();
    const char* const outcome =
        waitOn ? " wait until direct deposit is active again\n" : " were waiting and will not be sent\n";
    if (!waiting.toPay.empty()) {
        std::cout << "\nThese direct deposits" << outcome;
        PrintDeposits(waiting.toPay);
        if (!waitOn) {
            const bool isUnclear = std::ranges::any_of(waiting.toPay, &host::UnpaidDeposit::mayBePaid);
            std::cout << "Pay them by check"
                      << (isUnclear
                              ? ", but first ask the payroll service whether it has paid them, since the response "
                                "to their send was lost.\n"
                              : ". If these employees have other paychecks for that pay period already, remove all "
                                "paychecks of that date instead: " +
                                    CommandToDelete() + "\n");
        } else if (!host::SendsDeposits()) { // before a sign-up is complete, no payroll can be written
            std::cout << "The next ./run pay " << state::OpenCompanyName()
                      << " pays them by check, except those that the payroll service has. " << adviceOnChecks << "\n";
        }
    }
    const auto printVoids = [](const std::vector<host::UnpaidDeposit>& voids) {
        for (const host::UnpaidDeposit& one : voids)
            std::printf("  %-24s %s\n", one.employee.c_str(), DayText(one.date).c_str());
    };
    if (!waiting.toStop.empty()) {
        std::cout << "\nThe voids of these direct deposits"
                  << (waitOn ? outcome
                             : " were waiting and will not be sent unless the company returns to the service\n");
        printVoids(waiting.toStop);
        std::cout << "Tell the service yourself: the employee may still get the money.\n";
    }
    if (waiting.taxesToReturn.empty() || TaxServiceIsActive()) return;
    std::cout << "\nThe voids of these checks were waiting and will not be sent\n";
    printVoids(waiting.taxesToReturn);
    std::cout << "Tell the service yourself: it may have withdrawn their taxes.\n";
}

void PrintDeposits(const std::vector<host::UnpaidDeposit>& deposits) {
    for (const host::UnpaidDeposit& deposit : deposits) {
        std::printf("  %-24s %12s  %s\n", deposit.employee.c_str(), Money2Str(deposit.amount).c_str(),
                    DayText(deposit.date).c_str());
    }
}

void PrintVoidedTooLate(const std::vector<host::UnpaidDeposit>& deposits) {
    for (const host::UnpaidDeposit& deposit : deposits) {
        const std::string notice =
            "The void of " + deposit.employee + "'s paycheck of " + DayText(deposit.date) +
            " came too late to stop the direct deposit. The employee has the money or still gets it.";
        std::cout << notice << "\n";
        LogShownText(Util::LogWarning, notice); // the paycheck's own amounts are 0 now
    }
}

void PrintHoldings(const Connection& connection) {
    auto held = connection.HoldingsToShow();
    if (!held) return;
    const auto isWithoutPin = [](const auto& record) { return record.withoutPin; };
    const std::size_t people = std::erase_if(held->people, isWithoutPin);
    const std::size_t items = std::erase_if(held->items, isWithoutPin);
    const std::size_t paychecks = std::erase_if(held->paychecks, isWithoutPin);
    Terminal().EndLine(); // reading what waits can leave a progress line
    std::cout << "\nThe payroll service now holds\n";
    const auto line = [](const char* what, const std::string& value) {
        std::printf("  %-24s %12s\n", what, value.c_str());
    };
    line("people", std::to_string(held->people.size()));
    line("payroll items", std::to_string(held->items.size()));
    line("paychecks", std::to_string(held->paychecks.size()));
    line("paid by check", MoneyText(held->NetPay()));
    line("paid by direct deposit", MoneyText(held->Deposited()));
    line("paid in all", MoneyText(held->NetPay() + held->Deposited()));
    if (people + items + paychecks == 0) return;
    line("added without a PIN", "people " + std::to_string(people) + ", payroll items " + std::to_string(items) +
                                    ", paychecks " + std::to_string(paychecks));
}

void PrintNothingToSend(const std::string& company) {
    const DateType32 newest = host::NewestPayDate();
    std::cout << "There is nothing left to send.";
    if (!newest.IsZero() && newest < GetSystemDate()) {
        std::cout << " The newest payroll was that of " << DayText(newest) << "; ./run pay " << company
                  << " writes the next one.";
    }
    std::cout << "\n";
}

void PrintWhoPaysTaxes() {
    std::cout << "The payroll service pays the taxes of paychecks from " << DayText(GetOnTaxServiceDate())
              << " on, and the company itself those of earlier ones and of all in the upload that made the tax service "
                 "active, unless the service has withdrawn them before. The service files the forms of periods that "
                 "end in the quarter of that day or later, and the company itself the earlier ones.\n";
}

bool ReportUnmarkedPayroll() {
    const DateType32 newest = host::NewestPayDate();
    const std::int32_t count = host::UnmarkedPaychecks(newest);
    if (count == 0) return false;
    std::cout << "\nThe " << count << " paychecks of " << DayText(newest) << " are left out";
    if (newest < GetOnTaxServiceDate()) {
        std::cout << ". ";
        PrintWhoPaysTaxes();
    } else if (SendsChecks()) {
        std::cout
            << ": they were written before the company began to send its payroll. The next payroll will be sent.\n";
    } else {
        std::cout << ": without the tax service, only new paychecks with a direct deposit are sent.\n";
    }
    return true;
}

bool ReportTooOld(const std::string& company) {
    if (!host::TooOldPaychecksWait()) return false;
    std::cout << "\nPaychecks or voids dated before " << DayText(PSGetLastValidServiceDate())
              << " wait, but are too old for the payroll service. Tell the service yourself; then ./run verify "
              << company << " takes them out of the send.\n";
    return true;
}

bool ReportHeldBackDeposits() {
    if (host::SendsDeposits()) return false;
    const host::WaitingDeposits waiting = host::ReadWaitingDeposits();
    PrintWaitingDeposits(waiting);
    return !waiting.toPay.empty() || !waiting.toStop.empty();
}

bool ReportUnpaidDeposits(const std::string& company) {
    const std::vector<host::UnpaidDeposit> unpaid = host::UnpaidDeposits();
    if (unpaid.empty()) return false;
    std::cout << "\nThese direct deposits were not paid, because the company's direct deposit has ended\n";
    PrintDeposits(unpaid);
    std::cout << "./run pay " << company << " writes checks in their place, along with the next payroll. "
              << adviceOnChecks << "\n";
    return true;
}
