// The panes of the other (local) taxes: who pays each of them, and which payroll items are merged into it.
#include "host/corekit/check.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/texts.h"
#include "host/hostbase/working.h"
#include "host/hostbase/writelockguard.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/filingstatus.h"
#include "resources/forms.h"
#include "resources/texts/mainworking.h"
#include "resources/texts/service.h"
#include "service/markandnumber.h"
#include "wizards/paneedits.h"
#include "wizards/panetables.h"
#include "wizards/verifstate.h"
#include "wizards/vfywzbas.h"

#include <optional>

namespace {

using NeededFields = std::array<bool, 3>;

bool HasOwnLaw(const CCPayItem& item) { return item.GetTaxLaw() != 0 && item.GetTaxLaw() != otherLocalTax; }

bool AnyNeeded(const NeededFields& needed) { return needed != NeededFields(); }

NeededFields FieldsNeededBy(const CCPayItem& tax) {
    const CTaxTable* table = VerifState::TaxTable();
    if (!table) return {};
    const std::int16_t law = tax.GetTaxLaw();
    return {table->Ask(law, NeedsMisc1), table->Ask(law, NeedsMisc2), table->Ask(law, NeedsMisc3)};
}

std::optional<std::int16_t> FindLocalItem(const CPayrollEmployee& employee, const CCPayItem& tax) {
    for (std::int16_t i = 0; i < employee.GetNumLocalItems(); ++i) {
        if (employee.GetLocalItemsPayItem(i) == tax) return i;
    }
    return std::nullopt;
}

void InsertLocalItem(CPayrollEmployee& employee, const CCPayItem& tax) {
    employee.LocalItemsInsert(0);
    employee.SetLocalItemsPayItem(0, tax);
    employee.SetLocalItemsLocality(0, tax.GetLocality());
}

std::int32_t StatusVersionOf(const CCPayItem& tax) {
    return CStateWHFStatusPickList(CVfyWizBase::GetToday()).mSetState(tax.GetLocality());
}

bool MissesData(const CVfyOtherTaxEmp& row, const CCPayItem& tax, const NeededFields& needed) {
    if (!row.included || !AnyNeeded(needed)) return false;
    const CPayrollEmployee employee(row.recNum);
    const std::optional<std::int16_t> i = FindLocalItem(employee, tax);
    return !i || (needed[0] && employee.GetLocalItemsLocalMisc1(*i).str().empty()) ||
           (needed[1] && employee.GetLocalItemsLocalMisc2(*i).str().empty()) ||
           (needed[2] && employee.GetLocalItemsLocalMisc3(*i).str().empty());
}

// Returns whether that changes the employee. Without needed fields there is nothing to choose from the list of filing
// statuses, so an existing entry follows its version.
bool AssignTax(CPayrollEmployee& employee, const CCPayItem& tax, bool included, bool needsFields) {
    const std::optional<std::int16_t> i = FindLocalItem(employee, tax);
    if (included && !i) {
        InsertLocalItem(employee, tax);
    } else if (!included && i) {
        employee.LocalItemsRemove(*i);
    } else if (included && !needsFields && employee.GetLocalItemsTaxVersion(*i) != StatusVersionOf(tax)) {
        employee.SetLocalItemsTaxVersion(*i, StatusVersionOf(tax));
    } else {
        return false;
    }
    return true;
}

bool IsToBeMerged(const CVfyMergeItem& candidate, const CCPayItem& tax) {
    return candidate.selected && candidate.item.CanMerge(tax) == 0;
}

} // namespace

// --- the other taxes

bool CVfyWizBase::IncludeOtherTax(const CCPayItem& item) { return HasOwnLaw(item); }

std::int16_t CVfyWizBase::OtherTaxInit() {
    m_otherTaxes.clear();
    for (const CCPayItem& item : AllPayItems()) {
        if (item.IsLocalTax() && IncludeOtherTax(item)) m_otherTaxes.push_back(item);
    }
    return static_cast<std::int16_t>(m_otherTaxes.size());
}

bool CVfyWizBase::NextEmpOtherTax() {
    while (m_otherTaxPos < std::ssize(m_otherTaxes) - 1) {
        ++m_otherTaxPos;
        if (ShouldVerifyCurrentOtherTax()) return true;
    }
    return false;
}

bool CVfyWizBase::PrevEmpOtherTax() {
    while (m_otherTaxPos > 0) {
        --m_otherTaxPos;
        if (HasCurrentOtherTax() && ShouldVerifyCurrentOtherTax()) return true;
    }
    return false;
}

bool CVfyWizBase::AdvanceOtherTaxPos(bool forward) { return forward ? NextEmpOtherTax() : PrevEmpOtherTax(); }

// --- who pays the current one

std::int32_t CVfyWizBase::InitEmpOtherTax() {
    m_otherTaxEmps.clear();
    if (!Log::Check(HasCurrentOtherTax(), "m_otherTaxPos >= 0")) return 0;
    const CCPayItem& tax = CurrentOtherTax();
    const VxEnumerations::StateType state = CCPayItem::GetLocalityState(tax.GetLocality());
    m_needsMisc = FieldsNeededBy(tax);
    for (const CEmpInfo& info : m_employees) {
        if (info.stateWorked != state) continue;
        const ReadWatch reads;
        CVfyOtherTaxEmp row;
        CopyText(row.name, sizeof row.name, info.name);
        row.recNum = info.recNum;
        row.included = FindLocalItem(CPayrollEmployee(info.recNum), tax).has_value();
        row.missingData = MissesData(row, tax, m_needsMisc);
        // Saving a row that was not read could take the tax from someone who pays it.
        if (!reads.Failed()) m_otherTaxEmps.push_back(row);
    }
    return static_cast<std::int32_t>(m_otherTaxEmps.size());
}

bool CVfyWizBase::SaveEmpOtherTax() {
    if (!HasCurrentOtherTax()) return true;
    const CCPayItem& tax = CurrentOtherTax();
    const WorkingDialog working(text::SavingEmployees, static_cast<std::int32_t>(m_otherTaxEmps.size()));
    for (const CVfyOtherTaxEmp& row : m_otherTaxEmps) {
        Percent(1);
        const auto assign = [&](CPayrollEmployee& to) {
            return AssignTax(to, tax, row.included, AnyNeeded(m_needsMisc));
        };
        CPayrollEmployee employee(row.recNum);
        if (CPayrollEmployee trial = employee; employee.IsValid() && !assign(trial)) continue;
        const PaneEdit result = ChangeEmployee(employee, m_error, [&] {
            assign(employee);
            return true;
        });
        if (result == PaneEdit::Failed) return false;
        if (result == PaneEdit::InUse) Log::CheckFailed("lockInfo.lockStatus != RECORD_IN_USE");
    }
    return true;
}

VXPEditEmpTaxResult CVfyWizBase::EditTaxes(CEmpInfo& info, const TaxEditor& edit) {
    CPayrollEmployee employee(info.recNum);
    const WriteLockGuard lock(employee);
    if (!lock) return {};
    VXPEditEmpTaxResult result;
    if (const ListLockHolder list{EdListLockList(GetNameListPtr())}) {
        if (MarkAndNumber(employee)) result = edit(employee);
        else WarnOfFailedEdit();
    }
    employee.ClearNeedsToBeWritten();
    info.InitFromEmployee(employee);
    return result;
}

VXPEditEmpTaxResult CVfyWizBase::EditLocalTaxes(std::int32_t employeeIndex) {
    CEmpInfo* info = RowAt(m_employees, employeeIndex);
    if (!info || !HasCurrentOtherTax()) return {};
    const CCPayItem& tax = CurrentOtherTax();
    return EditTaxes(*info, [&](CPayrollEmployee& employee) -> VXPEditEmpTaxResult {
        const bool isNew = !FindLocalItem(employee, tax);
        if (isNew) {
            InsertLocalItem(employee, tax);
            employee.SetLocalItemsTaxVersion(0, StatusVersionOf(tax));
        }
        if (AnyNeeded(m_needsMisc))
            return VXPEditEmpTaxes(m_window, taxEditorOfWizards, employee, GetToday(), LocalTaxTab);
        if (!isNew) return {};
        if (employee.Save()) return {.changed = true};
        WarnOfFailedEdit();
        return {};
    });
}

bool CVfyWizBase::LeaveOtherTaxPane() {
    constexpr std::size_t maxWarningLength = 611, maxLineLength = 62;
    if (!SaveEmpOtherTax()) return false;
    std::string warning = ResourceText(text::EmployeesMissTaxData).str();
    bool complete = true;
    for (CVfyOtherTaxEmp& row : m_otherTaxEmps) {
        row.missingData = HasCurrentOtherTax() && MissesData(row, CurrentOtherTax(), m_needsMisc);
        if (!row.missingData) continue;
        complete = false;
        if (warning.size() + maxLineLength < maxWarningLength) warning += "   " + std::string(row.name) + "\n";
    }
    if (!complete) WarnMsgO({HERE}, textlist::Service, warning);
    return complete;
}

std::int64_t CVfyWizBase::OtherTaxEmpTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    using Row = CVfyOtherTaxEmp;
    if (IsBufferMessage(message)) return HandleBuffer<Row>(message, row);
    auto& wizard = WizardOf<CVfyWizBase>(table);
    Row& buffer = *static_cast<Row*>(row);
    if (message == TableMessage::Columns) {
        wizard.InitEmpOtherTax();
        return SetColumns(table, {Column(&Row::included, Column::CheckBox), Column(&Row::name, Column::ReadOnly),
                                  Column(&Row::missingData, Column::CheckBox | Column::ReadOnly)});
    }
    const bool activated = message == TableMessage::Activate && value == 0 && buffer.included;
    if (const auto index = wizard.m_employeeIndex.find(buffer.recNum);
        activated && index != wizard.m_employeeIndex.end())
        wizard.EditLocalTaxes(static_cast<std::int32_t>(index->second));
    if ((activated || message == TableMessage::Clicked) && wizard.HasCurrentOtherTax()) {
        buffer.missingData = MissesData(buffer, wizard.CurrentOtherTax(), wizard.m_needsMisc);
        HandleRows(wizard.m_otherTaxEmps, TableMessage::StoreRow, TableCurrentRow(table), buffer);
        TableDataChanged(table);
    }
    return HandleRows(wizard.m_otherTaxEmps, message, value, buffer);
}

// --- merges

bool CVfyWizBase::MergeInit() {
    m_mergeItems.clear();
    for (const CCPayItem& item : AllPayItems()) {
        const std::int16_t type = item.GetPayItemType();
        if (type != DeductionItem && type != ContributionItem && (type != OtherTaxItem || HasOwnLaw(item))) continue;
        CVfyMergeItem& candidate = m_mergeItems.emplace_back();
        candidate.item = item;
        CopyText(candidate.name, sizeof candidate.name, item.GetName().str());
    }
    return !m_mergeItems.empty();
}

bool CVfyWizBase::MergeOtherTax(const CCPayItem& otherTax) {
    LockReturnInfoType refusal;
    const ListLockHolder list(EdListLockList(GetPayItemListPtr(), &refusal));
    if (!list) {
        if (refusal.lockStatus == RECORD_IN_USE) DelayedEdListInUseMsg(WhoHasTheLock(refusal), GetPayItemListPtr());
        else DelayedEdListErrorMsg(GetPayItemListPtr());
        return false;
    }
    for (const CVfyMergeItem& candidate : m_mergeItems) {
        if (!IsToBeMerged(candidate, otherTax)) continue;
        CCPayItem tax = otherTax;
        const auto merge = [&] {
            return EdListDoMerge(candidate.item, tax) >= 0 && PSMarkEmpAndTxForPayItem(tax, false);
        };
        if (!CheckEdited(ChangePayItem(tax, merge))) return false;
    }
    return true;
}

bool CVfyWizBase::LeaveMergePane() {
    if (!HasMergeTarget()) return true;
    const CCPayItem& tax = m_otherTaxes[static_cast<std::size_t>(m_mergePos)];
    const auto line = [](const std::string& name) { return "     " + name + "\n"; };
    std::string merged;
    for (const CVfyMergeItem& candidate : m_mergeItems) {
        if (IsToBeMerged(candidate, tax)) merged += line(candidate.name);
    }
    if (merged.empty()) return true;
    const std::string name = tax.GetName().str();
    const std::string question = Util::FormatText(ResourceText(text::MergeQuestion).c_str(), line(name) + merged);
    if (!ConfirmMsgO({HERE}, GetVXPInstance(), textlist::Service.number, name, question)) return false;
    if (MergeOtherTax(tax)) return true;
    MergeInit();
    TableReinit(ObjTable({m_form, form::Checkup::MergeTable}));
    return false;
}

std::int64_t CVfyWizBase::MergeTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    using Row = CVfyMergeItem;
    if (IsBufferMessage(message)) return HandleBuffer<Row>(message, row);
    if (message == TableMessage::Columns)
        return SetColumns(table, {Column(&Row::selected, Column::CheckBox), Column(&Row::name, Column::ReadOnly)});
    return HandleRows(WizardOf<CVfyWizBase>(table).m_mergeItems, message, value, *static_cast<Row*>(row));
}
