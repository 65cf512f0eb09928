// Assigns service IDs and resets the counters that they come from.
#include "service/psids.h"

#include "foundation/payrolltracking.h"
#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "service/behaviours.h"
#include "service/payrollstatus.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"

#include <optional>
#include <vector>

namespace {

struct Employees {
    using Record = CPayrollEmployee;
    static constexpr auto name = "EMPLOYEE";
    static constexpr bool stopsWithoutTransaction = false;
    static Records<Record> All() { return {EmployeeView, ShowInactive}; }
    static bool IsFirstID() { return GetPPayrollDynPrefs()->GetLocalNextEmployeeID() <= INITIAL_ID_VALUE; }
};

struct PayItems {
    using Record = CCPayItem;
    static constexpr auto name = "PITEM";
    static constexpr bool stopsWithoutTransaction = true;
    static Records<Record> All() { return {AllRecordsView, ShowInactive}; }
    static bool IsFirstID() { return GetPPayrollDynPrefs()->GetLocalNextPayrollItemID() <= INITIAL_ID_VALUE; }
};

// A planned change to a record's ID and send mark.
struct Change {
    enum class ID : std::uint8_t { Keep, New, None } id = ID::Keep;
    std::optional<bool> mark; // empty to keep the mark
    std::int32_t record = 0;
    bool dropsOldID = false;
};

// During a download the mark is left unchanged, because the service already knows those changes.
std::optional<bool> Mark(bool toSend) {
    if (PayrollServiceDownloadingData()) return {};
    return toSend;
}

// All records are read before any is written, because iterating over a list that is being changed is slow. The host
// transaction keeps other users from changing the list in between.
template <class List, class Decide>
std::vector<Change> PlanChanges(Decide decide) {
    std::vector<Change> changes;
    for (const auto& record : List::All()) {
        Change change = decide(record);
        if (change.id == Change::ID::Keep && !change.mark) continue;
        change.record = record.GetRecNum();
        change.dropsOldID = change.id != Change::ID::Keep && record.GetPayrollServiceID() != 0;
        changes.push_back(change);
    }
    return changes;
}

template <class List>
RecordChange Apply(const Change& change) {
    typename List::Record record(change.record);
    return ChangeRecord(record, [&] {
        if (change.id == Change::ID::None) record.SetPayrollServiceID(0);
        if (change.id == Change::ID::New) {
            record.SetPayrollServiceID();
            if (record.GetPayrollServiceID() == 0) {
                Log::Error("PS_ERROR: no payroll-service ID for %s %d", List::name, change.record);
                return false;
            }
        }
        if (change.mark) record.SetToSend(*change.mark);
        return true;
    });
}

// A record that is in use is skipped and gets its ID later. That is a failure only if it keeps an outdated ID.
template <class List, class Decide>
bool ChangeAll(Decide decide) {
    const ReadWatch reads; // a record that cannot be read cannot be locked either
    bool succeeded = true;
    for (const Change& change : PlanChanges<List>(decide)) {
        const RecordChange result = Apply<List>(change);
        succeeded &= result == RecordChange::Done || (result == RecordChange::InUse && !change.dropsOldID);
        if (result == RecordChange::NotStarted && List::stopsWithoutTransaction) break;
    }
    return succeeded && !reads.Failed();
}

// Returns the number of records marked, even if it had to stop early.
template <class List>
std::int32_t MarkModified(const char* operation, std::uint32_t modifiedAfter) {
    CommitOnExit transaction;
    if (!transaction) return 0;
    std::int32_t marked = 0;
    try {
        const bool renumber = List::IsFirstID();
        const auto decide = [&](const auto& record) -> Change {
            if (renumber || record.GetPayrollServiceID() == 0) return {Change::ID::New, Mark(true)};
            const bool modified = static_cast<std::uint32_t>(record.GetModTimeStamp()) > modifiedAfter;
            return {Change::ID::Keep, modified && !record.GetToSend() ? Mark(true) : std::nullopt};
        };
        for (const Change& change : PlanChanges<List>(decide)) {
            const RecordChange result = Apply<List>(change);
            if (result == RecordChange::NotStarted) break;
            if (result == RecordChange::InUse) {
                TrackAction("MARKING_ENTITIES", "ACQUIRE_WRITE_LOCK", List::name, "AcquireWriteLock=FALSE");
            }
            if (result == RecordChange::Done && change.mark) ++marked;
        }
    } catch (const StoreError& error) {
        Log::UnexpectedError(operation);
        ReportFailedRead(error); // without it, the caller would take the result for "nothing has changed"
    } catch (...) {
        Log::UnexpectedError(operation);
    }
    return transaction.Commit() ? marked : 0;
}

} // namespace

bool EmployeeAssignPSIDs(bool clearAll, bool markByState) {
    CommitOnExit transaction;
    if (!transaction) return false;
    const bool renumber = Employees::IsFirstID();
    const bool markActive = PayrollStatus::GetMarkActiveCurrentEmployees();
    const bool markInactive = PayrollStatus::GetMarkInactiveEmployees();
    const bool markReleased = PayrollStatus::GetMarkReleasedEmployees();
    Log::Trace("Renumber/assign new employee ids, clearAll=%d, forceRenumber=%d", clearAll, renumber);
    const auto isToSend = [&](const CPayrollEmployee& employee) {
        const bool hidden = employee.GetIsHidden(), released = VXPEmpHasBeenReleased(employee);
        return (!hidden && !released && markActive) || (hidden && markInactive) || (released && markReleased);
    };
    const auto decide = [&](const CPayrollEmployee& employee) -> Change {
        if (clearAll) return {Change::ID::None, Mark(false)};
        const bool keeps = !renumber && employee.GetPayrollServiceID() != 0;
        if (keeps && !markByState) return {};
        const bool marks = !markByState || isToSend(employee); // an earlier mark stays, since its change still waits
        return {keeps ? Change::ID::Keep : Change::ID::New, marks ? Mark(true) : std::nullopt};
    };
    const bool succeeded = ChangeAll<Employees>(decide);
    return transaction.Commit() && succeeded;
}

bool PayrollItemAssignPSIDs(bool clearAll, bool remarkNumbered) {
    CommitOnExit transaction;
    if (!transaction) return false;
    const bool renumber = PayItems::IsFirstID();
    Log::Trace("Renumber/assign new payroll item ids, clearAll=%d, forceRenumber=%d", clearAll, renumber);
    const auto decide = [&](const CCPayItem& item) -> Change {
        if (clearAll) return {Change::ID::None, Mark(false)};
        const bool keeps = !renumber && item.GetPayrollServiceID() != 0;
        if (keeps && !remarkNumbered) return {};
        return {keeps ? Change::ID::Keep : Change::ID::New, Mark(true)};
    };
    const bool succeeded = ChangeAll<PayItems>(decide);
    return transaction.Commit() && succeeded;
}

std::int32_t ModifiedEmployeeAssignPSIDs(std::uint32_t modifiedAfter) {
    return MarkModified<Employees>("ModifiedEmployeeAssignPSID", modifiedAfter);
}

std::int32_t ModifiedPayrollItemAssignPSIDs(std::uint32_t modifiedAfter) {
    return MarkModified<PayItems>("ModifiedPayrollItemAssignPSID", modifiedAfter);
}

bool ShouldAssignEmployeePSIDs() {
    return DirectDepositIsActive() || IsFeatureActivated(FeatureUSAGERPT) ||
           EmployeeManagement::SubscriptionDrivenBehaviors().CanUploadCloudOrNonDDData();
}

bool SetDefaultServerIDs(bool forceInit) {
    RollbackOnExit transaction;
    if (!transaction) return false;
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    Log::Trace("Resetting Local and Server IDs to INITIAL_ID_VALUE=%d, forceInit=%d", INITIAL_ID_VALUE, forceInit);
#define RESET(Counter) \
    if ((forceInit || counters.Get##Counter() == 0) && !counters.Set##Counter(INITIAL_ID_VALUE)) return false
    RESET(LocalNextPayrollItemID);
    RESET(LocalNextEmployeeID);
    RESET(LocalNextPayrollTxID);
    RESET(LocalNextPayCheckID);
    RESET(ServerNextPayrollItemID);
    RESET(ServerNextEmployeeID);
    RESET(ServerNextPayrollTxID);
    RESET(ServerNextPayCheckID);
#undef RESET
    return transaction.Commit();
}

bool ResetServerNextIDs() {
    RollbackOnExit transaction;
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    return transaction && counters.SetServerNextPayrollItemID(INITIAL_ID_VALUE) &&
           counters.SetServerNextEmployeeID(INITIAL_ID_VALUE) && counters.SetServerNextPayrollTxID(INITIAL_ID_VALUE) &&
           counters.SetServerNextPayCheckID(INITIAL_ID_VALUE) && transaction.Commit();
}

bool ResetTokenAndServerNextIDs() {
    RollbackOnExit transaction;
    return transaction && GetPPayrollDynPrefs()->SetWendraToken("") && ResetServerNextIDs() && transaction.Commit();
}
