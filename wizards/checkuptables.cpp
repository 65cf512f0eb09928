// The tables of the checkup's panes: employees, state IDs, and the taxes that a payroll item affects.
#include "host/companysettings/prefs.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/texts.h"
#include "resources/texts/service.h"
#include "rules/editchecks.h"
#include "wizards/paneedits.h"
#include "wizards/panetables.h"
#include "wizards/paydiag.h"
#include "wizards/setupchecks.h"

#include <cstddef>

namespace {

Column NameColumn() { return Column(&CEmpInfo::name, Column::ReadOnly); }

void NormalizeTaxId(CEmpInfo& row) {
    Util::TString taxId = row.taxId;
    SSNType number(taxId);
    if (!number.IsValid()) return;
    number.Normalize();
    CopyText(row.taxId, sizeof row.taxId, taxId.str());
}

// In the order of their columns, which follow the name.
constexpr bool CEmpInfo::*typeFlags[] = {
    &CEmpInfo::isRegular, &CEmpInfo::isOfficer, &CEmpInfo::isStatutory, &CEmpInfo::isOwner};

bool RefusesDate(const CEmpInfo& row, const CellEdit& edit) {
    constexpr std::int16_t hireColumn = 1, releaseColumn = 2;
    if (edit.column != hireColumn && edit.column != releaseColumn) return false;
    const DateType32 date = *static_cast<const DateType32*>(edit.value);
    const bool isHire = edit.column == hireColumn;
    if (date.IsZero() && (isHire || row.deceased)) {
        WarnMsgO({HERE}, isHire ? text::EnterHireDate : text::EnterReleaseDate);
        return true;
    }
    return PSRestrictEmployeeHireReleaseDates(isHire ? date : row.hireDate, isHire ? row.releaseDate : date);
}

// Returns false if the employee keeps other dates.
bool SaveDates(const CEmpInfo& row, bool& listError) {
    CPayrollEmployee employee(row.recNum);
    if (employee.IsValid() && (employee.GetIsDeceased() != 0) == row.deceased &&
        employee.GetHireDate() == row.hireDate && employee.GetReleaseDate() == row.releaseDate) {
        return true;
    }
    return PaneEdit::Saved == ChangeEmployee(employee, listError, [&] {
               employee.SetIsDeceased(row.deceased);
               employee.SetHireDate(row.hireDate);
               employee.SetReleaseDate(row.releaseDate);
               return true;
           });
}

bool SaveStateId(CompanyIDSlot& row) {
    if (row.item.GetStateID().str() == row.stateId) return true;
    return PaneEdit::Saved == ChangePayItem(row.item, [&] {
               row.item.SetStateID(row.stateId);
               row.item.FixDiskRecord(0);
               return true;
           });
}

void CopyToPartner(CTaxabilityList& list, const CTaxabilityList::Row& row) {
    if (row.item.GetPayItemType() != FederalTaxItem) return;
    const std::int16_t partner = OtherHalfOf(row.item.GetSpecial());
    for (std::int32_t i = 0; partner != 0 && i < list.GetNumVisibleItems(); ++i) {
        if (list.GetItem(i).item.GetSpecial() == partner) list.SetAffectsTax(i, row.affectsTax);
    }
}

} // namespace

std::int64_t CWizPayDiag::EmpRowTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    if (IsBufferMessage(message)) return HandleBuffer<CEmpInfo>(message, row);
    CEmpInfo& buffer = *static_cast<CEmpInfo*>(row);
    const std::int64_t result = HandleRows(WizardOf<CWizPayDiag>(table).m_employees, message, value, buffer);
    if (message == TableMessage::ReadRow) NormalizeTaxId(buffer);
    return result;
}

std::int64_t CWizPayDiag::EmpListTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    if (message == TableMessage::Columns) return SetColumns(table, {NameColumn()});
    return message == TableMessage::StoreRow ? 0 : EmpRowTableProc(table, message, value, row);
}

std::int64_t CWizPayDiag::EmpNamesTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    if (message == TableMessage::Columns) {
        return SetColumns(table, {Column(&CEmpInfo::firstName), Column(&CEmpInfo::middleInitial),
                                  Column(&CEmpInfo::lastName), Column(&CEmpInfo::taxId)});
    }
    if (message == TableMessage::StoreRow) {
        CEmpInfo& edited = *static_cast<CEmpInfo*>(row);
        const PrefsTag* preferences = PrefGetPrefHandle();
        const bool byLastName = preferences && preferences->GetSortEmpByLastName();
        CopyText(edited.name, sizeof edited.name,
                 NameMerge(edited.firstName, edited.middleInitial, edited.lastName, byLastName).str());
    }
    return EmpRowTableProc(table, message, value, row);
}

std::int64_t CWizPayDiag::EmpTypeTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    if (message == TableMessage::Columns) {
        std::vector<Column> columns = {NameColumn()};
        for (const auto flag : typeFlags) columns.emplace_back(flag, Column::CheckBox);
        return SetColumns(table, columns);
    }
    if (message == TableMessage::Clicked && value >= 1 && value <= std::ssize(typeFlags)) {
        for (const auto flag : typeFlags) static_cast<CEmpInfo*>(row)->*flag = flag == typeFlags[value - 1];
        FormMgrInval(TableFormMgr(table));
    }
    return EmpRowTableProc(table, message, value, row);
}

std::int64_t CWizPayDiag::EmpStatesTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    if (message != TableMessage::Columns) return EmpRowTableProc(table, message, value, row);
    return SetColumns(table, {NameColumn(), Column::State(offsetof(CEmpInfo, stateLived)),
                              Column::State(offsetof(CEmpInfo, stateWorked))});
}

std::int64_t CWizPayDiag::EmpDatesTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    auto* const buffer = static_cast<CEmpInfo*>(row);
    if (message == TableMessage::Columns) {
        return SetColumns(table, {NameColumn(), Column(&CEmpInfo::hireDate), Column(&CEmpInfo::releaseDate),
                                  Column(&CEmpInfo::deceased, Column::CheckBox)});
    }
    if (message == TableMessage::CheckEdit) return RefusesDate(*buffer, *reinterpret_cast<const CellEdit*>(value));
    if (message == TableMessage::StoreRow) {
        auto& wizard = WizardOf<CWizPayDiag>(table);
        const CEmpInfo* shown = RowAt(wizard.m_employees, value);
        if (shown && !SaveDates(*buffer, wizard.m_error)) *buffer = *shown;
    }
    return EmpRowTableProc(table, message, value, row);
}

std::int64_t CWizPayDiag::CompanyIDTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    using Row = CompanyIDSlot;
    if (IsBufferMessage(message)) return HandleBuffer<Row>(message, row);
    if (message == TableMessage::Columns)
        return SetColumns(table, {Column(&Row::item, Column::ReadOnly), Column(&Row::stateId)});
    std::vector<Row>& rows = WizardOf<CWizPayDiag>(table).m_companyIDs;
    Row& buffer = *static_cast<Row*>(row);
    const Row* shown = RowAt(rows, value);
    if (message == TableMessage::StoreRow && shown && !SaveStateId(buffer)) buffer = *shown;
    return HandleRows(rows, message, value, buffer);
}

std::int64_t CWizPayDiag::TaxabilityTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    using Row = CTaxabilityList::Row;
    constexpr std::int64_t affectsColumn = 0;
    if (IsBufferMessage(message)) return HandleBuffer<Row>(message, row);
    CVfyTaxTrack& item = WizardOf<CWizPayDiag>(table).m_taxTrack;
    CTaxabilityList& list = item.taxability;
    Row& buffer = *static_cast<Row*>(row);
    const auto index = static_cast<std::int32_t>(value);
    const bool isFixed = item.tracking != noTracking && !buffer.mayChange;
    switch (message) {
    case TableMessage::Columns:
        return SetColumns(table, {Column(&Row::affectsTax, Column::CheckBox), Column(&Row::name, Column::ReadOnly)});
    case TableMessage::RowCount: return list.GetNumVisibleItems();
    case TableMessage::ReadRow: buffer = list.GetItem(index); break;
    case TableMessage::StoreRow:
        if (!isFixed && buffer.affectsTax != list.GetAffectsTax(index)) list.SetItem(index, buffer);
        break;
    case TableMessage::Clicked:
        if (value != affectsColumn) break;
        if (isFixed) {
            WarnMsgO({HERE}, text::TaxabilityIsFixed);
            buffer = list.GetItem(TableCurrentRow(table));
        } else {
            CopyToPartner(list, buffer);
        }
        FormMgrInval(TableFormMgr(table));
        break;
    default: break;
    }
    return 0;
}
