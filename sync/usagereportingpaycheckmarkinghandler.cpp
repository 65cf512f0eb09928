#include "sync/usagereportingpaycheckmarkinghandler.h"

#include "foundation/prtracedebuglog.h"
#include "foundation/recordchange.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/query.h"
#include "host/recordstore/records.h"
#include "host/small/accessguard.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "service/waitingpaychecks.h"
#include "sync/paycheckchange.h"
#include "sync/paycheckmarking.h"

#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace EmployeeManagement {

using Util::Status;

namespace {

constexpr MarkingPurpose purpose{"usage reporting purposes", "usage reporting"};

// Returns the status that prevents marking a paycheck of any date, or no value if nothing does.
std::optional<Status> WhyNotReported(const ISubscriptionDrivenBehaviors& service,
                                     const IPayrollSubscription& subscription, Log::Place place = {}) {
    if (!service.MustTrackPaychecksForUsageReporting()) return NoUsageDataRequired(place);
    if (LegalDate(subscription.GetUsageDataSubscriptionActivationDate(), 0, 0)) return {};
    return LoggedStatus(Status::IllegalActivationDate,
                        "Usage Reporting service activation date is invalid but we are on a usage reporting-enabled "
                        "service.",
                        place, Util::LogError);
}

// The send continues anyway; the log records why data is missing.
void LogRefusedEmployees(const std::set<std::int32_t>& employees) {
    if (!DLPEngine::ISDLPApplicableForType(nameList, AccessToSync, nullptr)) return;
    Log::Error("DLPError module=payroll entityType=EMPLOYEE error=DLP User is trying to perform a sync to payroll "
               "service");
    DLPEngine* const rules = DLPEngine::getInstance();
    for (const std::int32_t employee : employees) {
        if (!rules || rules->IsAccessAllowed(nameList, employee, AccessToView)) continue;
        Log::Error("DLPError module=payroll entityType=EMPLOYEE error=Atleast one paycheck which needs to be send to "
                   "payroll service is not permitted for this DLP user");
        return;
    }
}

struct EmployeeToMark {
    std::int32_t record;
    bool toSend;
};

// Selects the employees without an ID, and the unmarked ones who have paychecks to send.
std::vector<EmployeeToMark> FindEmployeesToMark(const std::set<std::int32_t>& withPaychecksToSend) {
    std::vector<EmployeeToMark> found;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, ShowInactive)) {
        const bool toSend = !employee.GetToSend() && withPaychecksToSend.contains(employee.GetRecNum());
        if (toSend || employee.GetPayrollServiceID() == 0) found.push_back({employee.GetRecNum(), toSend});
    }
    return found;
}

Status NotWritten(const std::vector<EmployeeToMark>& employees) {
    std::string names;
    for (const EmployeeToMark& employee : employees) {
        names += " " + CPayrollEmployee(employee.record).GetName().str() + ",";
    }
    return StatusWithReason(Status::Failure, ("Failed to write PayrolService IDs for employees: " + names).c_str());
}

// Selects the paychecks in the reported time that were never marked or numbered.
void BuildPaychecksToMarkQuery(DQEWrapper& query, DateType32 activation, DateType32 today) {
    query.SetTrans(RowKind::Paychecks);
    query.SetStatement(Col::IsVoid, SelectOp::Equal, false);
    query.SetStatement(Col::ServiceId, SelectOp::Is, "NULL");
    query.SetStatement(Col::OnlineState, SelectOp::Equal, ONLINE_NOT_TO_SEND);
    query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, SameDayLastYear(today));
    query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, activation);
    if (const PrefsTag& company = *PrefGetPrefHandle(); company.GetAccntntCopyExists())
        query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, company.GetAccountantCopyDividingDate());
}

Status ScanResult(std::uint32_t marked, std::uint32_t failed) {
    if (marked == 0 && failed == 0) {
        Log::Detail("Found no historical paychecks to mark for usage reporting");
        return Status::NothingToDo;
    }
    Status result;
    result.SetAttribute("paychecksUpdated", marked);
    if (failed == 0) {
        Log::Detail("Successfully marked %d historical paychecks for usage reporting", marked);
        result.SetMessage("Successfully marked %paychecksUpdated% historical paychecks for usage reporting");
        return result;
    }
    result.SetCode(Status::Failure);
    result.SetAttribute("updatingErrors", failed);
    result.SetMessage("Error marking historical paychecks for usage reporting; [successfully "
                      "marked=%paychecksUpdated%, unsuccessfully marked=%updatingErrors%]");
    return result;
}

} // namespace

using Handler = UsageReportingPaycheckMarkingHandler;

Handler::UsageReportingPaycheckMarkingHandler(
    std::unique_ptr<IPayrollSubscription> subscription, std::unique_ptr<ISubscriptionDrivenBehaviors> behaviors,
    std::unique_ptr<IDeletedItemsLog> deletedItems, std::unique_ptr<IPayrollServerPreferences> preferences,
    DateType32 today)
    : m_pSubscription(std::move(subscription)),
      m_pSubscriptionBehaviors(std::move(behaviors)),
      m_pDeletedItemsLog(std::move(deletedItems)),
      m_pServerPreferences(std::move(preferences)),
      m_today(today) {}

std::unique_ptr<Handler> CreateUsageReportingPaycheckMarkingHandler() {
    return std::make_unique<Handler>(
        CreatePayrollSubscription(), std::make_unique<SubscriptionDrivenBehaviors>(),
        std::make_unique<CWendraDeletedItemsLog>(),
        std::unique_ptr<IPayrollServerPreferences>(PreferencesFactory::GetPayrollServerPreferences()), GetSystemDate());
}

bool Handler::PaycheckDateConformsToRules(DateType32 date) const {
    const DateType32 activation = m_pSubscription->GetUsageDataSubscriptionActivationDate();
    const DateType32 lookback = SameDayLastYear(m_today);
    Log::Detail(
        "Does paycheck date mark it for inclusion in usage reporting [paycheckDate = %s, lookbackThreshold = %s, "
        "subscriptionActivationDate = %s]",
        DateToString(date, FourDigitYear), DateToString(lookback, FourDigitYear),
        DateToString(activation, FourDigitYear));
    return date >= lookback && date >= activation;
}

// The sync without direct deposit brings the service paychecks from before the reporting. Their edits must follow.
bool Handler::IsReported(const IPayrollTransaction& paycheck) const {
    const DateType32 date = paycheck.GetDate();
    return IsKnownToService(paycheck) ? IsWithinUploadedYears(date) : PaycheckDateConformsToRules(date);
}

// --- saved

struct Handler::Lines {
    const char* checking;
    const char* marked;
    const char* numbered;
};

Status Handler::ProcessSavedPaycheck(IPayrollTransaction& paycheck) {
    if (const auto refused = WhyNotMarkable(paycheck)) return *refused;
    if (IsVoidOrBeingVoided(paycheck)) {
        if (paycheck.GetRecNum() != 0) return ProcessVoidedPaycheck(paycheck);
        return StatusWithReason(Status::NothingToDo,
                                "This transaction is new and void. It does not need to be marked for usage reporting.");
    }
    if (paycheck.GetOnlineState() == ONLINE_TO_SEND) {
        return StatusWithReason(Status::NothingToDo, "Paycheck is already marked to be sent.");
    }
    return IsNewPaycheck(paycheck) ? ProcessNewPaycheck(paycheck) : ProcessEditedPaycheck(paycheck);
}

Status Handler::ProcessNewPaycheck(IPayrollTransaction& paycheck) {
    constexpr Lines lines{"Checking if new paycheck for %s on %s should be marked for %s...",
                          " --> New paycheck for %s on %s marked to be sent for %s.",
                          " --> New paycheck for %s on %s now has the following PSID %lu."};
    return MarkWithinReportedTime(paycheck, lines);
}

Status Handler::ProcessEditedPaycheck(IPayrollTransaction& paycheck) {
    constexpr Lines lines{"Checking if edited paycheck for %s on %s should be marked for %s...",
                          " --> Edited paycheck for %s on %s marked to be sent for %s.",
                          " --> Edited paycheck for %s on %s now has the following PSID %lu."};
    return MarkWithinReportedTime(paycheck, lines);
}

Status Handler::MarkWithinReportedTime(IPayrollTransaction& paycheck, const Lines& lines, Log::Place place) {
    if (const auto refused = WhyNotReported(*m_pSubscriptionBehaviors, *m_pSubscription, place)) return *refused;
    PaycheckMarking marking(paycheck, *m_pServerPreferences, purpose, place);
    marking.LogPaycheck(Util::LogDetail, lines.checking);
    if (!IsReported(paycheck)) return Status::NothingToDo;
    return marking.Mark(lines.marked, lines.numbered);
}

Status Handler::ProcessVoidedPaycheck(IPayrollTransaction& paycheck) {
    if (const auto refused = WhyNotReported(*m_pSubscriptionBehaviors, *m_pSubscription)) return *refused;
    PaycheckMarking marking(paycheck, *m_pServerPreferences, purpose);
    return marking.MarkVoided([&] { return IsReported(paycheck); });
}

// --- deleted

Status Handler::ProcessDeletedPaycheck(IPayrollTransaction& paycheck) {
    if (!m_pSubscriptionBehaviors->MustTrackPaychecksForUsageReporting()) return NoUsageDataRequired();
    if (paycheck.GetViewType() != TVIEW_PAYCHECK) return NoDeletedPaycheck(paycheck);
    if (paycheck.HasDirectDepositTarget()) {
        return StatusWithReason(
            Status::NoActionRequired,
            "ProcessDeletedPaycheck() only operates on non-DD paycheck transactions. Current paycheck has "
            "Direct Deposit targets");
    }
    if (!paycheck.IsEverAccepted()) {
        return LoggedStatus(Status::NothingToDo,
                            "No usage-based tracking required; paycheck was never accepted by the payroll server.");
    }
    const PaycheckMarking marking(paycheck, *m_pServerPreferences, purpose);
    return marking.RecordDeleted(*m_pDeletedItemsLog, Util::LogDetail);
}

// --- paychecks that were written before the reporting began

std::uint32_t Handler::GetNumberOfPaychecksToMark() {
    const DateType32 activation = m_pSubscription->GetUsageDataSubscriptionActivationDate();
    if (!m_pSubscriptionBehaviors->MustTrackPaychecksForUsageReporting() || activation.IsZero()) return 0;
    DQEWrapper query;
    query.SetSelect(Col::Transaction, DQE::Count);
    BuildPaychecksToMarkQuery(query, activation, m_today);
    return query.DoQuery().Succeeded() && query.First() ? query.GetUnsignedLong(0) : 0;
}

Status Handler::MarkPaycheck(std::uint32_t record) {
    bool passedOver = false;
    const PaycheckChange change = ChangePaycheck(record, [&](CPaycheck& stored) {
        PayrollTransactionProxy paycheck(stored);
        passedOver = IsUnacknowledgedDeposit(paycheck);
        if (passedOver) return false;
        paycheck.SetOnlineState(ONLINE_TO_SEND);
        return AssignPaycheckServiceID(paycheck, *m_pServerPreferences);
    });
    if (change == PaycheckChange::Done) return Status::Done;
    if (passedOver) return Status::NothingToDo;
    return change == PaycheckChange::NotLoaded ? PaycheckNotLoaded(record) : PaycheckNotSaved(record);
}

Status Handler::ScanAndMarkAllPaychecks(IPaycheckMarkingProgressUpdater* updater) {
    if (const auto refused = WhyNotReported(*m_pSubscriptionBehaviors, *m_pSubscription)) return *refused;
    DQEWrapper query;
    query.SetSelect(Col::Transaction);
    BuildPaychecksToMarkQuery(query, m_pSubscription->GetUsageDataSubscriptionActivationDate(), m_today);
    if (const Status run = query.DoQuery(); !run.Succeeded()) return run;

    std::uint32_t processed = 0, marked = 0, failed = 0;
    for (bool row = query.First(); row; row = query.Next()) {
        const Status one = MarkPaycheck(query.GetTransPtrType(0));
        if (one.GetCode() == Status::Done) ++marked;
        if (!one.Succeeded()) {
            Log::Plain(Util::LogError, one.GetStatusMessage());
            ++failed;
        }
        if (updater) updater->UpdateProgress(++processed);
    }
    return ScanResult(marked, failed);
}

// --- employees

Status Handler::ScanAndMarkEmployee(CPayrollEmployee& employee, bool toSend) {
    if (employee.GetPayrollServiceID() == 0) PrTraceDebugLog(true, HERE, "Assign employee ID ...");
    const RecordChange change = MarkEmployee(employee, toSend);
    Log::Trace("Wendra ID for %s is %d", employee.GetName(), employee.GetPayrollServiceID());
    switch (change) {
    case RecordChange::Done: return Status::Done;
    case RecordChange::InUse: return StatusWithReason(Status::Failure, "Failed to aquire lock");
    case RecordChange::NotStarted: return StatusWithReason(Status::Failure, "Begin Transaction failed");
    case RecordChange::Failed: break;
    }
    return StatusWithReason(Status::Failure, "The employee could not be written");
}

Status Handler::ScanAndUpdateAllEmployeePSIDS() {
    const ReadWatch reads;
    std::set<std::int32_t> withPaychecksToSend;
    EmployeesThatHavePaychecksToSend(withPaychecksToSend);
    LogRefusedEmployees(withPaychecksToSend);
    const std::vector<EmployeeToMark> employees = FindEmployeesToMark(withPaychecksToSend);
    if (reads.Failed()) return StatusWithReason(Status::Failure, "The employees to be marked could not be read.");
    if (employees.empty()) return Status::Done;

    // One transaction for all employees, or the file would be written once for each.
    CommitOnExit all;
    if (!all) return NotWritten(employees);
    std::vector<EmployeeToMark> failed;
    for (const EmployeeToMark& found : employees) {
        CPayrollEmployee employee(found.record);
        if (!ScanAndMarkEmployee(employee, found.toSend).Succeeded()) failed.push_back(found);
    }
    if (!all.Commit()) return NotWritten(employees);
    return failed.empty() ? Status::Done : NotWritten(failed);
}

} // namespace EmployeeManagement
