// The setup wizard's table of employees and their default workers compensation codes.
#include "rules/workerscompwizard.h"

#include "foundation/recordchange.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/table.h"
#include "host/recordstore/records.h"
#include "host/windows/results.h"
#include "resources/texts/warnings.h"

namespace {

bool StoreCode(CPayrollEmployee& employee, const CWorkersCompCode& code) {
    ListLockHolder list;
    const auto edit = [&] {
        list.reset(EdListLockList(GetNameListPtr()));
        employee.SetWorkersCompCode(code);
        return list != nullptr;
    };
    return ChangeRecord(employee, edit) == RecordChange::Done;
}

// Binds the table's columns to the row that the table is working on.
class WCCodesTableMgr {
public:
    explicit WCCodesTableMgr(WCCodeTableData& rows) : m_rows(rows) {}
    WCCodesTableMgr(const WCCodesTableMgr&) = delete;
    WCCodesTableMgr& operator=(const WCCodesTableMgr&) = delete;

    std::int64_t RowCount() const { return std::ssize(m_rows); }
    void MakeCurrent(std::int64_t index) { m_current = &Row(index); }

    bool SetColumns(TableTag* table) {
        const Column columns[] = {Column(&m_employee, Column::ReadOnly), Column(&m_code)};
        return TableSetOffsets(table, columns);
    }

    // Stores the row's code if the user has changed it. Afterwards the row shows the stored code.
    void Store(std::int64_t index) {
        WCCodeTableRow& row = Row(index);
        if (row.code == row.employee.GetWorkersCompCode()) return;
        CPayrollEmployee employee(row.employee.GetRecNum());
        const bool stored = StoreCode(employee, row.code);
        if (stored) row.employee = employee;
        row.code = row.employee.GetWorkersCompCode();
        if (!stored) WarnMsgO({HERE}, text::WorkersCompNotSaved);
    }

private:
    WCCodeTableRow& Row(std::int64_t index) {
        return index >= 0 && index < RowCount() ? m_rows[static_cast<std::size_t>(index)] : m_blank;
    }

    template <class T>
    FOBinder<T> Bind(T WCCodeTableRow::*member) {
        const auto set = [this, member](const T& value, CBFunctor0) {
            m_current->*member = value;
            return S_OK;
        };
        return {set, [this, member]() -> T& { return m_current->*member; }};
    }

    WCCodeTableData& m_rows;
    WCCodeTableRow m_blank;
    WCCodeTableRow* m_current = &m_blank;
    FOBinder<CPayrollEmployee> m_employee = Bind(&WCCodeTableRow::employee);
    FOBinder<CWorkersCompCode> m_code = Bind(&WCCodeTableRow::code);
};

} // namespace

WCCodeTableData WorkersCompWizard::BuildCodeTable() {
    WCCodeTableData rows;
    for (const CPayrollEmployee& employee : Records<CPayrollEmployee>(EmployeeView, HideInactive)) {
        rows.push_back({employee, employee.GetWorkersCompCode()});
    }
    return rows;
}

std::int64_t WorkersCompWizard::CodeTableProc(TableTag* table, std::int16_t message, std::int64_t value,
                                              void* manager) {
    if (message == TableMessage::MakeBuffer) {
        auto* wizard = static_cast<WorkersCompWizard*>(FormMgrGetDataHandle(TableFormMgr(table)));
        return reinterpret_cast<std::int64_t>(new WCCodesTableMgr(wizard->m_codeTable));
    }
    auto* codes = static_cast<WCCodesTableMgr*>(manager);
    if (!codes) return 0;
    switch (message) {
    case TableMessage::RowCount: return codes->RowCount();
    case TableMessage::ReadRow: codes->MakeCurrent(value); return 0;
    case TableMessage::Activate: codes->Store(value); return 0;
    case TableMessage::Columns: return codes->SetColumns(table);
    case TableMessage::Known:
    case TableMessage::ClearBuffer: return 1;
    case TableMessage::IsReadOnly: return !FormWinIsEditable(FormMgrGetFormWin(TableFormMgr(table)));
    case TableMessage::FreeBuffer: delete codes; return 1;
    default: return 0;
    }
}
