// The verification of payroll-service IDs, and the repair of what can be repaired.
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/journalengine/checkpoint.h"
#include "host/recordstore/lists.h"
#include "host/wagecalc/employee.h"
#include "include/foundation/psids.h"
#include "include/foundation/psmark.h"
#include "include/internal/recordchange.h"
#include "include/service/behaviours.h"

#include <unordered_map>

namespace {

constexpr VxEnumerations::EdListTypeType employeeList = 12;

// The new ID, 0 = it could not be changed.
std::int16_t RenumberEmployee(std::int32_t record) {
    return PSVerifyFixEmployee(record, true) ? CPayrollEmployee(record).GetPayrollServiceID() : std::int16_t{0};
}

std::int16_t RenumberPayItem(std::int32_t record) {
    CCPayItem item(record);
    const RecordChange result = ChangeRecord(item, [&] {
        item.SetPayrollServiceID();
        if (item.GetPayrollServiceID() == 0 || !PSMarkEmpAndTxForPayItem(item, false)) return false;
        if (!PayrollServiceDownloadingData()) item.SetToSend(1);
        return true;
    });
    return result == RecordChange::Done ? item.GetPayrollServiceID() : std::int16_t{0};
}

// One verification of a list of records with 16-bit IDs.
class IDCheck {
public:
    IDCheck(bool employees, bool fix) : employees_(employees), fix_(fix) {}

    template <class Record>
    bool FindsProblem(EdListViewIter all) {
        const bool zeroIsInvalid = EmployeeManagement::SubscriptionDrivenBehaviors().IsZeroPSIDInvalidForVerify();
        Record record;
        for (all.First(record); record.IsValid(); all.Next(record)) {
            std::int16_t id = record.GetPayrollServiceID();
            if (id < 0 || (id == 0 && zeroIsInvalid)) {
                ProblemCheckpoint finding(HERE);
                finding.LogProblem("Invalid %s wendra ID(s) detected", Noun());
                found_ = true;
                if (!fix_) return true;
                if (const std::int16_t next = Renumber(finding, record.GetRecNum())) id = next;
            }
            if (!CheckDuplicate(record.GetRecNum(), id) && !fix_) return true;
        }
        return found_;
    }

private:
    const char* Noun() const { return employees_ ? "employee" : "payroll item"; }

    std::int16_t Renumber(ProblemCheckpoint& finding, std::int32_t record) {
        const std::int16_t id = employees_ ? RenumberEmployee(record) : RenumberPayItem(record);
        if (id != 0) finding.ProblemFixed("Assigned new ID %d to %s and marked to send", id, Noun());
        return id;
    }

    // False = the ID belongs to an earlier record. Of employees the later one gets another ID.
    bool CheckDuplicate(std::int32_t record, std::int16_t id) {
        while (id != 0 && !owners_.emplace(id, record).second) {
            ProblemCheckpoint finding(HERE);
            finding.LogProblem("Duplicate %s wendra IDs detected", Noun());
            found_ = true;
            if (!fix_ || !employees_) return false;
            const std::int16_t next = Renumber(finding, record);
            if (PSVerifyFixEmployee(owners_[id], false)) finding.ProblemFixed("Marked employee ID %d to send", id);
            if (next == 0) return false;
            id = next; // which may be taken too
        }
        return true;
    }

    bool employees_;
    bool fix_;
    bool found_ = false;
    std::unordered_map<std::int16_t, std::int32_t> owners_; // record numbers by ID
};

bool FindsBadIDs(VxEnumerations::EdListTypeType list, bool fix) {
    if (list == employeeList) return IDCheck(true, fix).FindsProblem<CPayrollEmployee>({GetNameListPtr(), 3, 0});
    if (list == payItemList) return IDCheck(false, fix).FindsProblem<CCPayItem>({GetPayItemListPtr(), 0, 0});
    return true;
}

} // namespace

bool PSVerifyLocalNextWendraIDs(bool fix) {
    constexpr std::int32_t largestGap = 500; // a larger one has another cause
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    bool found = false;

    if (const std::int16_t local = counters.GetLocalNextEmployeeID(), server = counters.GetServerNextEmployeeID();
        local < server) {
        ProblemCheckpoint finding(HERE);
        finding.LogProblem("Next Local Employee ID is out of sync.\n   Local ID is %d - ServerID is %d", local, server);
        if (fix && server - local < largestGap) {
            counters.SetLocalNextEmployeeID(server);
            if (counters.GetLocalNextEmployeeID() == server) finding.ProblemFixed("Local Employee ID has been updated.");
        }
        found = true;
    }
    if (const std::int16_t local = counters.GetLocalNextPayrollItemID(), server = counters.GetServerNextPayrollItemID();
        local < server) {
        ProblemCheckpoint(HERE).LogProblem(
            "Next Local Payroll Item ID is out of sync.\n   Local ID is %d - Server ID is %d\n", local, server);
        found = true;
    }
    const auto cannotFix = [&](const char* problem, std::uint32_t local, std::uint32_t server) {
        if (local >= server) return;
        ProblemCheckpoint finding(HERE);
        finding.LogProblem(problem, local, server);
        finding.ProblemNotFixable();
        found = true;
    };
    cannotFix("Next Local Paycheck ID is out of sync.\n   Local ID is %d - Server ID is %d",
              counters.GetLocalNextPayCheckID(), counters.GetServerNextPayCheckID());
    cannotFix("Next Local Payroll Transaction ID is out of sync.\n   Local ID is %d - Server ID is %d",
              counters.GetLocalNextPayrollTxID(), counters.GetServerNextPayrollTxID());
    return found;
}

bool PSVerifyEdListItemWendraIDs(VxEnumerations::EdListTypeType list, bool fix) {
    if (!fix) return FindsBadIDs(list, false);
    const BulkTransaction all; // repairs are stored together
    return FindsBadIDs(list, static_cast<bool>(all));
}

bool PSVerifyFixEmployee(std::int32_t record, bool renumber) {
    CPayrollEmployee employee(record);
    const auto change = [&] {
        if (!PayrollServiceDownloadingData()) employee.SetToSend(1);
        if (!renumber) return true;
        Util::GetOps().MessageFunctor(0, 6, HERE)("Renumbering employee ID verify/rebuild ...");
        employee.SetPayrollServiceID();
        // The service knows the paychecks by the employee's ID.
        return employee.GetPayrollServiceID() != 0 &&
               MarkPayrollServiceTxs(GetSystemDate(), &employee, false, false, ClearEverSent);
    };
    return ChangeRecord(employee, change) == RecordChange::Done;
}
