#include "app/host/newpayroll.h"

#include "app/host/failures.h"
#include "app/host/paycheckquery.h"
#include "app/host/paydates.h"
#include "app/host/unfinishedstep.h"
#include "app/host/waitingpayroll.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "service/servicestates.h"
#include "sync/payrollservicehelper.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

namespace host {
namespace {

struct LastPaycheck {
    std::uint32_t record = 0;
    std::int32_t employee = 0;
    DateType32 outdated;          // its date if a newer one of that employee is void, else zero
    bool isOfLastPayroll = false; // the newest one in this file that is not void
};

// Returns each employee's last paycheck that is not void. It is chosen by pay period, since a late payroll may have
// been recreated with a new date.
std::vector<LastPaycheck> LastPaychecks() {
    DQEWrapper query =
        DQE::Select({RowKind::Paychecks}, {Col::Transaction, Col::Employee, Col::IsVoid, Col::Date, Col::PayPeriodEnd});
    query.SetSorting(Col::PayPeriodEnd, DQE::Descending);
    query.SetSorting(Col::IsVoid, DQE::Ascending);
    query.SetSorting(Col::Transaction, DQE::Ascending);
    std::set<std::int32_t> found;
    std::map<std::int32_t, DateType32> newestEnds; // of the pay periods of each employee, also those of void paychecks
    DateType32 lastPayrollEnd;
    std::vector<LastPaycheck> paychecks;
    for (bool row = rows::Run(query); row; row = query.Next()) {
        const std::int32_t employee = query.GetInt(1);
        const DateType32 end = query.GetDateType(4);
        const DateType32 newestEnd = newestEnds.try_emplace(employee, end).first->second;
        const bool isVoid = query.GetInt(2) != 0;
        if (isVoid || !found.insert(employee).second) continue;
        if (lastPayrollEnd.IsZero()) lastPayrollEnd = end;
        const DateType32 outdated = end < newestEnd ? query.GetDateType(3) : DateType32();
        paychecks.push_back({query.GetTransPtrType(0), employee, outdated, end == lastPayrollEnd});
    }
    return paychecks;
}

void MoveToPeriodAfter(CPaycheck& paycheck, DateType32 end) {
    const std::int32_t days = DateMinusDate(paycheck.GetPayPeriodEnd(), paycheck.GetPayPeriodBegin()) + 1;
    paycheck.SetPayPeriodBegin(IncDate(end));
    paycheck.SetPayPeriodEnd(DateAdd(end, days));
}

// The functions below return false when they have set the payroll's failure.
bool Fail(NewPayroll& payroll, std::string reason) {
    payroll.failure = std::move(reason);
    return false;
}

bool FailToWrite(NewPayroll& payroll) {
    return Fail(payroll, "The company file could not be written. " + WhyNotWritten());
}

// Includes those that no send takes any more, unless the service may have paid them.
std::vector<UnpaidDeposit> DepositsToReplace() {
    std::vector<UnpaidDeposit> deposits = UnpaidDeposits();
    if (SendsDeposits()) return deposits;
    for (const UnpaidDeposit& deposit : ReadWaitingDeposits().toPay)
        if (!deposit.mayBePaid) deposits.push_back(deposit);
    return deposits;
}

bool ReplaceUnpaidDeposits(NewPayroll& payroll) {
    payroll.replaced = DepositsToReplace();
    for (const UnpaidDeposit& deposit : payroll.replaced) {
        if (const EditResult saved = PayByCheck(deposit.paycheck); !saved) {
            return Fail(payroll, "The check in place of the deposit of " + deposit.employee + " could not be saved. " +
                                     saved.reason);
        }
    }
    return true;
}

// The flag "uses direct deposit" does not count, since a recovery loses it.
bool HasBankAccount(const CPayrollEmployee& employee) { return employee.GetNumDirDep() > 0; }

// Saving the paycheck divides its pay between the employee's accounts.
bool AddDeposit(CPaycheck& paycheck) {
    const CCPayItem item = CCPayItem().FindSpecialPayItem(DirectDeposit);
    CCalcPayItem* const line = item.IsValid() ? paycheck.NewPayLine(CPaycheck::depositLines) : nullptr;
    if (!line) return false;
    line->SetPayItem(item);
    line->amount = BalFromCents(0);
    return true;
}

bool PayAgain(NewPayroll& payroll, const LastPaycheck& last, const CheckedPayDate& day, DateType32 paidUntil) {
    const std::unique_ptr<CPaycheck> paycheck = CopyPaycheck(last.record);
    if (!paycheck) return Fail(payroll, "The last paycheck of an employee could not be read.");
    const CPayrollEmployee employee(paycheck->GetPayee());
    if (!employee.IsValid()) return Fail(payroll, "An employee could not be read.");
    const std::string name = employee.GetName().str();
    const DateType32 lastPaidDay = paycheck->GetPayPeriodEnd();
    MoveToPeriodAfter(*paycheck, paidUntil);
    const DateType32 firstDay = paycheck->GetPayPeriodBegin(), lastDay = paycheck->GetPayPeriodEnd();
    if (HasLeftBefore(firstDay, employee)) return true;
    if (employee.GetIsHidden()) { // one who has been inactive for longer was named before
        if (last.isOfLastPayroll) payroll.unpaid.push_back({name, UnpaidEmployee::Reason::Inactive});
        return true;
    }
    const DateType32 hired = employee.GetHireDate(); // somebody who left can come back on a later day
    if (hired > lastDay) {
        payroll.unpaid.push_back({name, UnpaidEmployee::Reason::NotHiredYet});
        return true;
    }

    NewPaycheck entry;
    entry.employee = name;
    entry.outdated = last.outdated;
    if (hired > firstDay) entry.firstDay = hired;
    if (HasLeftBefore(lastDay, employee)) entry.lastDay = employee.GetReleaseDate();
    if (lastPaidDay != paidUntil) entry.paidUntil = lastPaidDay;

    const bool hadDeposit = paycheck->GetNumPayLines(CPaycheck::depositLines) > 0;
    const bool hasAccount = HasBankAccount(employee), canDeposit = DirectDepositIsInUse();
    // The last paycheck is a check if direct deposit was off at that time.
    if (hasAccount && canDeposit && !hadDeposit && !AddDeposit(*paycheck))
        return Fail(payroll, "The paycheck of " + name + " could not get a direct deposit.");
    if ((hadDeposit || hasAccount) && !canDeposit) entry.checkReason = NewPaycheck::CheckReason::NoDirectDeposit;
    else if (hadDeposit && !hasAccount) entry.checkReason = NewPaycheck::CheckReason::NoBankAccount;
    const EditResult saved = SaveWithNewTaxes(*paycheck, day);
    payroll.depositsNotActive = saved.code == RESULT_DEPOSIT_NOT_ACTIVE;
    if (!saved) return Fail(payroll, "The paycheck of " + name + " could not be saved. " + saved.reason);
    entry.marked = saved.marked;
    payroll.firstDay = firstDay;
    payroll.lastDay = std::max(payroll.lastDay, lastDay);
    payroll.paychecks.push_back(std::move(entry));
    return true;
}

// Adds those without a paycheck to copy, except who starts after the pay date.
void AddNewEmployees(NewPayroll& payroll, const std::vector<LastPaycheck>& paychecks, DateType32 firstDay,
                     DateType32 payDate) {
    const ReadWatch reads;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, HideInactive)) {
        if (std::ranges::count(paychecks, employee.GetRecNum(), &LastPaycheck::employee) != 0) continue;
        if (HasLeftBefore(firstDay, employee) || employee.GetHireDate() > payDate) continue;
        payroll.unpaid.push_back({employee.GetName().str(), UnpaidEmployee::Reason::NoPaycheckToCopy});
    }
    if (reads.Failed()) throw ReadFailure("The list of employees");
}

bool Write(NewPayroll& payroll, const CheckedPayDate& day) {
    RollbackOnExit whole;
    if (!whole) return FailToWrite(payroll);
    if (!ReplaceUnpaidDeposits(payroll)) return false;
    if (NextPayDate() != day.Date()) return Fail(payroll, "Another user has changed the payroll meanwhile.");
    const DateType32 newest = NewestPayPeriodEnd(), paidUntil = DayBeforeNextPeriod();
    const std::vector<LastPaycheck> paychecks = LastPaychecks();
    for (const LastPaycheck& last : paychecks) {
        if (!PayAgain(payroll, last, day, paidUntil)) return false;
    }
    AddNewEmployees(payroll, paychecks, IncDate(paidUntil), day.Date());
    if (payroll.paychecks.empty() && payroll.replaced.empty())
        return Fail(payroll, "Nobody who works here in the next pay period has an earlier paycheck to copy.");
    return (NoteUnfinishedStep(unfinishedPayroll, newest.Raw()) && whole.Commit()) || FailToWrite(payroll);
}

} // namespace

NewPayroll WriteNextPayroll(const CheckedPayDate& day) {
    NewPayroll payroll;
    Write(payroll, day);
    return payroll;
}

DateType32 PaidUntilBeforeStep() {
    const DateType32 newest = NewestPayPeriodEnd();
    if (NextPayrollIsDue()) return newest;
    const std::int64_t before = BeforeUnfinishedStep(unfinishedPayroll, newest.Raw());
    // A step that goes on failing writes nothing before the next payroll is due.
    if (before < newest.Raw()) NoteUnfinishedStep(unfinishedPayroll, before);
    return DateType32::FromRaw(static_cast<std::uint32_t>(before));
}

bool NextPayrollReplacesDeposits() { return !DepositsToReplace().empty(); }

bool AnyoneUsesDirectDeposit() {
    const DateType32 firstDay = IncDate(DayBeforeNextPeriod());
    const ReadWatch reads;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, HideInactive))
        if (!HasLeftBefore(firstDay, employee) && HasBankAccount(employee)) return true;
    if (reads.Failed()) throw ReadFailure("The list of employees");
    return false;
}

} // namespace host
