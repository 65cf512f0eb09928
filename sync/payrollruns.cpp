/*
 * Builds the payroll part of an upload request: one run for each pay date, holding its paychecks
 * and, where asked for, an advice of its direct deposits. AddOfxPayrollRun leads the way;
 * InitOfxPayrollRuns converts the pending paychecks one after another, and AddDisburseAdvices
 * follows, because it needs what they have gathered. m_runs finds the run of a date again, while
 * the request owns the run itself. A failure at any paycheck fails the whole step, so the request
 * must not be used then.
 */
#include "sync/payrollruns.h"

#include "exchange/performancemonitor.h"
#include "exchange/psqueue.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/check.h"
#include "host/corekit/log.h"
#include "host/journalengine/targtype.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/statement.h"
#include "mapping/cvxtoofx.h"
#include "mapping/paidemployee.h"
#include "service/behaviours.h"
#include "service/psdates.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"
#include "sync/uploaddatainfo.h"

#include <memory>
#include <optional>
#include <utility>

namespace {

// Paychecks share a snapshot, because beginning one costs system calls. It is renewed often: once another user has
// stored something, records are not cached until it ends.
constexpr std::size_t paychecksPerSnapshot = 32;

// The tax service starts at a later date and does not need earlier payroll. A first upload may be repeated after its
// activation. Direct deposits are paid meanwhile.
bool IsBeforeItsService(bool isFirstUpload) {
    // For example, if the tax service is wanted next year and still pending while direct deposit
    // is active, a later upload goes ahead, but a first upload is held back.
    return TaxServiceIsWantedNextYear() && (isFirstUpload || (TaxServiceIsPending() && !DirectDepositIsActive()));
}

std::unique_ptr<OEDirectDeposit> DepositToOfx(const PaidEmployee& employee, const CCalcPayItem& line) {
    auto directDeposit = NEW_OFX(DirectDeposit);
    auto bankAccountTo =
        directDeposit ? VXBankAccountToOfx(line.ddRoutingNumber, line.ddAccountNumber, line.ddAccountKind) : nullptr;
    // A deposit without a target account is useless, so a missing account drops the whole object.
    // This test also covers a failed creation of the deposit.
    if (!bankAccountTo) return nullptr;
    const FieldWriter write(*directDeposit);
    write.Text<&OEDirectDeposit::SetEmployeeID>(employee.serviceId);
    write.Text<&OEDirectDeposit::SetSsn>(employee.ssn);
    write.Text<&OEDirectDeposit::SetEmployeeName>(employee.name);
    write.Amount<&OEDirectDeposit::SetAmount>(line.amount);
    write.Child<&OEDirectDeposit::SetBankAccountTo>(std::move(bankAccountTo));
    return directDeposit;
}

} // namespace

// The request, the upload data and the status are kept as pointers and must outlive this object.
CPayrollRunDataManager::CPayrollRunDataManager(OEPayrollRq& request, const CUploadDataInfo& upload,
                                               std::int32_t& status)
    : m_pRequest(&request), m_pUploadDataInfo(&upload), m_pStatus(&status) {}

bool CPayrollRunDataManager::AddOfxPayrollRun() {
    const StepTiming timing("AddingOfPayrollRun_Ofx");
    const bool isFirstUpload = m_level.Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCPRESERVICEADVICE);
    // Leaving out the payroll is a success here; the request simply gets no runs.
    if (IsBeforeItsService(isFirstUpload)) return true;
    const ReadWatch reads; // an advice that lacks amounts would report too little tax
    if (!isFirstUpload) FindAdvisedTaxItems();
    // The order matters: the paychecks supply the run dates for the advices, and the watch is
    // asked last so that it covers all reads before it.
    return InitOfxPayrollRuns() && AddDisburseAdvices() && !reads.Failed();
}

bool CPayrollRunDataManager::InitOfxPayrollRuns() try {
    // Only such a company can change the amounts of a paycheck that the service has.
    if (EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData()) {
        // The preference is stored before any paycheck is converted, and a failed write ends the
        // step. The flag set next affects modifications alone; see Convert.
        if (!GetPPayrollDynPrefs()->SetWendraSendFullPaycheckMods(1)) return false;
        m_bSkipDirectDeposit = true;
    }
    std::optional<StoreSnapshot> snapshot;
    std::size_t count = 0;
    for (const PendingTxEntry& pending : m_pUploadDataInfo->m_pToSendPaychecks) {
        // The snapshot is renewed at counts 0, 32, 64 and so on, so 70 paychecks use three. The
        // old one ends before the new one begins, and the last one ends with the function.
        if (count++ % paychecksPerSnapshot == 0) snapshot.emplace();
        if (AddOfxPaycheck(pending)) continue;
        Log::CheckFailed("AddOfxPaycheck (targ)");
        return false;
    }
    return true;
} catch (const StoreError& error) {
    // The exception stops here, and callers see a failed read as a plain false. Leaving the try
    // block has already ended the snapshot.
    ReportFailedRead(error);
    return false;
}

bool CPayrollRunDataManager::AddOfxPaycheck(const PendingTxEntry& pending) {
    const std::unique_ptr<CTransaction> transaction = CTransaction::CreateToRead(pending.transRecNum);
    // The cast gives null both for a record that could not be loaded and for one that is no
    // calculated payroll transaction. Either one ends the upload, since a skipped paycheck would
    // go unnoticed.
    auto* const trans = dynamic_cast<CCalcPayrollTransaction*>(transaction.get());
    if (!trans) return false;
    TargType& target = trans->GetAccountLine();
    const bool asNew = m_level.Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCPAYCHKSASNEW);
    // A paycheck that the service has acknowledged goes out as a modification, unless the request
    // asks for all paychecks as new.
    const bool added = !asNew && WendraTargEverAcked(&target) ? VXPaycheckToOfxPaycheckMod(*trans)
                                                              : VXPaycheckToOfxPaycheck(*trans, target);
    // The taxes are added only after the conversion, so that the totals do not include a paycheck
    // that is missing from the request.
    if (added) AccumulatePaycheckTaxLines(*trans->GetTEditHandle()->GetStoredTrans());
    return added;
}

// Direct deposit is skipped only if the paycheck is a modification and the company's flag is set;
// a new paycheck is converted in full. Negative results from either step mean failure, and the
// converter also gets the caller's status.
bool CPayrollRunDataManager::Convert(OEPayCheck& payCheck, CCalcPayrollTransaction& trans, bool isModification) {
    std::unique_ptr<CVXTransToOfxPayCheck> converter;
    return CreateVXTransToOfxPayCheckConverter(&payCheck, &trans, converter, COfxPayrollQueue::GetTransferType(),
                                               isModification && m_bSkipDirectDeposit, m_pStatus) >= 0 &&
           converter->Convert(isModification) >= 0;
}

bool CPayrollRunDataManager::VXPaycheckToOfxPaycheckMod(CCalcPayrollTransaction& trans) {
    const Run* const run = GetOrCreateOfxPayrollRunByDate(trans.GetDate());
    auto payCheckMod = run ? NEW_OFX(PayCheckMod) : nullptr;
    if (!payCheckMod || !Convert(*payCheckMod, trans, true)) return false;
    return FieldWriter(*run->run).Child<&OEPayrollRun::AppendPayCheckMod>(std::move(payCheckMod));
}

bool CPayrollRunDataManager::VXPaycheckToOfxPaycheck(CCalcPayrollTransaction& trans, TargType& target) {
    Run* const run = GetOrCreateOfxPayrollRunByDate(PSGetTargDate(&target));
    auto payCheck = run ? NEW_OFX(PayCheck) : nullptr;
    if (!payCheck || !Convert(*payCheck, trans, false)) return false;
    FieldWriter(*run->run).Child<&OEPayrollRun::AppendPayCheck>(std::move(payCheck));
    if (!m_level.Lists(OE_ID_HALVPS_SYNCSWITCHES, OE_ID_HALVPS_SYNCDIRDEPADVICE)) return true;
    auto* const paycheck = dynamic_cast<CPaycheck*>(&trans);
    // A payroll transaction of another class has no deposit lines to list and is complete without
    // an advice.
    return !paycheck || AddOfxDirectDepositAdvice(*run, *paycheck);
}

OEPayrollRun* CPayrollRunDataManager::AppendRun(DateType32 date) {
    auto payrollRun = NEW_OFX(PayrollRun);
    if (!payrollRun) return nullptr;
    FieldWriter(*payrollRun).Date<&OEPayrollRun::SetDatePayChecks>(date);
    // The contents of an incomplete run would be left out unnoticed.
    if (!payrollRun->AllRequiredPresent()) return nullptr;
    // The request takes over the run here. The returned pointer is only borrowed and is valid as
    // long as the request keeps the run.
    OEPayrollRun* const run = payrollRun.release();
    m_pRequest->AppendPayrollRun(run);
    return run;
}

CPayrollRunDataManager::Run* CPayrollRunDataManager::FindOfxPayrollRunByDate(DateType32 date) {
    const auto found = m_runs.find(date);
    return found == m_runs.end() ? nullptr : &found->second;
}

CPayrollRunDataManager::Run* CPayrollRunDataManager::GetOrCreateOfxPayrollRunByDate(DateType32 date) {
    Run* found = FindOfxPayrollRunByDate(date);
    if (!found) {
        // The run is created before the map entry, so a failure leaves no entry with a null run
        // for the next paycheck of that date to find.
        OEPayrollRun* const run = AppendRun(date);
        if (!run) return nullptr;
        found = &m_runs[date];
        found->run = run;
    }
    m_disburseAdvice.AddPayrollRunDate(date);
    return found;
}

bool CPayrollRunDataManager::AddOfxDirectDepositAdvice(Run& run, CPaycheck& paycheck) {
    const std::int32_t deposits = paycheck.GetNumPayLines(CPaycheck::depositLines);
    if (deposits == 0) return true;
    // Owns a new advice until it is attached at the end, so that an early return frees it. If the
    // run already has an advice, this stays empty and the existing one is extended.
    std::unique_ptr<OEDirectDepositAdvice> added;
    OEDirectDepositAdvice* advice = run.run->GetDirectDepositAdvice();
    if (!advice) {
        added = NEW_OFX(DirectDepositAdvice);
        advice = added.get();
        if (!Log::Check(advice != nullptr, "pOfxDirectDepositAdvice")) return false;
    }
    const FieldWriter write(*advice);
    const PaidEmployee employee = PaidEmployeeOf(paycheck);
    for (std::int32_t n = 0; n < deposits; ++n) {
        const CCalcPayItem& line = *paycheck.GetPayLine(CPaycheck::depositLines, n);
        if (!write.Child<&OEDirectDepositAdvice::AppendDirectDeposit>([&] { return DepositToOfx(employee, line); })) {
            return false;
        }
        // The sum belongs to the run and not to the paycheck. If two paychecks of one date deposit
        // 500 and 300, the advice shows 500 after the first and 800 after the second.
        BalAddPtr(&run.deposited, &line.amount);
    }
    // An advice that received no deposit is not attached, and a new one is freed on return.
    if (advice->GetNumDirectDeposit() == 0) return true;
    write.Amount<&OEDirectDepositAdvice::SetDirectDepositAmount>(run.deposited);
    // An advice that was already in the run needs only its new amount; attaching applies to a new
    // one.
    return !added || FieldWriter(*run.run).Child<&OEPayrollRun::SetDirectDepositAdvice>(std::move(added));
}
