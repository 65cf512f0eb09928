#include "sync/employeebatch.h"

#include "foundation/recordchange.h"
#include "host/hostbase/select.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/wagecalc/employee.h"
#include "sync/markingrules.h"
#include "sync/markingsupport.h"
#include "sync/nonddstatehelper.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

std::uint32_t LeadingNumber(const std::string& text) {
    const std::size_t start = std::min(text.find_first_not_of(" \t"), text.size());
    std::uint32_t number = 0;
    if (std::from_chars(text.data() + start, text.data() + text.size(), number).ec != std::errc()) {
        throw std::invalid_argument("The text does not begin with a number of 32 bits.");
    }
    return number;
}

std::uint32_t EmployeeProgress(const char* preference) {
    const std::string text = CompanyPreference(preference);
    return text.empty() ? 0 : LeadingNumber(text);
}

Util::Status EmployeeBatch::Fetch(const Selection& selection) {
    DQEWrapper query = DQE::Select({RowKind::Employees}, {Col::Employee}, true);
    query.SetStatement(Col::IsInactive, SelectOp::Equal, selection.inactive);
    query.SetStatement(Col::IsDeleted, SelectOp::Equal, false);
    query.SetStatement(Col::Employee, SelectOp::Greater, selection.after);
    if (selection.withBirthDate) query.SetStatement(Col::BirthDate, SelectOp::IsNot, "NULL");
    query.SetSorting(Col::Employee, DQE::Ascending);
    query.SetLimit(m_size);
    const Util::Status status = query.DoQuery();
    for (bool row = query.First(); row; row = query.Next()) m_employeeRecNums.push_back(query.GetInt(0));
    m_fetched = status.Succeeded();
    return status;
}

std::uint32_t EmployeeBatch::Mark() {
    if (!m_fetched) return 0;
    RollbackOnExit transaction;
    if (!transaction) return 0;
    std::uint32_t marked = 0;
    std::string progress;
    for (const std::int32_t record : m_employeeRecNums) {
        CPayrollEmployee employee(record);
        if (!employee.IsValid() || MarkEmployee(employee, true) != RecordChange::Done) break;
        progress = std::to_string(record);
        ++marked;
    }
    if (marked == m_employeeRecNums.size() && marked < m_size) progress = allRecordsMarked;
    if (progress.empty()) return 0;
    return DBPreferences::SetCompanyDBPreference(m_preference, progress).Succeeded() && transaction.Commit()
               ? marked
               : 0;
}
