// The step "pay": sends what waits, writes the next payroll and sends that too.
#include "app/commands.h"

#include "app/connection.h"
#include "app/enrol.h"
#include "app/format.h"
#include "app/host/host.h"
#include "app/host/newpayroll.h"
#include "app/host/paydates.h"
#include "app/host/unfinishedstep.h"
#include "app/host/waitingpayroll.h"
#include "app/output.h"
#include "app/send.h"
#include "app/sendreport.h"
#include "app/signup.h"
#include "app/state.h"
#include "app/terminaldesk.h"
#include "resources/texts/confirmations.h"
#include "rules/workerscompmanager.h"
#include "service/servicestates.h"

#include <algorithm>
#include <cstdio>
#include <iostream>

namespace {

[[noreturn]] void Fail(const std::string& reason) {
    throw std::runtime_error(reason + "\nNo paycheck was written. Run this step again when that is fixed.");
}

const char* RemarkOn(const host::NewPaycheck& paycheck) {
    using CheckReason = host::NewPaycheck::CheckReason;
    if (paycheck.checkReason == CheckReason::NoDirectDeposit)
        return " as a check, since the company has no direct deposit";
    return paycheck.checkReason == CheckReason::NoBankAccount
               ? " as a check, since the employee has no bank account"
               : "";
}

const char* WhyUnpaid(const host::UnpaidEmployee& employee) {
    using Reason = host::UnpaidEmployee::Reason;
    if (employee.reason == Reason::NotHiredYet) return "the hire date is after this period";
    return employee.reason == Reason::Inactive ? "the employee is inactive" : "there is no earlier paycheck to copy";
}

void PrintUnpaid(const host::NewPayroll& payroll) {
    for (const host::UnpaidEmployee& employee : payroll.unpaid)
        std::printf("  %-24s not written, since %s\n", employee.name.c_str(), WhyUnpaid(employee));
}

// Whoever pays again too early pays a period ahead, and after a forgotten payroll everybody stays a period behind.
void PrintPeriod(const host::NewPayroll& payroll, const std::string& company) {
    const DateType32 first = payroll.firstDay;
    if (first.IsZero()) return; // only checks in place of deposits
    std::cout << "It pays the period from " << DayText(first) << " to " << DayText(payroll.lastDay);
    if (first > GetSystemDate()) std::cout << ", which has not begun yet";
    std::cout << ".\n";
    if (host::NextPayrollIsDue()) std::cout << "The next payroll is due too: ./run pay " << company << " pays it.\n";
}

void Print(const host::NewPayroll& payroll, DateType32 date, const std::string& company) {
    if (!payroll.replaced.empty()) {
        std::cout
            << "Checks in place of the direct deposits that were not paid; print them and hand them out, except to "
               "anybody whom you have paid in another way\n";
        PrintDeposits(payroll.replaced);
        std::cout << "\n";
    }
    std::cout << "Payroll of " << DayText(date) << "\n";
    for (const host::NewPaycheck& paycheck : payroll.paychecks) {
        std::printf("  %-24s written%s%s", paycheck.employee.c_str(), RemarkOn(paycheck),
                    paycheck.marked ? "" : ", but the payroll service may not receive it");
        if (!paycheck.outdated.IsZero())
            std::cout << "; the pay is that of " << DayText(paycheck.outdated) << ", since a newer paycheck is void";
        if (!paycheck.firstDay.IsZero())
            std::cout << "; the pay is for the whole period, although the first day is " << DayText(paycheck.firstDay);
        if (!paycheck.lastDay.IsZero())
            std::cout << "; the pay is for the whole period, although the last day is " << DayText(paycheck.lastDay);
        if (!paycheck.paidUntil.IsZero()) {
            std::cout << "; this file has no paycheck for " << DayText(IncDate(paycheck.paidUntil)) << " to "
                      << DayText(DateAdd(payroll.firstDay, -1));
        }
        std::cout << "\n";
    }
    PrintUnpaid(payroll);
    PrintPeriod(payroll, company);
    std::cout << "\n";
}

// After direct deposit has ended, the service pays voided deposits until somebody tells it of the voids.
void WarnOfDepositsPaidAgain() {
    host::WaitingDeposits waiting = host::ReadWaitingDeposits();
    const auto isPaidAgain = [](const host::UnpaidDeposit& deposit) { return host::IsPaidAgain(deposit.date); };
    if (host::SendsDeposits() || std::ranges::none_of(waiting.toStop, isPaidAgain)) return;
    waiting.toPay.clear(); // the new payroll replaces these
    std::cout << "The new payroll pays a period again that has voided direct deposits.\n";
    PrintWaitingDeposits(waiting);
    std::cout << "\n";
}

// The payroll follows, whether the wizard was run or not. Returns false if the user has cancelled.
bool OfferWorkersComp() {
    WorkersCompManager::GetInstance()->CheckWCSetup();
    return !IsCancelled();
}

void WritePaychecks(const std::string& company) {
    Terminal().AgreeAlone(text::FirstPaycheckOfQuarter);
    const host::CheckedPayDate day(host::NextPayDate()); // other users can write while the user is asked
    Terminal().CheckScript();
    if (!day.Result()) Fail("The payroll cannot be dated " + DayText(day.Date()) + ". " + day.Result().reason);
    WarnOfDepositsPaidAgain();
    const DateType32 unrecorded = host::UnrecordedPeriodEnd();
    const host::NewPayroll payroll = host::WriteNextPayroll(day);
    if (payroll.depositsNotActive) Fail(payroll.failure + " Confirm the bank account: " + EnrolCommand(company));
    if (!payroll.failure.empty()) {
        PrintUnpaid(payroll);
        Fail(payroll.failure);
    }
    if (!unrecorded.IsZero()) {
        std::cout << "The payroll service has " << (AnyServiceIsInUse() ? "paid" : "the payroll of")
                  << " the period that ends on " << DayText(unrecorded)
                  << ", which this company file lacks. The new payroll is for a later period.\n";
    }
    Print(payroll, day.Date(), company);
}

int SendNewPayroll(const Connection& connection, const std::string& company) {
    host::PaychecksWereMade();
    host::RunMessages();
    if (host::CanSend() || host::UploadsInBackground()) return SendWaiting(connection, company);
    std::cout << "The company has no payroll service. To send the next payroll, enrol it: " << EnrolCommand(company)
              << "\n";
    return 0;
}

} // namespace

int WritePayroll(const Arguments&, const std::string& company) {
    const state::Session session(company);
    RequireEnrolment(company);
    if (WaitsForSignUp(company)) return 1;
    // The user wants to pay the period after this one. Its payroll may already be written: by an earlier try that
    // failed, or by another step while this one waits for its turn.
    const DateType32 paidUntil = host::PaidUntilBeforeStep();
    const Connection connection;
    Terminal().SupplyPin(Connection::Pin());
    const DateType32 newest = host::NewestPayPeriodEnd();
    if (!SendEarlierPayroll() || !OfferWorkersComp()) {
        std::cout << "No new payroll was written.\n";
        return 1;
    }
    if (newest > paidUntil && !host::NextPayrollReplacesDeposits()) {
        std::cout << "The payroll until " << DayText(newest) << " is already written, so this step writes no new one. "
                  << "When the next one is due, ./run pay " << company << " writes it.\n\n";
    } else {
        WritePaychecks(company);
    }
    if (const int result = SendNewPayroll(connection, company); result != 0) return result;
    Terminal().EndScript(); // whoever corrects the script repeats the step
    RequireWrittenOutput(); // so does whoever has not seen the output
    host::NoteFinishedStep(host::unfinishedPayroll);
    return 0;
}
