#include "app/host/employeesums.h"

#include "host/hostbase/query.h"
#include "host/journalengine/transtag.h"
#include "host/storehost/failedreads.h"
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

} // namespace

std::optional<VerifyEmpYTDMap> SumPayrollOfEmployees() {
    const ReadWatch reads;
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetTrans(RowKind::Adjustments);
    query.SetSelect(Col::Transaction);
    query.SetSorting(Col::Transaction, DQE::Ascending);
    if (!query.DoQuery().Succeeded()) return {};

    VerifyEmpYTDMap employees;
    TransTag trans;
    for (bool row = query.First(); row; row = query.Next()) {
        if (!TransTag::ReadTrans(query.GetTransPtrType(0), &trans)) return {};
        AddLines(trans, employees);
        if (trans.GetTarget(0)->GetView() == TVIEW_PAYCHECK) NoteLastPaycheck(*trans.GetTarget(0), employees);
    }
    if (reads.Failed()) return {};
    return employees;
}

} // namespace host
