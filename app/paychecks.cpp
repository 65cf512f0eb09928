#include "app/commands.h"

#include "app/format.h"
#include "app/host/edits.h"
#include "app/host/host.h"
#include "app/host/paycheckquery.h"
#include "app/host/paydates.h"
#include "app/host/unrecordedpayroll.h"
#include "app/host/vendorpayments.h"
#include "app/host/waitingpayroll.h"
#include "app/sendreport.h"
#include "app/state.h"
#include "app/terminal/words.h"
#include "app/vendorchecks.h"
#include "foundation/deletedlogs.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "service/psdates.h"
#include "service/servicelevel.h"
#include "service/validate.h"

#include <cstdio>
#include <iostream>
#include <memory>

namespace {

// Returns null if there is no paycheck with that number.
std::unique_ptr<CPaycheck> Read(std::uint32_t number) {
    const ReadWatch reads;
    TransTag stored;
    const bool exists = TransTag::ReadTrans(number, &stored) && stored.GetMaster()->Fields().view == TVIEW_PAYCHECK;
    std::unique_ptr<CPaycheck> paycheck;
    if (reads.Failed() || (exists && CPaycheck::Create(number, std::make_unique<TXNConfirmUI>(), paycheck) < 0))
        throw ReadFailure("Paycheck " + std::to_string(number));
    return paycheck;
}

bool Waits(const TargType& first) { return first.GetOnlineState() == ONLINE_TO_SEND; }

bool CanOnlyBeVoided(const TargType& first) {
    return first.GetPayrollEverSent() != NeverSent && !SourceTargIsVoid(first);
}

const char* Standing(const TargType& first) {
    if (SourceTargIsVoid(first)) return Waits(first) ? "void, waits to be sent" : "void";
    if (first.GetPayrollEverSent() == SentUnanswered) return "sent, not confirmed";
    if (first.GetPayrollEverSent() == EverSent) return Waits(first) ? "sent, a change waits" : "sent";
    return Waits(first) ? "waits to be sent" : "not for the service";
}

void PrintPaycheck(std::uint32_t number) {
    const ReadWatch reads;
    TransTag paycheck;
    if (!TransTag::ReadTrans(number, &paycheck) && !reads.Failed()) return; // another user has deleted it
    if (reads.Failed()) throw ReadFailure("A paycheck");
    const TargType& first = *paycheck.GetTarget(0);
    BalType deposited = BalFromCents(0);
    for (std::int32_t i = 1; i <= paycheck.GetNumTargets(); ++i) {
        const TargType& line = *paycheck.GetTarget(i);
        if (line.GetPayItem().IsDirDep()) deposited = BalAdd(deposited, BalAbs(line.GetAmount()));
    }
    const Util::TString employee = first.GetName().GetName();
    if (reads.Failed()) throw ReadFailure("A paycheck");
    const char* const paidBy = SourceTargIsVoid(first) ? "" : deposited.IsNonZero() ? "deposit" : "check";
    std::printf(
        "%6u  %s  %-17s %9s  %-7s  %s\n", number, DateToString(first.GetDate(), FourDigitYear).c_str(),
        employee.c_str(), Money2Str(BalAdd(BalAbs(first.GetAmount()), deposited)).c_str(), paidBy, Standing(first));
}

std::uint32_t NumberArgument(const Arguments& arguments, const std::string& company, const std::string& step) {
    const std::int32_t number = arguments.size() == 1 ? terminal::ToNumber(arguments.front()).value_or(0) : 0;
    if (number == 0)
        throw UsageError(step + " takes the number of a paycheck, and one company at most. ./run paychecks " + company +
                         " lists them.");
    return static_cast<std::uint32_t>(number);
}

struct Edit {
    const char* step;
    const char* done;
    host::EditResult (*run)(CPayrollTransaction&);
};

// For a number that no paycheck has. Returns the exit code.
int EditVendorCheck(std::uint32_t number, const std::string& company, const Edit& edit) {
    if (!host::FindVendorCheck(number)) {
        std::cout << "There is no paycheck " << number << ". ./run paychecks " << company << " lists them.\n";
        return 1;
    }
    if (edit.run == host::VoidTransaction) return VoidVendorCheck(number, company);
    std::cout << "A vendor payment or its fee cannot be deleted: the payroll service may have it. "
                 "./run void NUMBER "
              << company << " voids a payment.\n";
    return 1;
}

// Whether a paycheck that waits is not sent before direct deposit is active again.
bool IsHeldBack(CPaycheck& paycheck) {
    return !host::SendsDeposits() && paycheck.GetPayrollEverSent() != EverSent &&
           HasDirectDepositTarget(*paycheck.GetTEditHandle()->GetStoredTrans());
}

// Whether the payroll service has confirmed a direct deposit, and has no void of it.
bool IsDeposited(CPaycheck& paycheck) {
    const TargType& first = paycheck.GetAccountLine();
    return first.GetPayrollEverSent() == EverSent && (!SourceTargIsVoid(first) || Waits(first)) &&
           HasDirectDepositTarget(*paycheck.GetTEditHandle()->GetStoredTrans());
}

// For an edit that waits to be sent: when the payroll service learns of it.
void PrintWhenSent(bool isHeldBack, const std::string& company) {
    if (isHeldBack || (!host::CanSend() && !host::UploadsInBackground()))
        std::cout << "The payroll service is not told of this before direct deposit is active again. If it has the "
                     "paycheck, it pays its deposit. Ask the service to stop that.\n";
    else std::cout << "./run send " << company << " tells the payroll service.\n";
}

// For an edit that no send takes: what the payroll service keeps.
void PrintWhatServiceKeeps(bool wasSent, const Edit& edit) {
    if (wasSent) std::cout << "The payroll service is not told of this: it keeps the paycheck as it was uploaded.\n";
    else if (HasPSUserID() && !host::CanSend()) // a company that has left its service no longer knows what it has sent
        std::cout << "The payroll service is not told of this"
                  << (edit.run == host::VoidTransaction ? " unless the company returns to it" : "")
                  << ": if it had the paycheck before the company left, it keeps it and pays its deposit. Ask the "
                     "service to stop that.\n";
}

// Whether the next payroll pays the period again, after a paycheck of that date was voided or deleted.
void PrintNextPayroll(DateType32 date, const std::string& company) {
    if (host::IsPaidAgain(date)) {
        std::cout << "./run pay " << company << " now pays that period again.";
        if (host::IsPaidAgain(host::NewestVoidThatMayBeTooLate()))
            std::cout << " An employee whose deposit was voided too late would be paid twice, so settle that first.";
        std::cout << "\n";
    } else if (host::ReadUnrecordedPayroll().payDate < date) { // no period before that is paid again
        std::cout << "./run pay " << company
                  << " replaces no single paycheck: it pays a period again only if all paychecks from " << DayText(date)
                  << " on are void or deleted.\n";
    }
}

int EditPaycheck(const Arguments& arguments, const std::string& company, const Edit& edit) {
    const std::uint32_t number = NumberArgument(arguments, company, edit.step);
    const state::Session session(company);
    const std::unique_ptr<CPaycheck> paycheck = Read(number);
    if (!paycheck) return EditVendorCheck(number, company, edit);
    PrintPaycheck(number);
    const bool wasSent = paycheck->GetAccountLine().GetPayrollEverSent() != NeverSent;
    const bool deletesDeposit = edit.run == host::DeleteTransaction && IsDeposited(*paycheck);
    const std::uint32_t lastDeletion = CWendraDeletedItemsLog().LastEntry();
    const host::EditResult result = edit.run(*paycheck);
    host::RunMessages();
    if (!result.reason.empty()) std::cout << result.reason << "\n";
    std::cout << "The paycheck was " << (result ? "" : "not ") << edit.done << ".\n";
    const std::unique_ptr<CPaycheck> left = Read(number);
    if (!result) {
        if (left && edit.run == host::DeleteTransaction && CanOnlyBeVoided(left->GetAccountLine()))
            std::cout << "Once sent, it can only be voided: ./run void " << number << " " << company << "\n";
        return 1;
    }
    const bool waits = left && Waits(left->GetAccountLine());
    if (!result.marked || (waits && left->GetDate() < PSGetLastValidServiceDate())) {
        std::cout << "The payroll service may not learn of it. Tell the service yourself.\n";
        return 1;
    }
    const bool deletionWaits = CWendraDeletedItemsLog().LastEntry() != lastDeletion;
    if (waits || deletionWaits) PrintWhenSent(waits && IsHeldBack(*left), company);
    else PrintWhatServiceKeeps(wasSent, edit);
    if (deletesDeposit) std::cout << "The employee keeps the deposit.\n";
    PrintNextPayroll(paycheck->GetDate(), company);
    return 0;
}

} // namespace

int ListPaychecks(const Arguments&, const std::string& company) {
    const state::Session session(company);
    DQEWrapper query = DQE::Select({RowKind::Paychecks}, {Col::Transaction, Col::Date});
    query.SetSorting(Col::Date, DQE::Ascending);
    query.SetSorting(Col::Transaction, DQE::Ascending);
    bool row = rows::Run(query);
    if (!row) std::cout << "Nobody has been paid yet.\n";
    else std::printf("%6s  %-10s  %-17s %9s  %-7s  %s\n", "number", "date", "employee", "net pay", "paid by", "status");
    for (; row; row = query.Next()) PrintPaycheck(query.GetTransPtrType(0));
    if (HasPSUserID() && WhatClassicService() < 0) ReportDepositsStillPaid();
    ListVendorChecks();
    return 0;
}

int VoidPaycheck(const Arguments& arguments, const std::string& company) {
    return EditPaycheck(arguments, company, {"void", "voided", host::VoidTransaction});
}

int DeletePaycheck(const Arguments& arguments, const std::string& company) {
    return EditPaycheck(arguments, company, {"delete", "deleted", host::DeleteTransaction});
}
