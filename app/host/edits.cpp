#include "app/host/edits.h"

#include "app/host/editchecks.h"
#include "app/host/employeefields.h"
#include "app/host/failures.h"
#include "foundation/deletedlogs.h"
#include "host/commandhub/runner.h"
#include "host/filingbridge/blobs.h"
#include "host/hostbase/query.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/liability.h"
#include "host/postings/paycheck.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/selfadjusting.h"
#include "rules/paycheckrules.h"
#include "service/behaviours.h"
#include "service/markandnumber.h"
#include "service/psmark.h"
#include "service/servicestates.h"
#include "service/validate.h"
#include "sync/employeenotification.h"
#include "sync/nonddhelper.h"
#include "sync/payrollservicehelper.h"
#include "updates/paystubstore.h"

#include <algorithm>

namespace host {
namespace {

EditResult InUse() { return {EditOutcome::InUse, 0, "Another user is changing it. Try again in a moment."}; }
EditResult Failed(std::int32_t code = 0) {
    return {EditOutcome::Failed, code, "The company file could not be written. " + WhyNotWritten()};
}
EditResult NotChecked() { return {EditOutcome::Failed, E_FAIL, "The company file could not be read."}; }
EditResult Finish(RollbackOnExit& edit) { return edit.Commit() ? EditResult() : Failed(); }

// --- payroll transactions

// Returns the library's helper for the transaction's kind. Its destructor is not virtual, but a shared_ptr calls the
// right one.
std::shared_ptr<CPayrollServiceHelper> HelperFor(CPayrollTransaction& transaction) {
    if (auto* paycheck = dynamic_cast<CPaycheck*>(&transaction))
        return std::make_shared<CPaycheckPayrollServiceHelper>(paycheck);
    if (auto* balance = dynamic_cast<CBeginBal*>(&transaction))
        return std::make_shared<CBeginBalPayrollServiceHelper>(balance);
    if (auto* payment = dynamic_cast<CLiabilityCheck*>(&transaction))
        return std::make_shared<CLiabilityCheckPayrollServiceHelper>(payment);
    if (auto* adjustment = dynamic_cast<CLiabilityAdjust*>(&transaction))
        return std::make_shared<CLiabilityAdjustPayrollServiceHelper>(adjustment);
    if (auto* refund = dynamic_cast<CLiabilityRefund*>(&transaction))
        return std::make_shared<CLiabilityRefundPayrollServiceHelper>(refund);
    return std::make_shared<CPayrollServiceHelper>(&transaction);
}

EditResult Refuse(CPayrollServiceHelper& helper, std::int32_t code) {
    if (code == E_FAIL) return NotChecked();
    char text[256] = "";
    if (!helper.GetErrorStringForResult(code, text)) HandlePayrollServiceErrors(code); // shows its message itself
    return {EditOutcome::Refused, code, text};
}

bool KeepsItsDate(CPayrollTransaction& transaction) {
    const TransTag* stored = transaction.GetTEditHandle()->GetStoredTrans();
    return stored && stored->GetTarget(0)->GetDate() == transaction.GetDate();
}

// Opening balances may not be dated in years for which the payroll service handles the taxes.
std::int32_t CheckOpeningDate(CPayrollTransaction& transaction, CPayrollServiceHelper& helper) {
    auto* balance = dynamic_cast<CBeginBalPayrollServiceHelper*>(&helper);
    if (!balance || KeepsItsDate(transaction)) return 0;
    const std::int32_t result = balance->ValidateDate(transaction.GetDate());
    return result < 0 ? result : balance->IsAfterActiveDate();
}

// Runs before locking, while the stored record is still the one that the user has seen.
std::int32_t CheckChange(CPayrollTransaction& transaction, CPayrollServiceHelper& helper) {
    const std::int32_t code = CheckOpeningDate(transaction, helper);
    return code < 0 ? code : helper.PreLockValidate();
}

// Only paychecks have a message. The library's result says nothing, so the blob storage shows whether it was stored.
bool StorePaystubMessage(const CPayrollTransaction& transaction, PAYCHECK_EVENT_TYPE event) {
    if (transaction.GetView() != TVIEW_PAYCHECK) return true;
    const auto record = static_cast<std::int32_t>(transaction.GetRecNum());
    const std::uint64_t savesBefore = BlobUnprotectedStorage::SaveCount();
    if (event == PaycheckDeleted) {
        SvcMsgDeleteThisMessage(event, record, static_cast<std::int32_t>(transaction.GetTimeStamp()),
                                static_cast<std::int32_t>(transaction.GetModTime()));
    } else {
        SvcMsgSaveMaster(event, record);
    }
    return BlobUnprotectedStorage::SaveCount() != savesBefore;
}

// Commits the edit. A paycheck changes its employee's record, which holds the last paycheck.
EditResult FinishAndNotify(RollbackOnExit& edit, const CPayrollTransaction& transaction) {
    EditResult result = Finish(edit);
    if (result && transaction.GetView() == TVIEW_PAYCHECK) {
        const CPayrollEmployee employee(transaction.GetPayee());
        CNotifyEmployeeUpdatedByTxn(&employee).NotifyAll();
    }
    return result;
}

// The caller holds the write lock.
EditResult Write(CPayrollTransaction& transaction, CPayrollServiceHelper& helper, PAYCHECK_EVENT_TYPE event) {
    RollbackOnExit edit;
    if (!edit) return Failed();
    const std::int32_t prepared = helper.SetDataBeforeRecord();
    if (prepared == RESULT_WAS_SENT) return Refuse(helper, prepared);
    if (prepared == RESULT_NOT_PREPARED || transaction.Save() < 0) return Failed(prepared);
    if (!StorePaystubMessage(transaction, event)) return Failed();
    EditResult result = FinishAndNotify(edit, transaction);
    result.marked = prepared >= 0;
    return result;
}

EditResult LockAndSave(CPayrollTransaction& transaction) {
    const auto helper = HelperFor(transaction);
    if (const std::int32_t code = CheckChange(transaction, *helper); code < 0) return Refuse(*helper, code);
    const WriteLockGuard lock(transaction); // reads the stored marks again
    if (!lock) return InUse();
    if (transaction.PutsMoneyIntoVoid()) {
        return {EditOutcome::Refused, 0, "The transaction has been voided, so your changes were not saved."};
    }
    return Write(transaction, *helper, transaction.GetRecNum() == 0 ? PaycheckCreated : PaycheckChanged);
}

EditResult LockAndVoid(CPayrollTransaction& transaction, CPayrollServiceHelper& helper) {
    const WriteLockGuard lock(transaction); // held during the prompt, so no send can take it
    if (!lock) return InUse();
    const std::int32_t code = helper.Void();
    if (code == E_FAIL) return NotChecked();
    if (code < 0) return {EditOutcome::Refused, code}; // already shown
    return transaction.Void() < 0 ? Failed() : Write(transaction, helper, PaycheckVoided);
}

EditResult ResultOf(TaxRecalculation recalculation) {
    switch (recalculation) {
    case TaxRecalculation::Done: return {};
    case TaxRecalculation::NoTaxTable:
        return {EditOutcome::Refused, 0, "There is no tax table to calculate the taxes. Get payroll updates first."};
    case TaxRecalculation::NoRate:
        return {EditOutcome::Refused, 0, "A tax has no rate in per cent. Enter it in the payroll checkup."};
    case TaxRecalculation::ExceedsPay:
        return {EditOutcome::Refused, 0, "The taxes that this quarter still lacks exceed the pay. Correct them first."};
    case TaxRecalculation::NotRead: break;
    }
    return {EditOutcome::Failed, 0, "The wages and taxes of this year could not be read."};
}

// --- records of lists

// `follow` makes the dependent changes in the same transaction.
template <class Record, class Follow>
EditResult SaveRecord(Record& record, Follow follow) {
    const WriteLockGuard lock(record);
    if (!lock) return InUse();
    RollbackOnExit edit; // blocks other writers, so an unused name stays unused
    if (!edit) return Failed();
    if (record.Validate() < 0) return {EditOutcome::Refused, 0, "The name is missing or taken, or a field is wrong."};
    if (!MarkAndNumber(record) || !record.Save() || !follow()) return Failed();
    return Finish(edit);
}

// `log` records the deletion for the payroll service, by service ID.
template <class Record, class IsUsed, class Log>
EditResult DeleteRecord(Record& record, IsUsed isUsed, Log log) {
    const WriteLockGuard lock(record);
    if (!lock) return InUse();
    RollbackOnExit edit; // blocks other writers from starting to use the record
    if (!edit) return Failed();
    const ReadWatch reads; // the record may be in use, or known to the service
    if (isUsed())
        return {EditOutcome::Refused, 0, record.GetName().str() + " is in use and can only be made inactive."};
    const std::int16_t id = record.GetPayrollServiceID();
    if ((id != 0 && !log(id)) || reads.Failed() || !record.DeleteElement()) return Failed();
    return Finish(edit);
}

// Also returns true if the query fails.
bool HasTransactions(ColumnId column, const CAbstractEdListElement& record) {
    DQEWrapper query;
    query.SetTransForPayroll(); // own lines too: a paycheck may have a payee and no pay yet
    query.SetTrans(RowKind::WithDrafts);
    query.SetSelect(column);
    query.SetStatement(column, SelectOp::Equal, record.GetRecNum());
    query.SetExistsOnly();
    return !query.DoQuery().Succeeded() || query.ResultExists();
}

bool HasEmployees(const CCPayItem& item) {
    return std::ranges::any_of(Records<CPayrollEmployee>(EmployeeView, ShowInactive),
                               [&](const CPayrollEmployee& employee) { return employee.PayItemInUse(item); });
}

} // namespace

EditResult SaveNewPaycheck(CPaycheck& paycheck, const CheckedPayDate& date) {
    if (!date.Result()) return date.Result();
    paycheck.SetDate(date.Date());
    if (EditResult checked = CheckLastPaycheck(paycheck); !checked) return checked;
    return LockAndSave(paycheck);
}

EditResult SaveWithNewTaxes(CPaycheck& copy, const CheckedPayDate& date) {
    if (!date.Result()) return date.Result();
    copy.SetDate(date.Date());
    const ReadWatch reads;
    const bool paysByCheck = // a company without an account pays its deposits in another way
        HasPSUserID() && !DirectDepositIsInUse() && copy.GetNumPayLines(CPaycheck::depositLines) != 0;
    if (reads.Failed()) return NotChecked();
    if (paysByCheck) {
        copy.RemovePayLines(CPaycheck::depositLines);
        copy.SetToBePrinted(true);
    }
    const EditResult calculated = ResultOf(RecalculateTaxes(copy));
    return calculated ? SaveNewPaycheck(copy, date) : calculated;
}

EditResult SaveOpeningBalance(const CPayrollEmployee& employee, DateType32 date,
                              const std::map<std::int32_t, std::int64_t>& amounts) {
    std::unique_ptr<CBeginBal> balance;
    const CAccnt equity = CAccnt::FindSpecial(OpeningBalances);
    if (!equity.IsValid() || CBeginBal::Create(0, nullptr, balance) < 0 || balance->SetDate(date) < 0 ||
        balance->SetPayPeriodBegin(date) < 0 || balance->SetPayPeriodEnd(date) < 0 || balance->SetPayee(employee) < 0 ||
        balance->SetAccount(equity) < 0) {
        return Failed();
    }
    for (const auto& [record, cents] : amounts) {
        const CCPayItem item(record);
        CCalcPayItem* const line = item.IsValid() ? balance->NewPayLine(CBeginBal::otherLines) : nullptr;
        if (!line) return Failed();
        const bool withheld = item.GetPayItemType() == DeductionItem || (item.IsTax() && !item.IsCompanyPaidTax());
        line->SetPayItem(item);
        line->amount = BalFromCents(withheld ? -cents : cents);
    }
    if (EditResult calculated = ResultOf(CalculateWageBases(*balance)); !calculated) return calculated;
    if (BalToCents(balance->GetAmount()) > 0) return {EditOutcome::Refused, 0, "More is withheld than was paid."};
    for (std::int32_t i = 0; TargType* const line = balance->GetLine(i); ++i) line->SetIsBeginBal(1);
    return LockAndSave(*balance);
}

EditResult SaveTransaction(CPayrollTransaction& transaction) {
    auto* paycheck = dynamic_cast<CPaycheck*>(&transaction);
    if (!paycheck) return LockAndSave(transaction);
    if (paycheck->GetTEditHandle()->GetRecNum() == 0)
        return SaveNewPaycheck(*paycheck, CheckedPayDate(paycheck->GetDate()));
    const EditResult checked =
        KeepsItsDate(*paycheck) ? EditResult() : CheckTaxTable(paycheck->GetDate(), /*show=*/true);
    return checked ? LockAndSave(transaction) : checked;
}

EditResult VoidTransaction(CPayrollTransaction& transaction) {
    const auto helper = HelperFor(transaction);
    if (const std::int32_t code = CheckChange(transaction, *helper); code < 0) return Refuse(*helper, code);
    const EditResult result = LockAndVoid(transaction, *helper);
    if (result) helper->CallShowSendToHalvernDialog();
    return result;
}

EditResult DeleteTransaction(CPayrollTransaction& transaction) {
    const auto helper = HelperFor(transaction);
    if (const std::int32_t code = helper->PreLockValidateForDelete(); code < 0) return Refuse(*helper, code);
    const WriteLockGuard lock(transaction);
    if (!lock) return InUse();
    RollbackOnExit edit;
    if (!edit || transaction.Delete() < 0) return Failed();
    if (const std::int32_t code = helper->FinishDeleteTransData(); code < 0) {
        const bool failed = code == E_FAIL || code == RESULT_NOT_PREPARED;
        return failed ? Failed(code) : Refuse(*helper, code);
    }
    return StorePaystubMessage(transaction, PaycheckDeleted) ? FinishAndNotify(edit, transaction) : Failed();
}

std::unique_ptr<CPaycheck> CopyPaycheck(std::uint32_t transaction, std::unique_ptr<TXNConfirm> confirm) {
    const ReadWatch reads; // a line whose payroll item cannot be read would not count as pay or tax
    std::unique_ptr<CPaycheck> copy;
    TransTag from;
    if (!TransTag::ReadTrans(transaction, &from) || from.GetMaster()->Fields().view != TVIEW_PAYCHECK ||
        CPaycheck::Create(0, std::move(confirm), copy) < 0) {
        return nullptr;
    }
    TransTag& to = *copy->GetTEditHandle()->GetTrans();
    TransRecord& head = to.GetMaster()->Fields();
    head = from.GetMaster()->Fields();
    head.timeStamp = head.modTime = 0;
    if (!head.document.empty()) head.toBePrinted = true; // a check: it gets its number when it is printed
    head.document.clear();
    head.isVoid = head.cancelledRun = false;
    for (std::int32_t i = 0; i <= from.GetNumTargets(); ++i) {
        TargType& line = i == 0 ? *to.GetTarget(0) : to.AddTarget();
        line = *from.GetTarget(i);
        line.SetRecNum(0);
        line.SetCleared(LINE_NOT_CLEARED);
        line.SetReconcileDate(NullDate);
        line.Fields().ytdBefore = BalType(); // worked out when it is saved
    }
    HelperFor(*copy)->FillInTxn(&from);
    copy->GetNumPayLines(CPaycheck::hourlyLines); // from now on the lines belong to the paycheck
    return reads.Failed() ? nullptr : std::move(copy);
}

void PaychecksWereMade() {
    NonDDHelper::GetInstance().TrackForTargetBaseIdentification();
    NonDDHelper::GetInstance().UserRoleBasedTracking();
    ExecuteCommandDelayed({"vxw:process_payroll_nondd_data", "accessPoint=POST_PAYCHECK_CREATION"});
}

EditResult SaveEmployee(CPayrollEmployee& employee) {
    if (EditResult checked = CheckEmployee(employee); !checked) return checked;
    if (EditResult checked = CheckEmployeeFields(employee); !checked) return checked;
    return SaveRecord(employee, [] { return true; });
}

EditResult SavePayItem(CCPayItem& item) {
    if (EditResult checked = CheckPayItem(item); !checked) return checked;
    const bool isNew = !item.IsNotNew();
    return SaveRecord(item, [&] { return isNew || PSMarkEmpAndTxForPayItem(item, false); });
}

EditResult DeleteEmployee(CPayrollEmployee& employee) {
    const auto isUsed = [&] { return HasTransactions(Col::Employee, employee); };
    return DeleteRecord(employee, isUsed, [](std::int16_t id) {
        return !EmployeeManagement::SubscriptionDrivenBehaviors().ShouldAddEmployeeToDeletedLog() ||
               CWendraDeletedItemsLog().AppendEmp(id);
    });
}

EditResult DeletePayItem(CCPayItem& item) {
    const auto isUsed = [&] { return HasTransactions(Col::PayItem, item) || HasEmployees(item); };
    return DeleteRecord(item, isUsed, [](std::int16_t id) {
        return !EmployeeManagement::SubscriptionDrivenBehaviors().ShouldAddPayItemToDeletedLog() ||
               CWendraDeletedItemsLog().AppendPayItem(id);
    });
}

} // namespace host
