// The sign-up's own panes about employees: names, addresses, the review of their taxes, and pension plans.
#include "host/corekit/check.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/working.h"
#include "host/storehost/failedreads.h"
#include "resources/forms.h"
#include "resources/texts/listelements.h"
#include "resources/texts/mainworking.h"
#include "resources/texts/names.h"
#include "wizards/paneedits.h"
#include "wizards/panetables.h"
#include "wizards/signuphelpers.h"
#include "wizards/wizapply.h"

#include <cstring>
#include <optional>

using namespace form::SignUp;
using namespace SignUp;

namespace {

enum NameColumn : std::int32_t { FirstNameColumn = 0, LastNameColumn = 2, TaxIdColumn = 3 };

struct NameFault {
    std::string warning;
    NameColumn column;
};

std::optional<NameFault> Fault(TextId warning, NameColumn column) {
    return NameFault{ResourceText(warning).str(), column};
}

Util::TString UseOf(const CName& name) {
    constexpr std::int16_t vendor = 1, employee = 2;
    if (name.GetType() == employee) return ResourceText(text::NameUsedByEmployee);
    return ParamString(ResourceText(text::NameUsedByA),
                       ResourceText(name.GetType() == vendor ? text::VendorNameType : text::CustomerNameType));
}

// Also puts a valid tax ID into its standard format.
std::optional<NameFault> FirstFaultOf(CEmpInfo& info) {
    constexpr std::size_t maxNameLength = 38;
    CPayrollEmployee renamed(info.recNum);
    renamed.SetName(info.name);
    if (const CName other = FindDuplicateName(renamed); other.IsValid())
        return {{ParamString(ResourceText(text::NameBelongsToOther), info.name, UseOf(other)).str(), LastNameColumn}};
    if (std::strlen(info.firstName) + std::strlen(info.middleInitial) + std::strlen(info.lastName) > maxNameLength)
        return Fault(text::EmployeeNameTooLong, FirstNameColumn);
    if (!*info.taxId) return Fault(text::EnterEmployeeTaxID, TaxIdColumn);
    Util::TString taxId = info.taxId;
    SSNType number(taxId);
    if (!number.IsValid()) return Fault(text::EmployeeTaxIDNotValid, TaxIdColumn);
    number.Normalize();
    Copy(info.taxId, taxId);
    if (!*info.firstName) return Fault(text::EnterEmployeeFirstName, FirstNameColumn);
    if (!*info.lastName) return Fault(text::EnterEmployeeLastName, LastNameColumn);
    return std::nullopt;
}

} // namespace

bool CWizApply::ValidateEmployeeNames() {
    std::map<std::string, std::string> owners; // by tax ID, of those who have not left
    for (std::int32_t row = 0; row < std::ssize(m_employees); ++row) {
        CEmpInfo& info = *RowAt(m_employees, row);
        std::optional<NameFault> fault = FirstFaultOf(info);
        if (!fault && info.releaseDate.IsZero()) {
            const auto [owner, isFirst] = owners.emplace(info.taxId, info.name);
            if (!isFirst) fault = {Filled(text::TaxIDUsedTwice, owner->first, owner->second), TaxIdColumn};
        }
        if (!fault) continue;
        WarnMsgO({HERE}, textlist::Service, fault->warning);
        TableSelect(ObjTable({m_form, form::Checkup::NamesTable}), row, fault->column);
        return false;
    }
    return true;
}

// --- the review of taxes

bool CWizApply::WalkToReview(std::int32_t from, std::int32_t step) {
    for (m_currentEmployee = from + step; RowAt(m_employees, m_currentEmployee); m_currentEmployee += step) {
        const ReadWatch reads; // an employee who cannot be read must not be skipped
        if (EmpRequiresFederalTaxReview(m_currentEmployee, nullptr) ||
            EmpRequiresStateTaxReview(m_currentEmployee, nullptr) || reads.Failed()) {
            return true;
        }
    }
    return false;
}

// Settings that are unusual may be right, so looking at them is enough.
void CWizApply::ReviewTaxes(EmpTaxTabIDType tab) {
    CEmpInfo* const info = RowAt(m_employees, m_currentEmployee);
    if (!info) return;
    EditFedOrStateTaxes(m_currentEmployee, tab);
    (tab == FederalTaxTab ? info->federalTaxesEdited : info->stateTaxesEdited) = true;
    ObjShow({m_form, tab == FederalTaxTab ? FederalTaxesDone : StateTaxesDone});
}

bool CWizApply::LeaveReviewPane(std::int16_t& next) {
    const CEmpInfo* const info = RowAt(m_employees, m_currentEmployee);
    if (!info) return true;
    if (!info->federalTaxesEdited && EmpRequiresFederalTaxReview(m_currentEmployee, m_form))
        return Refuse(text::ReviewFederalTaxesFirst);
    if (!info->stateTaxesEdited && EmpRequiresStateTaxReview(m_currentEmployee, m_form))
        return Refuse(text::ReviewStateTaxesFirst);
    if (info->isStatutory && info->fedFilingStatus != noFederalWithholding) return Refuse(text::FilingStatusDoesNotFit);
    if (WalkToReview(m_currentEmployee, 1)) next = EmployeeTaxesPane;
    return true;
}

// --- addresses

bool CWizApply::WalkToAddress(std::int32_t from, std::int32_t step) {
    for (m_currentEmployee = from + step; RowAt(m_employees, m_currentEmployee); m_currentEmployee += step) {
        m_address = *RowAt(m_employees, m_currentEmployee);
        if (!m_address.addressValid) return true;
    }
    m_address = {};
    return false;
}

bool CWizApply::LeaveAddressPane(std::int16_t& next) {
    CEmpInfo* const info = RowAt(m_employees, m_currentEmployee);
    if (!info) return true;
    if (!m_address.IsAddressValid(m_form, true)) return false;
    CPayrollEmployee employee(info->recNum);
    const PaneEdit result = ChangeEmployee(employee, m_error, [&] {
        employee.UpdateAddress(m_address.address1, m_address.address2, m_address.city, m_address.state, m_address.zip);
        return true;
    });
    if (!CheckEdited(result)) return false;
    info->InitFromEmployee(employee);
    if (WalkToAddress(m_currentEmployee, 1)) next = AddressPane;
    return true;
}

// --- pension plans

std::int64_t CWizApply::PensionTableProc(TableTag* table, std::int16_t message, std::int64_t value, void* row) {
    if (IsBufferMessage(message)) return HandleBuffer<PensionRow>(message, row);
    auto& wizard = WizardOf<CWizApply>(table);
    if (message != TableMessage::Columns)
        return HandleRows(wizard.m_pensionRows, message, value, *static_cast<PensionRow*>(row));
    wizard.m_pensionRows.clear();
    for (const CEmpInfo& info : wizard.m_employees) {
        const ReadWatch reads;
        PensionRow shown{.hasPlan = CPayrollEmployee(info.recNum).GetHasPensionPlan() != 0, .recNum = info.recNum};
        Copy(shown.name, info.name);
        if (!reads.Failed()) wizard.m_pensionRows.push_back(shown); // saving the row could take the plan away
    }
    return SetColumns(
        table, {Column(&PensionRow::hasPlan, Column::CheckBox), Column(&PensionRow::name, Column::ReadOnly)});
}

bool CWizApply::SaveEmpPensionPlan() {
    const WorkingDialog working(text::SavingEmployees, static_cast<std::int32_t>(m_pensionRows.size()));
    for (const PensionRow& row : m_pensionRows) {
        Percent(1);
        CPayrollEmployee employee(row.recNum);
        if (employee.IsValid() && (employee.GetHasPensionPlan() != 0) == row.hasPlan) continue;
        const PaneEdit result = ChangeEmployee(employee, m_error, [&] {
            employee.SetHasPensionPlan(row.hasPlan);
            return true;
        });
        if (!Log::Check(CheckEdited(result), "CWizApply::SaveEmpPensionPlan")) return false;
    }
    return true;
}
