#include "sync/payrollservicehelper.h"

#include "foundation/checkedreads.h"
#include "foundation/deletedlogs.h"
#include "foundation/payrolltracking.h"
#include "foundation/recordchange.h"
#include "foundation/supportmodes.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/filingbridge/eferecords.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/texts.h"
#include "host/hostbase/writelockguard.h"
#include "host/ledgerentries/payitem.h"
#include "host/postings/liability.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/payrolltransaction.h"
#include "resources/texts/payrollitems.h"
#include "resources/texts/restrictions.h"
#include "rules/paycheckrules.h"
#include "rules/restrictiongate.h"
#include "service/accountreturn.h"
#include "service/behaviours.h"
#include "service/payqueries.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"
#include "service/validate.h"
#include "sync/markingrules.h"
#include "sync/paycheckmarkingprocessor.h"

#include <vector>

using EmployeeManagement::PaycheckMarkingProcessor;

namespace {

TransTag* StoredRecord(CPayrollTransaction* transaction) { return transaction->GetTEditHandle()->GetStoredTrans(); }

bool IsPaycheckView(TViewType view) { return view == TVIEW_PAYCHECK || view == TVIEW_BEGINBALCHECK; }

bool IsUnanswered(const CPayrollTransaction& transaction) { return transaction.GetPayrollEverSent() == SentUnanswered; }

// The service may have paid an unanswered paycheck, and its deletion could not be sent. It can only be voided.
bool MustAwaitResponse(const CPayrollTransaction& transaction) {
    return IsUnanswered(transaction) && !GetSupportModes().restrictionsSuspended &&
           EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadPayrollData();
}

DateType32 ReportingDate(const CPayrollTransaction& transaction) {
    if (IsPaycheckView(transaction.GetView())) return transaction.GetDate();
    return ViewHasThruDate(transaction.GetView()) ? transaction.GetPeriodDate() : DateType32();
}

bool IsPaidByDeposit(CPayrollTransaction& transaction) {
    TEditTag* edit = transaction.GetTEditHandle();
    return transaction.GetView() == TVIEW_PAYCHECK && IsDirectDepositPaycheck(edit) &&
           !(transaction.GetEditState() == CTransaction::Recorded && IsDDPaychFromCancelledPR(edit));
}

// A stored deposit without a service ID was paid in another way, unless its date is still to come, or before the
// company cancelled its service. A draft has not been paid yet.
bool IsPaidElsewhere(CPayrollTransaction& transaction) {
    const TransTag* const stored = StoredRecord(&transaction);
    return stored && !stored->GetMaster()->Fields().isDraft && HasDirectDepositTarget(*stored) &&
           IsPaidByDeposit(transaction) && !transaction.IsVoid() && transaction.GetPayrollServiceID() == 0 &&
           (transaction.GetPayrollEverSent() != NeverSent || transaction.GetDate() < GetSystemDate());
}

// Before direct deposit is active, no send takes new deposits unless another service is active. Without it, the service
// only stores them. A company without an account pays its deposits in another way.
bool NobodyPaysNewDeposits() { return DirectDepositIsInUse() ? !AnyServiceIsActive() : HasPSUserID(); }

// Whether an edit makes a deposit that nobody would pay. A stored deposit may have been paid in another way, and must
// stay open to edits and voids. A company that awaits its direct deposit may not move it ahead, since it would expect
// the service to pay it.
bool AddsUnpaidDeposit(CPayrollTransaction& paycheck) {
    if (!NobodyPaysNewDeposits() || paycheck.IsDraft() || paycheck.IsVoid() || paycheck.GetDate() < GetSystemDate() ||
        !IsPaidByDeposit(paycheck))
        return false;
    const TransTag* const stored = StoredRecord(&paycheck);
    if (!stored || stored->GetMaster()->Fields().isDraft || !HasDirectDepositTarget(*stored)) return true;
    return DirectDepositIsInUse() && paycheck.GetPayrollServiceID() == 0 &&
           stored->GetMaster()->GetDate() != paycheck.GetDate();
}

std::int64_t DepositedCents(const TransTag& paycheck) {
    std::int64_t cents = 0;
    for (std::int32_t i = 1; i <= paycheck.GetNumTargets(); ++i) {
        const TargType& line = *paycheck.GetTarget(i);
        if (line.GetHasPayItem() && line.GetPayItem().IsDirDep()) cents += line.GetAmount().value;
    }
    return cents;
}

// Whether an edit changes what a sent paycheck deposits. A modification pays nothing, so the employee would get the old
// amount. A check may take the place of the deposits.
bool ChangesSentDeposits(CPayrollTransaction& paycheck) {
    const TransTag* const stored = StoredRecord(&paycheck);
    if (!stored || paycheck.IsVoid()) return false;
    const std::int64_t deposited = DepositedCents(*paycheck.GetTEditHandle()->GetTrans());
    return deposited != 0 && deposited != DepositedCents(*stored) &&
           DoRestrictionsApply(RestrictIfEitherActive, false) &&
           !CanTransactionBeChangedWithoutRestrictions(paycheck.GetTEditHandle());
}

// Whether an edit leaves less pay than the deposits that are still to be paid. The check would take the difference,
// with a negative amount, and the employee would get too much. An excess that is stored already stays open to a void.
bool DepositsMoreThanPay(CPayrollTransaction& paycheck) {
    if (!DirectDepositIsInUse() || paycheck.IsDraft() || paycheck.IsVoid() ||
        paycheck.GetPayrollEverSent() != NeverSent || !IsPaidByDeposit(paycheck) || IsPaidElsewhere(paycheck))
        return false;
    const BalType booked = paycheck.GetAmount(); // negative for a check with money
    const TransTag* const stored = StoredRecord(&paycheck);
    const bool isNew = !stored || stored->GetMaster()->Fields().isDraft;
    return booked.value > 0 && (isNew || booked != stored->GetTarget(0)->GetAmount());
}

// Whether the object has an ID from a save that was rolled back, or from the transaction that it is a copy of. The next
// ID was rolled back too, so another transaction has that ID or will get it.
bool HasUnstoredID(CPayrollTransaction& transaction) {
    const TransTag* const stored = StoredRecord(&transaction);
    return !PayrollServiceDownloadingData() && (!stored || stored->GetTarget(0)->GetPayrollServiceID() == 0);
}

bool IsMarkingExempt(const CPayrollTransaction* transaction) {
    const auto* balance = dynamic_cast<const CBeginBal*>(transaction);
    return balance && balance->IsMarkingExempt();
}

// Direct-deposit paychecks carry a memo that says so.
Util::TString DepositMemo() { return ResourceText(text::DirectDepositMemo); }

void CleanMemo(CPayrollTransaction& transaction) {
    const char* memo = transaction.GetMemo();
    if (memo && DepositMemo() == memo) transaction.SetMemo("");
}

void ShowAsDeposit(CPayrollTransaction& transaction) {
    transaction.GetAccountLine().SetCleared(LINE_CLEARED);
    const char* memo = transaction.GetMemo();
    if (!memo || *memo == '\0') transaction.SetMemo(DepositMemo().c_str());
}

void TakeOffService(CPayrollTransaction& transaction) {
    transaction.SetOnService(false);
    transaction.SetOnlineState(ONLINE_NOT_TO_SEND);
    transaction.SetPayrollServiceID(0);
    CleanMemo(transaction);
    // A former deposit has its cleared mark from ShowAsDeposit, a check has it from the bank reconciliation.
    const TransTag* const stored = StoredRecord(&transaction);
    if (stored && HasDirectDepositTarget(*stored)) transaction.GetAccountLine().SetCleared(LINE_NOT_CLEARED);
}

// Passes a paycheck to all marking handlers, which see what the hook has set.
using Process = void (PaycheckMarkingProcessor::*)(EmployeeManagement::IPayrollTransaction&,
                                                   std::vector<Util::Status>&);
std::int32_t RunMarking(CPayrollTransaction* paycheck, Process process) {
    EmployeeManagement::PayrollTransactionProxy proxy(*paycheck, StoredRecord(paycheck));
    std::vector<Util::Status> results;
    PaycheckMarkingProcessor processor;
    const ReadWatch reads;
    (processor.*process)(proxy, results);
    if (reads.Failed()) return RESULT_NOT_PREPARED; // the host aborts the edit
    return processor.AllStatusesSucceeded(results) ? 0 : E_FAIL;
}

bool HasAnyAmount(const TargType& line) {
    return line.GetAmount().IsNonZero() || line.GetWageBase().IsNonZero() || line.GetTipsWageBase().IsNonZero() ||
           line.GetIncomeSubjectToTax().IsNonZero();
}

// `date` is that of the payroll run that will carry the void.
bool LogTaxLine(const TargType& line, const CCPayItem& item, DateType32 date) {
    WendraPaycheckTaxLineTag record;
    record.payItem = item.GetPayrollServiceID();
    record.amount = line.GetAmount();
    record.wageBase = line.GetWageBase();
    record.tipsWageBase = line.GetTipsWageBase();
    record.date = date;
    if (CWendraVoidPaycheckLog().Append(&record)) return true;
    constexpr std::int32_t voidLogError = 1708, voidLogDetail = 315;
    FatalErrorHandler(voidLogError, {HERE}, voidLogDetail, 0);
    return false;
}

// The taxes of such a void are logged by date alone, so they could not follow the paycheck to another date.
bool VoidWaitsForTaxService(TransTag& stored) {
    TargType* const own = stored.GetTarget(0);
    return own->GetOnlineState() == ONLINE_TO_SEND && WendraIsVoid(&stored, VoidAmountsOnly) &&
           WendraTargEverAcked(own) && TaxServiceIsActive();
}

// Whether a new date moves a paycheck into the quarters whose taxes the service pays, or out of them.
bool MovesAcrossServiceStart(CPayrollTransaction& paycheck, DateType32 date) {
    const TransTag* const stored = StoredRecord(&paycheck);
    return stored && PSIsInOnServiceQtr(stored->GetTarget(0)->GetDate()) != PSIsInOnServiceQtr(date);
}

// Whether the stored paycheck is a check that has not been handed out yet. It has an ID already if the company uploads
// its checks too, but the service pays only deposits that are on the service.
bool IsStoredAsUnpaidCheck(CPayrollTransaction& paycheck) {
    const TransTag* const stored = StoredRecord(&paycheck);
    return stored && !HasDirectDepositTarget(*stored) && paycheck.GetDate() >= GetSystemDate();
}

// Whether the tax service has withdrawn the taxes of this check before it ended. A void gets them back.
bool TaxesWereWithdrawn(CPayrollTransaction& check) {
    const TransTag* const stored = StoredRecord(&check);
    return GetPPayrollDynPrefs()->GetWendraDtActive() != 0 && stored && !HasDirectDepositTarget(*stored) &&
           check.GetPayrollServiceID() != 0 && check.GetOnService() && check.GetPayrollEverSent() == EverSent;
}

// Applies to a stored transaction that the service has and that the restrictions protect.
bool IsProtected(CPayrollTransaction* transaction) {
    return DoRestrictionsApply(RestrictIfEitherActive, false) &&
           !CanTransactionBeChangedWithoutRestrictions(transaction->GetTEditHandle());
}
// Whether the service goes on counting a transaction that it has got from a service that has ended: it pays a deposit
// until it learns of a void, keeps the taxes of a check, and a company that has applied again goes on with all of them.
bool CountsAfterEnd(CPayrollTransaction& transaction) {
    const TransTag* const stored = StoredRecord(&transaction);
    if (!stored || !CanRestrict()) return false;
    const bool wasSent = transaction.GetPayrollEverSent() != NeverSent;
    const bool isStillToBePaid = HasDirectDepositTarget(*stored) && stored->GetMaster()->GetDate() >= GetSystemDate();
    if (isStillToBePaid && (wasSent || AccountHas(*stored->GetTarget(0)))) return true;
    return wasSent && (TaxesWereWithdrawn(transaction) || AppliesAgain());
}
bool IsRestrictedOnService(CPayrollTransaction* transaction) {
    return PSRestrictOnServicePayrollTx(StoredRecord(transaction), 0) != 0;
}
bool MustStay(CPayrollTransaction* liability) { return IsProtected(liability) && IsRestrictedOnService(liability); }

// The service may lack an employee whom it has never paid, and would refuse the whole upload. A paycheck changes its
// employee, which marks them, but an adjustment doesn't. An employee whom another user has open stays as they are.
bool MarkEmployeeOf(CPayrollTransaction& adjustment) {
    CPayrollEmployee employee(adjustment.GetAccountLine().GetSiblingName());
    if (!employee.IsValid() || employee.GetToSend()) return true;
    const RecordChange change = MarkEmployee(employee, /*toSend=*/true);
    return change == RecordChange::Done || change == RecordChange::InUse;
}

std::uint8_t CopyText(TextId id, char* text) {
    GetIndStringC(id.module, id.list, id.entry, text);
    return 1;
}

} // namespace

// --- saving

std::int32_t CPayrollServiceHelper::SetDataBeforeRecord() try {
    CPayrollTransaction& transaction = *m_pTransaction;
    const ReadWatch reads; // without the state of the services the transaction would be stored unmarked
    const bool isPaycheck = transaction.GetView() == TVIEW_PAYCHECK;
    const DateType32 date = ReportingDate(transaction);
    const bool deposit = IsPaidByDeposit(transaction);
    if (TaxServiceIsActive()) {
        // Direct deposit goes on until the tax service starts. After that, no send takes paychecks of earlier years.
        const bool isSent = DateSubjectToTaxService(date) || (deposit && date >= PSGetLastValidServiceDate());
        if (!isSent) return reads.Failed() ? RESULT_NOT_PREPARED : 0;
        if (!IsMarkingExempt(m_pTransaction)) {
            if (!deposit) CleanMemo(transaction);
            if (!Mark(date, deposit)) return RESULT_NOT_PREPARED;
        }
    } else if (isPaycheck && DirectDepositIsActive()) {
        const bool hasTaxes = !deposit && TaxesWereWithdrawn(transaction);
        if ((deposit || (hasTaxes && transaction.IsVoid())) && !Mark(date, deposit)) return RESULT_NOT_PREPARED;
        if (!deposit && !hasTaxes && ShouldUnmark()) TakeOffService(transaction);
    } else if (transaction.GetPayrollServiceID() != 0 && transaction.GetPayrollEverSent() != NeverSent &&
               (((deposit || (isPaycheck && TaxesWereWithdrawn(transaction))) && transaction.IsVoid()) ||
                AppliesAgain())) {
        // The service pays a deposit, and keeps the taxes of a check, until it learns of the void, which waits for
        // direct deposit to begin again. The first update after a new application would undo any change.
        if (!Mark(date, deposit)) return RESULT_NOT_PREPARED;
    }
    if (deposit && DirectDepositIsInUse()) ShowAsDeposit(transaction);
    return reads.Failed() ? RESULT_NOT_PREPARED : 0;
} catch (const StoreError& error) {
    return ReportAndReturn(error, RESULT_NOT_PREPARED);
}

bool CPayrollServiceHelper::Mark(DateType32 date, bool directDeposit) {
    CPayrollTransaction& transaction = *m_pTransaction;
    if (HasUnstoredID(transaction)) transaction.SetPayrollServiceID(0);
    if (IsPaidElsewhere(transaction)) return true;
    const bool isPaycheck = IsPaycheckView(transaction.GetView());
    if (transaction.GetPayrollServiceID() == 0) {
        if (!GiveID(date, directDeposit)) return false;
    } else {
        if (isPaycheck && transaction.GetPayrollEverSent() == NeverSent &&
            (MovesAcrossServiceStart(transaction, date) || (directDeposit && IsStoredAsUnpaidCheck(transaction))))
            transaction.SetOnService(PSIsInOnServiceQtr(date) || directDeposit);
        TransTag* current = transaction.GetTEditHandle()->GetTrans();
        // The log cannot tell kinds of transactions apart: a voided payment would be advised as more tax.
        const bool voidsPaycheck = isPaycheck && WendraIsVoid(current, VoidAmountsOnly);
        // Before its start, the tax service has withdrawn nothing that a void could give back.
        const bool voidsTaxes = voidsPaycheck && (!TaxServiceIsActive() || DateSubjectToTaxService(date));
        if (voidsTaxes && WendraTargEverAcked(current->GetTarget(0)) && SaveVoidInfo() < 0) return false;
    }
    if (PayrollServiceDownloadingData()) return true;
    transaction.SetOnlineState(ONLINE_TO_SEND);
    return transaction.GetView() != TVIEW_LIABADJUST || MarkEmployeeOf(transaction);
}

bool CPayrollServiceHelper::GiveID(DateType32 date, bool directDeposit) {
    CPayrollTransaction& transaction = *m_pTransaction;
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    const bool isPaycheck = IsPaycheckView(transaction.GetView());
    if (isPaycheck) transaction.SetOnService(PSIsInOnServiceQtr(date) || directDeposit);
    if (isPaycheck && transaction.IsDraft()) return true;
    const std::uint32_t id = isPaycheck ? counters.IncLocalNextPayCheckID() : counters.IncLocalNextPayrollTxID();
    transaction.SetPayrollServiceID(id);
    transaction.SetPayrollEverSent(NeverSent); // the mark of an earlier time with a service says nothing about this ID
    return id != 0;
}

bool CPayrollServiceHelper::ShouldUnmark() const {
    if (m_pTransaction->GetEditState() == CTransaction::NeverRecorded || IsUnanswered(*m_pTransaction)) return false;
    const TransTag* stored = StoredRecord(m_pTransaction);
    const TargType* line = stored ? stored->GetTarget(0) : nullptr;
    const bool wasMarked = line && line->GetReadUnderLock() && line->GetOnlineState() != ONLINE_NOT_TO_SEND;
    const bool everSent = m_pTransaction->GetPayrollEverSent() != NeverSent;
    const EmployeeManagement::SubscriptionDrivenBehaviors service;
    const bool uploadsChecks = service.CanUploadUsageData() || service.HasCloudFeatureActivatedInCompanyFile();
    if (!everSent && m_pTransaction->GetPayrollServiceID() != 0) return wasMarked || !uploadsChecks;
    if (everSent && uploadsChecks) return false; // the service knows later changes and the deletion by this ID
    if (!wasMarked || !PayrollStatus::IsOTSFixAvailable()) return false;
    TrackPayrollEvent(payrollCategory, "Event=Payroll_OTS_Fix, EventType=OTS_Draft_PC_ToBe_Cleared");
    return true;
}

std::int32_t CPayrollServiceHelper::SaveVoidInfo() {
    const TransTag* before = StoredRecord(m_pTransaction);
    if (!before) return 0;
    std::int32_t result = 0;
    for (std::int32_t i = 0; i <= before->GetNumTargets(); ++i) {
        const TargType& line = *before->GetTarget(i);
        const CCPayItem item = line.GetPayItem();
        if (!PSIsOnServiceTaxItem(item, line.GetMajorPayItem()) || !HasAnyAmount(line)) continue;
        if (!LogTaxLine(line, item, m_pTransaction->GetDate())) result = E_FAIL;
    }
    return result;
}

std::int32_t CPayrollServiceHelper::FillInTxn(TransTag*) {
    m_pTransaction->SetPayrollServiceID(0);
    m_pTransaction->SetPayrollEverSent(NeverSent);
    m_pTransaction->SetOnService(false);
    m_pTransaction->SetOnlineState(ONLINE_NOT_TO_SEND);
    return 0;
}

// --- voiding and deleting

std::int32_t CPayrollServiceHelper::Void() try {
    const ReadWatch reads;
    const WriteLockGuard lock(*m_pTransaction); // reads the marks again: it may have been sent since it was opened
    if (!lock) return E_FAIL;
    m_wasUnsent = m_pTransaction->GetPayrollEverSent() == NeverSent;
    if (PSRestrictVoidTx(m_pTransaction->GetTEditHandle())) return RESULT_VOID_REFUSED;
    return reads.Failed() ? E_FAIL : 0;
} catch (const StoreError& error) {
    return ReportAndReturn(error, E_FAIL);
}

void CPayrollServiceHelper::CallShowSendToHalvernDialog() try {
    ShowSendToHalvernDialog(m_pTransaction->GetTEditHandle());
} catch (const StoreError& error) {
    ReportFailedRead(error);
}

std::int32_t CPayrollServiceHelper::PreLockValidateForDelete() {
    const std::int32_t result = CheckDeletion();
    m_deletionAllowed = result >= 0;
    return result;
}

// The deletion of a payment that was posted but never acknowledged cannot be sent: its ID may be unknown to the
// service, or soon belong to a withdrawal. The next send resolves this.
std::int32_t CPayrollServiceHelper::CheckDeletion() try {
    const ReadWatch reads;
    if (MustAwaitResponse(*m_pTransaction)) return RESULT_WAS_SENT;
    const std::int32_t result = _PreLockValidateForDelete();
    if (reads.Failed()) return E_FAIL;
    if (result < 0 || IsPaycheckView(m_pTransaction->GetView()) || !IsProtected(m_pTransaction)) return result;
    return WendraTargEverAcked(&m_pTransaction->GetAccountLine()) ? result : RESULT_WAS_SENT;
} catch (const StoreError& error) {
    return ReportAndReturn(error, E_FAIL);
}

std::int32_t CPayrollServiceHelper::_PreLockValidateForDelete() {
    const TransTag* stored = StoredRecord(m_pTransaction);
    if (!stored || !(IsProtected(m_pTransaction) || CountsAfterEnd(*m_pTransaction))) return 0;
    for (std::int32_t i = 1; i <= stored->GetNumTargets(); ++i) {
        const CCPayItem item = stored->GetTarget(i)->GetPayItem();
        if (item.IsValid() && (item.GetOnPayrollService() || item.IsDirDep())) return RESULT_ITEM_ON_SERVICE;
    }
    return 0;
}

std::int32_t CPayrollServiceHelper::FinishDeleteTransData() try {
    if (m_deletionAllowed) { // the transaction may have been sent before it was locked
        if (const std::int32_t result = PreLockValidateForDelete(); result < 0) return result;
    }
    const ReadWatch reads;
    const bool sendsDeletions = EmployeeManagement::SubscriptionDrivenBehaviors().ShouldAddTransToDeletedLog();
    if (reads.Failed()) return E_FAIL;
    if (!sendsDeletions || PayrollServiceDownloadingData() || IsPaycheckView(m_pTransaction->GetView())) return 0;
    const std::uint32_t id = m_pTransaction->GetPayrollServiceID();
    if (id == 0 || !WendraTargEverAcked(&m_pTransaction->GetAccountLine())) return 0;
    return CWendraDeletedItemsLog().AppendPayrollTx(id) ? 0 : E_FAIL;
} catch (const StoreError& error) {
    return ReportAndReturn(error, E_FAIL);
}

// --- state tests

std::int32_t CPayrollServiceHelper::TestServiceStatus(PSServiceType type, PSServiceStatus status) {
    return PSTestServiceStatus(type, status) ? 0 : E_FAIL;
}

std::int32_t CPayrollServiceHelper::TransactionWasSent(std::int16_t serviceKinds) try {
    if (!DoRestrictionsApply(serviceKinds, false)) return 0;
    return CanTransactionBeChangedWithoutRestrictions(m_pTransaction->GetTEditHandle()) ? 0 : RESULT_WAS_SENT;
} catch (const StoreError& error) {
    return ReportAndReturn(error, E_FAIL);
}

std::uint8_t CPayrollServiceHelper::GetErrorStringForResult(std::int32_t result, char* text) {
    switch (result) {
    case RESULT_ITEM_ON_SERVICE: return CopyText(text::CannotDeleteItemsOnService, text);
    case RESULT_TRANSACTION_ON_SERVICE: return CopyText(text::CannotChangeOnService, text);
    case RESULT_WAS_SENT: return CopyText(text::CannotChangeSentTransaction, text);
    case RESULT_DEPOSIT_NOT_ACTIVE: return CopyText(text::DepositNotActive, text);
    case RESULT_DEPOSITS_EXCEED_PAY: return CopyText(text::DepositsExceedPay, text);
    case RESULT_PAYMENT_SUBMITTED: return CopyText(text::CannotChangeTaxPayment, text);
    default: return 0;
    }
}

// --- paychecks

CPaycheckPayrollServiceHelper::CPaycheckPayrollServiceHelper(CPaycheck* paycheck) : CPayrollServiceHelper(paycheck) {}

std::int32_t CPaycheckPayrollServiceHelper::PreLockValidate() try {
    m_wasUnsent = m_pTransaction->GetPayrollEverSent() == NeverSent;
    const ReadWatch reads;
    const bool addsUnpaidDeposit = AddsUnpaidDeposit(*m_pTransaction);
    const bool changesSentDeposits = ChangesSentDeposits(*m_pTransaction);
    const bool depositsMoreThanPay = DepositsMoreThanPay(*m_pTransaction);
    if (reads.Failed()) return E_FAIL;
    if (addsUnpaidDeposit) return RESULT_DEPOSIT_NOT_ACTIVE;
    if (changesSentDeposits) return RESULT_WAS_SENT;
    if (depositsMoreThanPay) return RESULT_DEPOSITS_EXCEED_PAY;
    if (m_pTransaction->GetEditState() != CTransaction::Recorded) return 0;
    const TargType& stored = *StoredRecord(m_pTransaction)->GetTarget(0);
    const DateType32 now = m_pTransaction->GetDate();
    std::uint8_t overridable = 0;
    if (now != stored.GetDate() && VoidWaitsForTaxService(*StoredRecord(m_pTransaction))) return RESULT_WAS_SENT;
    const std::int32_t result =
        PSRestrictPaycheckDate(stored.GetReadUnderLock() ? now : stored.GetDate(), now, &overridable, 0, 0, 0, 0);
    if (reads.Failed()) return E_FAIL;
    if (result >= 0 || !overridable) return result;
    const auto unlessConfirmed = [&](auto reason) {
        return m_pTransaction->GetConfirm().ConfirmPayChkDateChange(reason) == 1 ? 0 : result;
    };
    switch (result) {
    case DATE_LATE: return unlessConfirmed(TXNCONFIRM_DATE_LATE);
    case DATE_FIRST_OF_QUARTER: return unlessConfirmed(TXNCONFIRM_DATE_FIRST_OF_QUARTER);
    case DATE_CONDENSED_WITHOUT_SERVICE: return unlessConfirmed(TXNCONFIRM_DATE_CONDENSED);
    default: return result;
    }
} catch (const StoreError& error) {
    return ReportAndReturn(error, E_FAIL);
}

std::int32_t CPaycheckPayrollServiceHelper::SetDataBeforeRecord() try {
    // The service has paid what was sent, and a modification pays nothing. The lock has read the mark again.
    const bool isSent = m_pTransaction->GetPayrollEverSent() != NeverSent;
    if (m_wasUnsent && isSent) return RESULT_WAS_SENT;
    const bool isPaidElsewhere = IsPaidElsewhere(*m_pTransaction);
    const std::int32_t result = CPayrollServiceHelper::SetDataBeforeRecord();
    return result < 0 || isPaidElsewhere ? result
                                         : RunMarking(m_pTransaction, &PaycheckMarkingProcessor::ProcessSavedPaycheck);
} catch (const StoreError& error) {
    return ReportAndReturn(error, RESULT_NOT_PREPARED);
}

std::int32_t CPaycheckPayrollServiceHelper::FinishDeleteTransData() try {
    const std::int32_t result = CPayrollServiceHelper::FinishDeleteTransData();
    return result < 0 ? result : RunMarking(m_pTransaction, &PaycheckMarkingProcessor::ProcessDeletedPaycheck);
} catch (const StoreError& error) {
    return ReportAndReturn(error, E_FAIL);
}

// --- opening balances

CBeginBalPayrollServiceHelper::CBeginBalPayrollServiceHelper(CBeginBal* balance) : CPayrollServiceHelper(balance) {}

std::uint8_t CBeginBalPayrollServiceHelper::GetErrorStringForResult(std::int32_t result, char* text) {
    const bool isOwn = result == RESULT_AFTER_ACTIVE_DATE || result == RESULT_MOVED_AFTER_ACTIVE_DATE;
    return isOwn ? CopyText(text::CannotEnterOpeningBalances, text)
                 : CPayrollServiceHelper::GetErrorStringForResult(result, text);
}

std::int32_t CBeginBalPayrollServiceHelper::ValidateDate(DateType32 date) try {
    if (!DoRestrictionsApply(RestrictIfActive, false)) return 0;
    const TransTag* stored = StoredRecord(m_pTransaction);
    const DateType32 before = stored ? stored->GetTarget(0)->GetDate() : DateType32();
    if (before.IsZero() || date.IsZero()) return 0;
    const ReadWatch reads;
    const std::int32_t start = GetOnTaxServiceDate().GetYear();
    if (reads.Failed()) return E_FAIL;
    return before.GetYear() < start && date.GetYear() >= start ? RESULT_MOVED_AFTER_ACTIVE_DATE : 0;
} catch (const StoreError& error) {
    return ReportAndReturn(error, E_FAIL);
}

std::int32_t CBeginBalPayrollServiceHelper::IsAfterActiveDate() try {
    if (!DoRestrictionsApply(RestrictIfActive, false)) return 0;
    const ReadWatch reads;
    const std::int32_t start = GetOnTaxServiceDate().GetYear();
    if (reads.Failed()) return E_FAIL;
    return m_pTransaction->GetDate().GetYear() >= start ? RESULT_AFTER_ACTIVE_DATE : 0;
} catch (const StoreError& error) {
    return ReportAndReturn(error, E_FAIL);
}

// --- liabilities

CLiabilityCheckPayrollServiceHelper::CLiabilityCheckPayrollServiceHelper(CLiabilityCheck* payment)
    : CPayrollServiceHelper(payment) {}

namespace {

bool FilingServicePays(const Util::TString& status) {
    return status == EFPStatusText(LiabilityPayment::EFPSubmitted) ||
           status == EFPStatusText(LiabilityPayment::EFPAcknowledged);
}

// Also without a response, which may be lost.
bool AgencyMayHave(const TransTag& payment) {
    const Util::TString& status = payment.GetMaster()->Fields().ePayStatus;
    return FilingServicePays(status) || status == EFPStatusText(LiabilityPayment::EFPSent);
}

// Compares line by line, since the agency has the amount of each tax.
bool HasSameAmounts(const TransTag& a, const TransTag& b) {
    bool isSame = a.GetNumTargets() == b.GetNumTargets();
    for (std::int32_t i = 0; isSame && i <= a.GetNumTargets(); ++i)
        isSame = a.GetTarget(i)->GetAmount() == b.GetTarget(i)->GetAmount();
    return isSame;
}

} // namespace

// Void has asked the user whether the agency has returned the payment.
std::int32_t CLiabilityCheckPayrollServiceHelper::PreLockValidate() {
    const TransTag* const stored = StoredRecord(m_pTransaction);
    const bool isProtected = stored && !m_pTransaction->IsVoid() && AgencyMayHave(*stored);
    return isProtected && !HasSameAmounts(*m_pTransaction->GetTEditHandle()->GetTrans(), *stored)
               ? RESULT_PAYMENT_SUBMITTED
               : 0;
}

// Another user may have submitted the payment since it was opened.
std::int32_t CLiabilityCheckPayrollServiceHelper::SetDataBeforeRecord() try {
    const ReadWatch reads; // without its present state, the payment could get other amounts than the agency
    TransTag now;
    const bool isProtected = StoredRecord(m_pTransaction) && !m_pTransaction->IsVoid() &&
                             TransTag::ReadTrans(m_pTransaction->GetRecNum(), &now) && AgencyMayHave(now);
    if (reads.Failed()) return RESULT_NOT_PREPARED;
    const bool changes = isProtected && !HasSameAmounts(*m_pTransaction->GetTEditHandle()->GetTrans(), now);
    return changes ? RESULT_WAS_SENT : CPayrollServiceHelper::SetDataBeforeRecord();
} catch (const StoreError& error) {
    return ReportAndReturn(error, RESULT_NOT_PREPARED);
}

std::int32_t CLiabilityCheckPayrollServiceHelper::_PreLockValidateForDelete() {
    // Without the check its liability would be due again.
    if (FilingServicePays(m_pTransaction->GetEPayStatus())) return RESULT_WAS_SENT;
    return MustStay(m_pTransaction) ? RESULT_TRANSACTION_ON_SERVICE
                                    : CPayrollServiceHelper::_PreLockValidateForDelete();
}

CLiabilityAdjustPayrollServiceHelper::CLiabilityAdjustPayrollServiceHelper(CLiabilityAdjust* adjustment)
    : CPayrollServiceHelper(adjustment) {}

std::int32_t CLiabilityAdjustPayrollServiceHelper::_PreLockValidateForDelete() {
    return MustStay(m_pTransaction) ? RESULT_TRANSACTION_ON_SERVICE
                                    : CPayrollServiceHelper::_PreLockValidateForDelete();
}

CLiabilityRefundPayrollServiceHelper::CLiabilityRefundPayrollServiceHelper(CLiabilityRefund* refund)
    : CPayrollServiceHelper(refund) {}

std::int32_t CLiabilityRefundPayrollServiceHelper::_PreLockValidateForDelete() {
    if (!IsProtected(m_pTransaction)) return CPayrollServiceHelper::_PreLockValidateForDelete();
    return IsRestrictedOnService(m_pTransaction) ? RESULT_TRANSACTION_ON_SERVICE : RESULT_ITEMS_UNCHECKED;
}
