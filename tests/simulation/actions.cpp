/*
 * Carries out the commands of a simulated user against the host layer and describes each outcome
 * in a line of text. Do reads planned failures, a verb and a seed, reseeds the random generator
 * and calls the method for the verb. Most of these methods pick a record by SQL, edit it through
 * the host's own classes, save it and turn the edit result into words. The constructor scripts the
 * answers to boxes, forms and dialogs beforehand, so that a command runs through without a person.
 * Windows opened by one command are kept in a list and can be closed by a later one.
 */
#include "tests/simulation/actions.h"

#include "app/host/host.h"
#include "app/host/sendcenter.h"
#include "app/host/waitingpayroll.h"
#include "exchange/psqueue.h"
#include "foundation/depositcutoff.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/money.h"
#include "host/hostbase/query.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/liability.h"
#include "host/postings/paycheck.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/error.h"
#include "host/storehost/locks.h"
#include "host/storehost/statement.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/windows/clock.h"
#include "host/windows/http.h"
#include "host/windows/machine.h"
#include "resources/forms.h"
#include "resources/texts/confirmations.h"
#include "resources/texts/status.h"
#include "rules/restrictiongate.h"
#include "service/psmark.h"
#include "sync/verifystuckpaychecks.h"
#include "tests/simulation/books.h"
#include "tests/simulation/failures.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>

namespace {

// The fixed order of rows matters: PickRecord chooses by position, so the same seed finds the same
// record in the same books.
std::string Select(const std::string& table, const std::string& condition) {
    return "SELECT rec FROM " + table + " WHERE " + condition + " ORDER BY rec";
}

const std::string isPaycheck = "view = " + std::to_string(TVIEW_PAYCHECK);
const std::string isToSend = "onlineState = " + std::to_string(ONLINE_TO_SEND);
const std::string paychecks = Select("trans", isPaycheck);
const std::string livePaychecks = Select("trans", isPaycheck + " AND isVoid = 0");
const std::string payrollTransactions = Select(
    "trans",
    "view IN " + InList({TVIEW_PAYCHECK, TVIEW_LIABCHECK, TVIEW_BEGINBALCHECK, TVIEW_LIABADJUST, TVIEW_REFUNDCHECK}));
// The pattern matches the text that MemoOfPayment writes. Both have to change together, or
// ChangePayment finds nothing to change.
const std::string ownPayments = // not those that the service has made
    Select("trans", "isVoid = 0 AND rec IN (SELECT trans FROM line WHERE memo LIKE 'by hand%')");
const std::string waiting = Select("trans", isToSend);
const std::string waitingPayments = Select("trans", isToSend + " AND view = " + std::to_string(TVIEW_LIABCHECK));
const std::string people = Select("name", "deleted = 0 AND type = " + std::to_string(EmployeeName));
const std::string items = Select("pay_item", "deleted = 0");
// This relies on the order of the enumeration, because it takes whatever lies from MedicareCompany
// to FederalUnemployment, both included.
const std::string taxItems = Select("pay_item", "deleted = 0 AND special BETWEEN " + std::to_string(MedicareCompany) +
                                                    " AND " + std::to_string(FederalUnemployment));
const std::string deductionItems = Select("pay_item", "deleted = 0 AND type = " + std::to_string(DeductionItem));

// The outcome comes first and the reason, if there is one, last, as in "refused: changed person 7
// (reason)". An outcome that is not in the map makes at() throw.
std::string DescribeResult(const host::EditResult& result, const std::string& what) {
    static const std::map<host::EditOutcome, const char*> outcomes{
        {host::EditOutcome::Done, "done"},
        {host::EditOutcome::Refused, "refused"},
        {host::EditOutcome::InUse, "in use"},
        {host::EditOutcome::Failed, "failed"}};
    return std::string(outcomes.at(result.outcome)) + (result.marked ? ": " : " without mark: ") + what +
           (result.reason.empty() ? "" : " (" + result.reason + ")");
}

template <class Kind = CTransaction>
std::unique_ptr<Kind> Read(std::uint32_t record) {
    std::unique_ptr<Kind> transaction;
    // The result of Create is not looked at. Record 0, which PickRecord returns for an empty
    // query, leaves the pointer null, so callers test the pointer before they use it.
    if (record != 0) Kind::Create(record, std::make_unique<TXNConfirmUI>(), transaction);
    return transaction;
}

std::string Describe(CTransaction& transaction) {
    const auto text = [](std::int64_t number) { return std::to_string(number); };
    return "transaction " + text(transaction.GetRecNum()) + " of view " + text(transaction.GetView()) + ", ID " +
           text(transaction.GetPayrollServiceID());
}

// Returns the seed of boxes, forms and dialogs that the desk had no script for.
std::int32_t UnexpectedCount() { return testing::UnitTest::GetInstance()->ad_hoc_test_result().total_part_count(); }

// Rises from one command to the next, so that UserEdits knows the newest value of a field. It has seven digits.
std::int64_t NewestNumber() {
    constexpr std::int64_t secondsPerNumber = 100; // less than a command takes
    // Commands at 500 and 650 seconds get the numbers 5 and 6. A command that took less than 100
    // seconds could share its number with the next one, and the newer value could not be told from
    // the older.
    return Clock::Seconds() / secondsPerNumber % UserEdits::numbers;
}

std::string MemoOfPayment() { return "by hand, no. " + std::to_string(NewestNumber()); }

// Changes the pay by `cents`, which may be negative. The last direct deposit, if any, takes the difference.
void Raise(CPaycheck& paycheck, std::int64_t cents) {
    // Takes the first hourly line, or else the first salary line. A paycheck with neither stays as
    // it is, deposits included.
    CCalcPayItem* pay = paycheck.GetPayLine(CPaycheck::hourlyLines, 0);
    if (!pay) pay = paycheck.GetPayLine(CPaycheck::salaryLines, 0);
    if (!pay) return;
    pay->amount = BalFromCents(pay->amount.value + cents);
    const std::int32_t deposits = paycheck.GetNumPayLines(CPaycheck::depositLines);
    if (deposits == 0) return;
    CCalcPayItem& deposit = *paycheck.GetPayLine(CPaycheck::depositLines, deposits - 1);
    // The deposit moves against the pay, which keeps the sum of the lines. With 2500 cents, a pay
    // of 100000 becomes 102500 and a deposit of -80000 becomes -82500.
    deposit.amount = BalFromCents(deposit.amount.value - cents);
}

} // namespace

Actions::Actions() {
    SetConnected(true);
    m_desk.AllowBoxes();
    m_desk.Answer(text::FirstPaycheckOfQuarter, "Yes", -1);
    // The failures module hears of the question before the pin is filled in.
    m_desk.OnDialog("pin", [](Values& values) {
        failures::UserIsAsked();
        values["pin"] = "4711";
        return true;
    });
    m_desk.OnForm(form::ConfirmVoid::Id, [](FormDriver& form) { // confirms the void
        form.Tick(form::ConfirmVoid::Understood, true);
        form.Press(FormButton::Ok);
    });
    m_desk.OnForm(
        form::SendAfterVoid::Id, [](FormDriver& form) { form.Press(FormButton::Ok); }); // a void has to be sent
    m_desk.OnForm(form::LatePayroll::Id, [](FormDriver& form) {                         // too late for the bank
        form.Tick(form::LatePayroll::Understood, true);
        form.Press(FormButton::Ok);
    });
    m_desk.OnForm(form::PaymentsTooOld::Id, [](FormDriver& form) { form.Press(FormButton::Ok); });
    m_desk.OnPage([](PageDriver& page) { page.Close(); });
    // Runs when a form changes. The requests are looked at first; then the form is cancelled if
    // the failures module reports that its step is shown.
    m_desk.OnChanged([this](FormDriver& form) {
        WatchRequests();
        if (failures::StepShown()) form.Press(FormButton::Cancel);
    });
    AnswerPaymentForms();
}

std::uint32_t Actions::PickRecord(const std::string& sql) {
    std::vector<std::uint32_t> records;
    // The rows are copied and the statement ends with the loop, so this read is over before the
    // caller edits the chosen record.
    for (Statement all(sql); all.Step();) records.push_back(static_cast<std::uint32_t>(all.Int(0)));
    // This has to come before Pick, which divides by the count. An empty result also draws no
    // random number, so later choices of the command depend on which records exist.
    if (records.empty()) return 0;
    return records[static_cast<std::size_t>(Pick(static_cast<std::int64_t>(records.size())))];
}

// --- paychecks and other payroll transactions

std::string Actions::Pay() {
    const std::uint32_t from = PickRecord(livePaychecks);
    // The copy is a new paycheck that keeps the payee and lines of the old one, to be given its
    // own date and amount below.
    const std::unique_ptr<CPaycheck> paycheck = host::CopyPaycheck(from, std::make_unique<TXNConfirmUI>());
    if (!paycheck) return "nothing to copy";
    // An employee whose last paycheck waits can get another one only for the same date.
    const DateType32 last = CPayrollEmployee(paycheck->GetPayee()).GetLastCheckDate();
    // Half of the dates lie 40 to 69 days ahead, the others 0 to 11 days. The gap between them
    // lets the next line tell a far paycheck by the limit of 30 days.
    const DateType32 any = DateAdd(GetSystemDate(), static_cast<std::int32_t>(Pick(2) ? 40 + Pick(30) : Pick(12)));
    // If the last check date is more than 30 days ahead, two of three tries reuse it. The third
    // takes the other date even though it may be refused. Pick(3) is drawn only in the far case.
    paycheck->SetDate(last > DateAdd(GetSystemDate(), 30) && Pick(3) ? last : any);
    // The change runs from -50.00 to +149.99.
    Raise(*paycheck, Pick(200'00) - 50'00);
    const host::EditResult result = host::SaveTransaction(*paycheck);
    // This is called whether or not the save succeeded.
    host::PaychecksWereMade();
    return DescribeResult(result, "paid as in " + std::to_string(from) + ", " + Describe(*paycheck));
}

// Pays a tax, which the service knows, or an insurance, which it does not. The payment's ID comes from the same
// sequence as the IDs of the service's withdrawals.
std::string Actions::PayAgency() {
    const CCPayItem item(static_cast<std::int32_t>(PickRecord(Pick(2) ? taxItems : deductionItems)));
    // The paycheck serves only as a model, for a date and a bank account that exist in these
    // books.
    const auto like = Read<CPaycheck>(PickRecord(livePaychecks));
    std::unique_ptr<CLiabilityCheck> payment;
    // Record 0 asks for a new payment, and a negative result means that none was made. The checks
    // run from left to right, so Create is not called without a model and a valid item.
    if (!like || !item.IsValid() || CLiabilityCheck::Create(0, std::make_unique<TXNConfirmUI>(), payment) < 0)
        return "nobody to pay";
    // At least one cent, so that the payment is never zero.
    const std::int64_t cents = 1 + Pick(500'00);
    payment->SetDate(like->GetDate());
    payment->SetThruDate(like->GetDate());
    payment->SetAccount(like->GetAccount());
    payment->SetPayee(item.GetTaxAuthority());
    payment->SetMemo(MemoOfPayment().c_str());
    // The check's own amount is negative and the line below carries the same amount as positive.
    // For 12345 cents these are -123.45 and 123.45, which add up to zero.
    payment->SetAmount(BalFromCents(-cents));
    // A reference into the payment's own transaction: what is set here is saved with the payment,
    // without a further call.
    LineRecord& line = payment->GetTEditHandle()->GetTrans()->AddTarget().Fields();
    line.payItem = static_cast<std::uint32_t>(item.GetRecNum());
    line.hasPayItem = 1;
    line.account = item.Fields().liabilityAccount;
    line.amount = BalFromCents(cents);
    const host::EditResult result = host::SaveTransaction(*payment);
    return DescribeResult(result, "paid " + item.GetName().str() + ", " + Describe(*payment));
}

std::string Actions::ChangePayment() {
    const auto payment = Read<CLiabilityCheck>(PickRecord(ownPayments));
    if (!payment) return "nothing to change";
    // The new memo begins like the old one, so the payment can be found and changed again, while
    // its number shows which change is the latest.
    payment->SetMemo(MemoOfPayment().c_str());
    const host::EditResult result = host::SaveTransaction(*payment);
    return DescribeResult(result, "changed " + Describe(*payment));
}

// A paycheck that was sent is changed only as far as the paycheck window allows.
std::string Actions::Change() {
    const auto paycheck = Read<CPaycheck>(PickRecord(livePaychecks));
    if (!paycheck) return "nothing to change";
    const bool mayRaise = CanTransactionBeChangedWithoutRestrictions(paycheck->GetTEditHandle()) != 0;
    // Pick(2) stands first so that it is drawn for restricted paychecks too. The raise is 0.00 to
    // 89.99 and never lowers the pay.
    if (Pick(2) && mayRaise) Raise(*paycheck, Pick(90'00));
    return ChangeAllButPay(*paycheck);
}

std::string Actions::ChangeAllButPay() {
    const auto paycheck = Read<CPaycheck>(PickRecord(livePaychecks));
    return paycheck ? ChangeAllButPay(*paycheck) : "nothing to change";
}

std::string Actions::ChangeAllButPay(CPaycheck& paycheck) {
    // One in three changes also moves the date, by four days back to four days ahead.
    if (Pick(3) == 0) paycheck.SetDate(DateAdd(paycheck.GetDate(), static_cast<std::int32_t>(Pick(9)) - 4));
    paycheck.SetMemo(("memo " + std::to_string(Pick(1000))).c_str());
    const host::EditResult result = host::SaveTransaction(paycheck);
    return DescribeResult(result, "changed " + Describe(paycheck));
}

// Three of four picks are paychecks not yet void. The rest come from all payroll transactions,
// which include liability payments and paychecks that are void already.
std::string Actions::Void() { return VoidOne(PickRecord(Pick(4) ? livePaychecks : payrollTransactions)); }
// Unlike Void, this picks from void paychecks as well in the common case.
std::string Actions::Delete() { return DeleteOne(PickRecord(Pick(4) ? paychecks : payrollTransactions)); }

// Deletes or voids a transaction that is still pending after a failed send; the service may or may not have it.
std::string Actions::DeleteOrVoidPending() {
    // The first PickRecord only asks whether a payment waits; its record is dropped, though it
    // draws a random number if there is one. If payments wait, one pick in three is taken from
    // them alone, so that they are not lost among the paychecks.
    const std::uint32_t record = PickRecord(!PickRecord(waitingPayments) || Pick(3) ? waiting : waitingPayments);
    return Pick(3) ? DeleteOne(record) : VoidOne(record);
}

std::string Actions::VoidOne(std::uint32_t record) {
    const auto transaction = Read<CTransaction>(record);
    // A cast from null gives null, so one test covers both a missing record and a transaction that
    // is not payroll.
    auto* const payroll = dynamic_cast<CPayrollTransaction*>(transaction.get());
    if (!payroll) return "nothing to void";
    const host::EditResult result = host::VoidTransaction(*payroll);
    return DescribeResult(result, "voided " + Describe(*payroll));
}

std::string Actions::DeleteOne(std::uint32_t record) {
    const auto transaction = Read<CTransaction>(record);
    auto* const payroll = dynamic_cast<CPayrollTransaction*>(transaction.get());
    if (!payroll) return "nothing to delete";
    // The description is made before the call. Inside the argument list it could be evaluated
    // after the deletion, when the transaction may no longer have its numbers.
    const std::string name = Describe(*payroll);
    return DescribeResult(host::DeleteTransaction(*payroll), "deleted " + name);
}

// Gives the direct deposits that are too old to be sent a new date, or deletes them where that is refused.
std::string Actions::Postpone() {
    // Finds paychecks that wait, were never sent, contain a line with a bank account and are dated
    // before the oldest date that can still be sent.
    const std::string tooOld =
        Select("trans", isPaycheck + " AND " + isToSend + " AND payrollEverSent = 0 AND date < " +
                            std::to_string(OldestSendableDepositDate().Raw()) +
                            " AND rec IN (SELECT trans FROM line WHERE ddAccountNumber <> '')");
    std::string outcome = "postponed";
    // The query runs anew in each round. A moved paycheck drops out through its new date and a
    // deleted one is gone, so the loop ends when no record is left.
    while (const auto paycheck = Read<CPaycheck>(PickRecord(tooOld))) {
        paycheck->SetDate(DateAdd(GetSystemDate(), static_cast<std::int32_t>(Pick(10))));
        const bool moved = static_cast<bool>(host::SaveTransaction(*paycheck));
        // If the new date is not accepted, DeleteOne reads the record afresh, so the unsaved date
        // of this object plays no part.
        const std::string result = moved ? "done: " + Describe(*paycheck) : DeleteOne(paycheck->GetRecNum());
        outcome += "; " + result;
        // Where neither the move nor the deletion worked, the record would still match the query,
        // and the loop could pick it forever.
        if (!result.starts_with("done")) break;
    }
    return outcome;
}

// --- people and payroll items

std::string Actions::Hire() {
    // This employee is only a model for the states, so that the new person lives and works where
    // the company already has someone.
    CPayrollEmployee employee(static_cast<std::int32_t>(PickRecord(people)));
    CPayrollEmployee fresh(CAbstractEdListElement::newRecord);
    const std::string last = "Person-" + std::to_string(Pick(100000));
    fresh.SetName("Ida " + last);
    fresh.SetFirst("Ida");
    fresh.SetLast(last);
    // Adding 1000 keeps the last group at four digits, from 1000 to 9999.
    fresh.SetTaxID("123-45-" + std::to_string(1000 + Pick(9000)));
    fresh.UpdateAddress("1 Mill Street", "", "New York", employee.GetStateLived(), "10013");
    fresh.SetStateLived(employee.GetStateLived());
    fresh.SetStateWorked(employee.GetStateWorked());
    fresh.SetSUIState(employee.GetSUIState());
    fresh.SetSDIState(employee.GetSDIState());
    fresh.SetSubjectToSSEC(1); // the sign-up refuses an employee without these taxes
    fresh.SetSubjectToMCARE(1);
    fresh.SetSubjectToFUTA(1);
    fresh.SetPayPeriod(26);
    fresh.SetHireDate(GetSystemDate());
    const host::EditResult result = host::SaveEmployee(fresh);
    return DescribeResult(result, "hired " + last + ", ID " + std::to_string(fresh.GetPayrollServiceID()));
}

std::string Actions::EditPerson() {
    CPayrollEmployee employee(static_cast<std::int32_t>(PickRecord(people)));
    // One edit in three hides a visible person or shows a hidden one again.
    if (Pick(3) == 0) employee.SetIsHidden(!employee.GetIsHidden());
    employee.SetTel1("(212) " + std::to_string(NewestNumber()));
    return DescribeResult(host::SaveEmployee(employee), "changed person " + std::to_string(employee.GetRecNum()));
}

// Changes what a deduction is by default, or for one employee.
std::string Actions::EditDeduction() {
    const auto record = static_cast<std::int32_t>(PickRecord(deductionItems));
    CCPayItem item(record);
    if (Pick(2)) {
        BalType amount = item.GetDefaultAmount(); // or a rate
        // Deductions are negative. The number goes in as the raw value, whether the field holds an
        // amount or a rate, so the latest edit can be recognised by it.
        amount.value = -NewestNumber();
        item.SetDefaultAmount(amount);
        return DescribeResult(host::SavePayItem(item), "changed deduction " + std::to_string(record));
    }
    CPayrollEmployee employee(static_cast<std::int32_t>(PickRecord(people)));
    // The picked deduction is used only for an employee who has no custom items. Otherwise the
    // amount goes to whatever item stands first in the list.
    if (employee.GetNumCustomItems() == 0) {
        employee.CustomItemsInsert(0);
        employee.SetCustomItemsPayItem(0, item);
    }
    employee.SetCustomItemsAmount(0, BalFromCents(-NewestNumber()));
    const std::string name = std::to_string(employee.GetRecNum());
    return DescribeResult(host::SaveEmployee(employee), "changed the deduction of person " + name);
}

std::string Actions::Dismiss() {
    CPayrollEmployee employee(static_cast<std::int32_t>(PickRecord(people)));
    // The numbers are read before the deletion, for the same reason as in DeleteOne.
    const std::string name =
        std::to_string(employee.GetRecNum()) + ", ID " + std::to_string(employee.GetPayrollServiceID());
    return DescribeResult(host::DeleteEmployee(employee), "deleted person " + name);
}

std::string Actions::EditItem() {
    CCPayItem item(static_cast<std::int32_t>(PickRecord(items)));
    const std::string name = item.GetName().str();
    // Keeps only the first word, so names do not grow with repeated edits: "Night shift 512"
    // becomes "Night no. " and a number, and the next edit replaces just the number. A name
    // without a space is kept whole.
    item.SetName(name.substr(0, name.find(' ')) + " no. " + std::to_string(NewestNumber()));
    return DescribeResult(host::SavePayItem(item), "renamed item " + name);
}

std::string Actions::MakeItem() {
    const std::string hourlyItems =
        "SELECT rec FROM pay_item WHERE type = " + std::to_string(HourlyItem) + " AND deleted = 0";
    // An existing hourly item lends its expense account to the new one.
    const CCPayItem like(static_cast<std::int32_t>(PickRecord(hourlyItems)));
    CCPayItem item(CAbstractEdListElement::newRecord);
    item.SetName("Night shift " + std::to_string(Pick(100000)));
    item.SetPayItemType(HourlyItem);
    item.SetW2Tracking(1);
    item.SetExpenseAccount(like.GetExpenseAccount());
    const host::EditResult result = host::SavePayItem(item);
    const std::string name = item.GetName().str() + ", ID " + std::to_string(item.GetPayrollServiceID());
    return DescribeResult(result, "made item " + name);
}

std::string Actions::DropItem() {
    CCPayItem item(static_cast<std::int32_t>(PickRecord(items)));
    const std::string name = item.GetName().str() + ", ID " + std::to_string(item.GetPayrollServiceID());
    return DescribeResult(host::DeletePayItem(item), "deleted item " + name);
}

// --- windows that stay open

// Opens a record either with its lock, as after the user has typed something, or without, so that others can change it.
std::string Actions::Open() {
    const bool lock = Pick(2) == 0;
    // The close function holds copies of the shared pointer, the save function and the name. The
    // record therefore lives on after this method returns, for as long as its window is in the
    // list.
    const auto stay = [&](auto record, auto save, const std::string& name) {
        // The lock is tried only if it is wanted. If it cannot be had, the window still opens, but
        // counts as unlocked.
        const bool locked = lock && record->AcquireWriteLock();
        const auto close = [record, save, name] {
            return DescribeResult(save(*record), "closed the window of " + name);
        };
        m_windows.push_back({locked, close});
        return (locked ? "opened and locked " : "opened ") + name;
    };
    if (Pick(4) == 0) {
        const auto person = std::make_shared<CPayrollEmployee>(static_cast<std::int32_t>(PickRecord(people)));
        // The change stays in memory until the window is closed, when others may have saved the
        // same person.
        person->SetTel2("(212) 555-" + std::to_string(1000 + Pick(9000)));
        return stay(person, host::SaveEmployee, "person " + std::to_string(person->GetRecNum()));
    }
    // Shared because std::function has to be able to copy what it holds, which a unique_ptr does
    // not allow.
    const std::shared_ptr<CPaycheck> paycheck = Read<CPaycheck>(PickRecord(livePaychecks));
    if (!paycheck) return "nothing to open";
    const std::string name = Describe(*paycheck);
    switch (Pick(3)) {
    case 0: return stay(paycheck, host::VoidTransaction, name + " to void it");
    case 1: return stay(paycheck, host::DeleteTransaction, name + " to delete it");
    // Only this case edits the paycheck; the two above leave it as read and act on it at closing.
    default: paycheck->SetMemo("typed long ago");
    }
    return stay(paycheck, host::SaveTransaction, name);
}

std::string Actions::Close() {
    if (m_windows.empty()) return "no window is open";
    // The window opened last closes first. It leaves the list before its action runs, so it is
    // gone even if the save is refused.
    const Window last = std::move(m_windows.back());
    m_windows.pop_back();
    return last.close();
}

// --- the payroll service

// An exception is how the host layer reports a failed read.
std::string Actions::Send() try {
    // The boxes left from earlier commands would otherwise be reported as those of this send.
    m_desk.boxes.clear();
    const host::SendReport report = host::SendPayroll();
    using Text = host::SendReport::Text;
    const auto confirmed = std::ranges::find(report.responses, Text::VendorConfirmation, &Text::kind);
    std::string shown;
    const std::string claim = ResourceText(text::VendorPaymentsSent).str();
    // A confirmation counts only if the service's response contains it and the user was also shown
    // the matching box. The detail then tells whether all payments went out or some were left out.
    if (confirmed != report.responses.end() && std::ranges::find(m_desk.boxes, claim, &Box::text) != m_desk.boxes.end())
        shown = confirmed->detail.find("Left out of this send") == std::string::npos
                    ? vendorsConfirmed
                    : " [some payments left out]";
    for (const Box& box : m_desk.boxes) shown += " [" + box.text + "]";
    // Tested before the outcomes below, because a queue that remains is a failure however the send
    // itself ended.
    if (COfxPayrollQueue::GetQueue()) return "FAILED: the queue is still there";
    // The order of these returns sets which fact is named: lateness before old paychecks, and
    // those before the plain status.
    if (report.heldBack == host::HeldBack::TooLate) return "too late:" + shown;
    if (report.sent && host::TooOldPaychecksWait()) return "sent, but some paychecks are too old:" + shown;
    return (report.sent ? "sent, status " : "not sent, status ") + std::to_string(report.status) + ":" + shown;
} catch (const StoreError& error) {
    return std::string("stopped: ") + error.what();
}

// Takes the paychecks that are too old for any send out of it.
std::string Actions::Verify() {
    VerifyStuckPaychecks(/*fix=*/true);
    return host::TooOldPaychecksWait() ? "not repaired" : "repaired";
}

// An update without an upload. It frees the paychecks whose post never reached the service.
std::string Actions::Update() {
    // Counts the paychecks whose payrollEverSent is 2. It is called once on each side of the
    // request, so the outcome shows how many were freed.
    const auto unanswered = [] {
        Statement count("SELECT count(*) FROM trans WHERE payrollEverSent = 2");
        return std::to_string(count.Step() ? count.Int(0) : -1);
    };
    const std::string before = unanswered();
    const std::string outcome = PSSendUpdateRequestOnly(true, false, false) ? "updated" : "not updated";
    return outcome + ", unanswered paychecks: " + before + " before, " + unanswered() + " after";
}

// Checks that the idle user holds no transaction or lock. Windows without a lock may stay open.
std::string Actions::CheckIdle() {
    // Locked windows are dropped without their action, so their changes are lost. This has to
    // precede the count below, which would otherwise find the locks of these windows.
    std::erase_if(m_windows, [](const Window& window) { return window.locked; });
    if (CompanyFile::Active()->Depth() != 0) return "FAILED: a host transaction is open";
    const std::size_t held = HeldLocks().size();
    if (held != 0) return "FAILED: " + std::to_string(held) + " locks are held";
    return host::PayrollWaits() ? "payroll waits" : "nothing waits";
}

// --- command dispatch

std::string Actions::Do(std::istream& command) {
    static const std::map<std::string, std::string (Actions::*)()> verbs{
        {"pay", &Actions::Pay},
        {"change", &Actions::Change},
        {"remark", &Actions::ChangeAllButPay},
        {"void", &Actions::Void},
        {"delete", &Actions::Delete},
        {"hire", &Actions::Hire},
        {"person", &Actions::EditPerson},
        {"deduction", &Actions::EditDeduction},
        {"dismiss", &Actions::Dismiss},
        {"item", &Actions::EditItem},
        {"makeitem", &Actions::MakeItem},
        {"dropitem", &Actions::DropItem},
        {"open", &Actions::Open},
        {"close", &Actions::Close},
        {"send", &Actions::Send},
        {"look", &Actions::CheckIdle},
        {"agency", &Actions::PayAgency},
        {"payment", &Actions::ChangePayment},
        {"regret", &Actions::DeleteOrVoidPending},
        {"update", &Actions::Update},
        {"verify", &Actions::Verify},
        {"postpone", &Actions::Postpone},
        {"vendor", &Actions::PayVendor},
        {"recall", &Actions::VoidVendorPayment},
        {"recallold", &Actions::VoidTooOld},
        {"withdraw", &Actions::VoidWaitingPayment},
        {"hold", &Actions::Hold},
        {"tax", &Actions::PayTax},
        {"form", &Actions::FileForm},
        {"sync", &Actions::Synchronise},
        {"token", &Actions::SetTokenBack},
    };
    std::string verb, failure;
    std::int32_t place = 0;
    std::uint64_t seed = 0;
    while (command >> verb && verb == "fail" && command >> failure >> place) failures::Plan(failure, place);
    // The loop above stops at the first word other than "fail", which is the verb. In "fail write
    // 12 void 4711" it plans one failure, leaves "void" in verb, and the seed becomes 4711.
    command >> seed;
    // Seeding per command makes its choices independent of how many numbers earlier commands drew,
    // so it can be repeated in a shorter sequence.
    m_random.seed(seed);
    HttpClient::Record(true);
    m_requestsSeen = 0;
    const std::int32_t unexpected = UnexpectedCount();
    // An unknown or missing verb makes at() throw std::out_of_range.
    std::string outcome = (this->*verbs.at(verb))();
    // Has to be asked before Clear, which is there to keep a failure that was not reached from
    // striking a later command.
    if (failures::AnyPending()) outcome += " (the failure was not reached)";
    failures::Clear();
    // Messages still in the queue run before the count is compared, so that a box they bring up is
    // charged to this command.
    host::RunMessages();
    if (UnexpectedCount() != unexpected) outcome = "FAILED: something unexpected was shown, see the log; " + outcome;
    return outcome;
}
