// Brings the company's ID counters in step with those of the service.
#include "exchange/pspalvosession.h"
#include "exchange/psqueue.h"
#include "foundation/deletedlogs.h"
#include "foundation/lockmessages.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/texts.h"
#include "host/ofxmodel/objects.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"
#include "service/behaviours.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"
#include "sync/nextids.h"
#include "sync/nonddhelper.h"
#include "sync/psmanage.h"
#include "sync/renumbering.h"

#include <algorithm>
#include <limits>
#include <vector>

namespace {

using Prefs = CPayrollDynPrefs;

NextIds StoredServerIds() {
    const Prefs& prefs = *GetPPayrollDynPrefs();
    return {prefs.GetServerNextPayCheckID(), prefs.GetServerNextPayrollTxID(), prefs.GetServerNextEmployeeID(),
            prefs.GetServerNextPayrollItemID()};
}

// Before the first exchange a stored ID may be 0, but a service at the initial value has used no ID either.
bool Rose(std::int64_t next, std::int64_t stored) { return next > stored && next > INITIAL_ID_VALUE; }

// Returns the warning for the first ID that is lower than the stored one, or null.
const char* LoweredId(const NextIds& next, const NextIds& stored) {
    if (next.payCheck < stored.payCheck) return "Paycheck Server ID should never be lower than VX ID!";
    if (next.payrollTx < stored.payrollTx) return "Payroll tx Server ID should never be lower than VX ID!";
    if (next.employee < stored.employee) return "Employee Server ID should never be lower than VX ID!";
    if (next.payrollItem < stored.payrollItem) return "Payroll item Server ID should never be lower than VX ID!";
    return nullptr;
}

// The service has lost records and would take new ones for them. Nothing can be sent until it has restored its data.
// The company's records keep their marks: those deposits may have been paid.
void ReportLoweredId(const char* warning) {
    Log::Error("%s", warning);
    const bool inBackground = COfxPayrollQueue::GetTransferType() == BackgroundTransfer ||
                              NonDDHelper::GetInstance().GetNonDDEligibilityStatus();
    if (inBackground) return;
    if (PSPalvoSession* const session = PSPalvoSession::_pPaySession) session->DisableMsgDisplay(); // this says it all
    VXWarnMsgO({HERE}, std::string(warning) + "\n\n" + ResourceText(text::ServiceLacksPayroll).str());
}

// A counter is never lowered: it would assign IDs that records already have.
template <class Id>
bool Raise(Id (Prefs::*get)() const, bool (Prefs::*set)(const Id&), Id next, Log::Format trace) {
    Prefs& prefs = *GetPPayrollDynPrefs();
    const Id current = (prefs.*get)();
    if (next <= current) return true;
    Log::Trace(trace, current, next);
    return (prefs.*set)(next);
}

bool RaiseLocalIds(const NextIds& next) {
    return Raise(&Prefs::GetLocalNextPayCheckID, &Prefs::SetLocalNextPayCheckID, next.payCheck,
                 "Reset LocalNextPaycheckID, current=%ld, new=%ld") &&
           Raise(&Prefs::GetLocalNextPayrollTxID, &Prefs::SetLocalNextPayrollTxID, next.payrollTx,
                 "Reset LocalNextPayrollTxID, current=%ld, new=%ld") &&
           Raise(&Prefs::GetLocalNextEmployeeID, &Prefs::SetLocalNextEmployeeID, next.employee,
                 "Reset LocalNextEmployeeID, current=%ld, new=%ld") &&
           Raise(&Prefs::GetLocalNextPayrollItemID, &Prefs::SetLocalNextPayrollItemID, next.payrollItem,
                 "Reset LocalNext PayrollItemID, current=%ld, new=%ld");
}

bool RaiseAboveEmployees(std::int16_t largestId) {
    Prefs& prefs = *GetPPayrollDynPrefs();
    if (largestId < prefs.GetLocalNextEmployeeID()) return true;
    Log::Trace("Reset LocalNextEmployeeID since it is lower than max empId (%d)", largestId);
    // At its highest value the counter assigns no more IDs.
    const bool exhausted = largestId == std::numeric_limits<std::int16_t>::max();
    return prefs.SetLocalNextEmployeeID(exhausted ? largestId : static_cast<std::int16_t>(largestId + 1));
}

// A record that was deleted before the service knew it may be logged under an ID that another record has there by now,
// such as one that another copy of the company file has sent. The service must not delete that one.
bool ForgetDeletions(DeletedItemTypeType kind, std::int16_t stored, std::int16_t next) {
    if (stored <= INITIAL_ID_VALUE) return true; // the counters were reset, so the service may have known the record
    CWendraDeletedItemsLog log;
    const bool employees = kind == DELETED_EMPLOYEE;
    std::vector<std::int16_t> ids;
    for (std::int16_t id = employees ? log.FirstEmp() : log.FirstPayItem(); id != 0;
         id = employees ? log.NextEmp() : log.NextPayItem()) {
        if (id >= stored && id < next) ids.push_back(id);
    }
    return std::ranges::all_of(ids, [&](std::int16_t id) { return log.Remove(id, kind); });
}

} // namespace

PSStatErrCode CPayrollServiceManager::UpdateLocalIds(OEPayrollUpdateRs* response) {
    const ReadWatch reads;
    const bool unattended = COfxPayrollQueue::GetTransferType() == BackgroundTransfer ||
                            EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData();
    if (NoServiceIsInUse() && !unattended) return reads.Failed() ? PSStatStarted : PSStatSuccess;

    Renumbering renumbering(response->GetPayrollUpdateData(), m_unanswered); // its locks outlast the transaction
    RollbackOnExit transaction;
    if (!transaction) return PSStatStarted;
    const NextIds stored = StoredServerIds();
    const std::optional<NextIds> next = NextIdsOf(*response);
    if (!next || reads.Failed()) return PSStatStarted;
    const char* const warning = LoweredId(*next, stored);
    const PSStatErrCode result = warning ? PSStatStarted : Renumber(renumbering, *next, stored);
    if (result != PSStatSuccess) {
        transaction.Rollback(); // other users could not save while a message waits for this one
        if (warning) ReportLoweredId(warning);
        if (result == PSStatRecordsLocked) MU_WendraOnlineLockFailMsg().ShowMessage();
        return result;
    }
    if (reads.Failed() || !transaction.Commit()) return PSStatFileNotChanged;
    m_freedTooOldDeposit |= renumbering.FreedTooOldDeposit();
    // Whether a record is sent as new also depends on the service's next IDs.
    if (renumbering.ChangedAnything() || (*next != stored && (unattended || response->GetPayrollUpdateData())))
        RebuildUploads();
    return PSStatSuccess;
}

// Employees come first, because a paycheck may be recognized by the ID of its employee.
PSStatErrCode CPayrollServiceManager::Renumber(Renumbering& renumbering, const NextIds& next, const NextIds& stored) {
    if (!RaiseLocalIds(next) || !ForgetDeletions(DELETED_EMPLOYEE, stored.employee, next.employee) ||
        !ForgetDeletions(DELETED_PAYITEM, stored.payrollItem, next.payrollItem)) {
        return PSStatFileNotChanged;
    }
    std::int16_t& largestId = m_uploadDataInfo.m_nMaxEmployeeID;
    const bool employeesRose = Rose(next.employee, stored.employee);
    PSStatErrCode result = employeesRose ? renumbering.RenumberNewPendingVXEmployees(largestId) : PSStatSuccess;
    if (result != PSStatSuccess) return result;
    if (!RaiseAboveEmployees(largestId)) return PSStatFileNotChanged;
    if (m_bUploadBuilt || employeesRose) renumbering.RenumberDuplicateVXEmployees(largestId);

    if (Rose(next.payrollItem, stored.payrollItem)) result = renumbering.RenumberNewPendingVXPayrollItems();
    if (result == PSStatSuccess)
        result = renumbering.RenumberNewPendingVXPayrollTxs(/*paychecks=*/true, Rose(next.payCheck, stored.payCheck));
    if (result == PSStatSuccess)
        result =
            renumbering.RenumberNewPendingVXPayrollTxs(/*paychecks=*/false, Rose(next.payrollTx, stored.payrollTx));
    return result;
}

void CPayrollServiceManager::RebuildUploads() {
    m_pQueue->MarkItemsOfKind(DataQueueItem);
    m_pQueue->MarkItemsOfKind(UsageDataQueueItem);
}
