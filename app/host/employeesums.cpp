#include "app/host/employeesums.h"

#include "host/hostbase/select.h"
#include "host/journalengine/transtag.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/ytdrecords.h"
#include "wizards/pverify.h"

namespace host {
namespace {

void AddLines(const TransTag& trans, VerifyEmpYTDMap& employees) {
    const DateType32 date = trans.GetMaster()->Fields().payrollDate;
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) {
        const TargType& line = *trans.GetTarget(i);
        if (line.Fields().payItem != 0 && !line.GetMinorPayItem()) AddEmpYTDTarg(line, date, employees, date.GetYear());
    }
}

// Paychecks arrive by ascending number, so of two on one day the later one wins. Void ones count.
void NoteLastPaycheck(const TargType& own, VerifyEmpYTDMap& employees) {
    VerifyEmpYTDEmployeeTag& employee = employees.at(GetEmpYTDIndex(own.GetSiblingName(), employees));
    if (own.GetDate() < employee.lastCheckDate) return;
    employee.lastCheckDate = own.GetDate();
    employee.lastCheckMaster = own.GetMasterRecNum();
}

// Only what is in the map is compared, so a stored record without any lines gets sums of zero.
void AddRecordsWithoutLines(VerifyEmpYTDMap& employees) {
    for (const PayYear& stored : PayYearsWithAmounts()) {
        const auto employee = static_cast<std::int32_t>(stored.employee);
        const auto item = static_cast<std::int32_t>(stored.payItem);
        if (!employees.contains(employee)) {
            const CName name(employee);
            if (employee != 0 && !name.IsValid()) continue; // nothing reads the records of a name that is gone
            GetEmpYTDIndex(name, employees);
        }
        employees.at(employee).years[stored.year][item].payItem = item;
    }
}

} // namespace

std::optional<VerifyEmpYTDMap> SumPayrollOfEmployees() {
    const ReadWatch reads;
    DQEWrapper query = DQE::Select({RowKind::Paychecks, RowKind::Adjustments}, {Col::Transaction});
    query.SetSorting(Col::Transaction, DQE::Ascending);
    if (!query.DoQuery().Succeeded()) return {};

    VerifyEmpYTDMap employees;
    TransTag trans;
    for (bool row = query.First(); row; row = query.Next()) {
        if (!TransTag::ReadTrans(query.GetTransPtrType(0), &trans)) return {};
        AddLines(trans, employees);
        if (trans.GetTarget(0)->GetView() == TVIEW_PAYCHECK) NoteLastPaycheck(*trans.GetTarget(0), employees);
    }
    AddRecordsWithoutLines(employees);
    if (reads.Failed()) return {};
    return employees;
}

} // namespace host
