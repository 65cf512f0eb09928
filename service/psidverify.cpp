// Verifies service IDs and repairs them where possible.
#include "service/psidverify.h"

#include "foundation/recordchange.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/log.h"
#include "host/journalengine/checkpoint.h"
#include "host/recordstore/records.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"
#include "service/behaviours.h"
#include "service/psidqueries.h"
#include "service/psmark.h"

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace {

constexpr char repairNotStored[] = "The repair could not be stored.";

// Returns the new ID, or 0 if the employee could not be changed.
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

struct Finding {
    std::string problem;
    std::vector<std::string> repairs;
};

// One verification of a list of records with 16-bit IDs. Its findings are collected, since a repair may be reported
// only once it is stored.
class IDCheck {
public:
    IDCheck(bool employees, bool fix) : m_employees(employees), m_fix(fix) {}

    template <class Record>
    std::vector<Finding> Run(Records<Record> all) {
        const bool zeroIsInvalid = EmployeeManagement::SubscriptionDrivenBehaviors().IsZeroPSIDInvalidForVerify();
        for (const Record& record : all) {
            std::int16_t id = record.GetPayrollServiceID();
            if (id < 0 || (id == 0 && zeroIsInvalid)) {
                m_findings.push_back({Util::FormatText("Invalid %s wendra ID(s) detected", Noun())});
                if (!m_fix) break;
                if (const std::int16_t next = Renumber(record.GetRecNum())) id = next;
            }
            if (!CheckDuplicate(record.GetRecNum(), id) && !m_fix) break;
        }
        return m_findings;
    }

private:
    const char* Noun() const { return m_employees ? "employee" : "payroll item"; }
    void Repaired(const std::string& text) { m_findings.back().repairs.push_back(text); }

    std::int16_t Renumber(std::int32_t record) {
        const std::int16_t id = m_employees ? RenumberEmployee(record) : RenumberPayItem(record);
        if (id != 0) Repaired(Util::FormatText("Assigned new ID %d to %s and marked to send", id, Noun()));
        return id;
    }

    // Returns false if the record still shares its ID with an earlier one. Only employees are repaired: the later one
    // gets a new ID.
    bool CheckDuplicate(std::int32_t record, std::int16_t id) {
        while (id != 0 && !m_owners.emplace(id, record).second) {
            m_findings.push_back({Util::FormatText("Duplicate %s wendra IDs detected", Noun())});
            if (!m_fix || !m_employees) return false;
            const std::int16_t next = Renumber(record);
            if (PSVerifyFixEmployee(m_owners[id], false)) {
                Repaired(Util::FormatText("Marked employee ID %d to send", id));
            }
            if (next == 0) return false;
            id = next; // the new ID may be taken too
        }
        return true;
    }

    bool m_employees;
    bool m_fix;
    std::vector<Finding> m_findings;
    std::unordered_map<std::int16_t, std::int32_t> m_owners; // record numbers by ID
};

std::vector<Finding> FindBadIDs(VxEnumerations::EdListTypeType list, bool fix) {
    if (list == employeeList) return IDCheck(true, fix).Run<CPayrollEmployee>({EmployeeView, ShowInactive});
    return IDCheck(false, fix).Run<CCPayItem>({AllRecordsView, ShowInactive});
}

void Report(const Finding& finding, bool stored) {
    ProblemCheckpoint checkpoint(HERE);
    checkpoint.LogProblem("%s", finding.problem);
    if (!stored) return checkpoint.ProblemNotFixed(repairNotStored);
    for (const std::string& repair : finding.repairs) checkpoint.ProblemFixed("%s", repair);
}

} // namespace

bool PSVerifyLocalNextWendraIDs(bool fix) {
    constexpr std::int32_t largestGap = 500; // a larger gap has another cause and is not repaired
    CPayrollDynPrefs& counters = *GetPPayrollDynPrefs();
    bool found = false;

    if (const std::int16_t local = counters.GetLocalNextEmployeeID(), server = counters.GetServerNextEmployeeID();
        local < server) {
        ProblemCheckpoint finding(HERE);
        finding.LogProblem("Next Local Employee ID is out of sync.\n   Local ID is %d - ServerID is %d", local, server);
        if (fix && server - local < largestGap) {
            if (counters.SetLocalNextEmployeeID(server)) finding.ProblemFixed("Local Employee ID has been updated.");
            else finding.ProblemNotFixed(repairNotStored);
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
    if (list != employeeList && list != payItemList) return true;
    std::optional<CommitOnExit> transaction; // repairs are stored together
    if (fix) transaction.emplace();
    const std::vector<Finding> findings = FindBadIDs(list, transaction && *transaction);
    const bool stored = !transaction || transaction->Commit();
    for (const Finding& finding : findings) Report(finding, stored);
    return !findings.empty();
}

bool PSVerifyFixEmployee(std::int32_t record, bool renumber) {
    CPayrollEmployee employee(record);
    const auto change = [&] {
        if (!PayrollServiceDownloadingData()) employee.SetToSend(1);
        if (!renumber) return true;
        Log::Trace("Renumbering employee ID verify/rebuild ...");
        employee.SetPayrollServiceID();
        // The service knows the paychecks by the employee's ID.
        return employee.GetPayrollServiceID() != 0 &&
               MarkPayrollServiceTxs(GetSystemDate(), &employee, false, false, ClearEverSent);
    };
    return ChangeRecord(employee, change) == RecordChange::Done;
}
