#include "wizards/vfywzbas.h"

#include "foundation/checkedreads.h"
#include "foundation/moduleinit.h"
#include "host/commandhub/runner.h"
#include "host/corekit/check.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/table.h"
#include "host/hostbase/select.h"
#include "host/journalengine/views.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/wageassets/resources.h"
#include "host/windows/screen.h"
#include "resources/forms.h"
#include "resources/texts/service.h"
#include "wizards/empamounts.h"
#include "wizards/verifstate.h"

#include <algorithm>

namespace checkup = form::Checkup;

namespace {

constexpr std::uint32_t checkMarkIcon = 1017;

// What was paid before the company began with the program.
bool HasOpeningBalance(const CPayrollEmployee& employee, DateType32 from, DateType32 to) {
    DQEWrapper query = DQE::Select({RowKind::Adjustments}, {Col::Transaction});
    query.SetStatement(Col::Employee, SelectOp::Equal, employee.GetRecNum());
    query.SetStatement(Col::View, SelectOp::Equal, TVIEW_BEGINBALCHECK);
    query.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, from);
    query.SetStatement(Col::EffectiveDate, SelectOp::AtMost, to);
    query.SetExistsOnly();
    return query.DoQuery().Succeeded() && query.ResultExists();
}

// Those who were paid this year are verified, and those who may still be.
bool IsToBeVerified(const CPayrollEmployee& employee, DateType32 today) {
    const bool released = VXPEmpHasBeenReleased(employee);
    if (!released && (employee.GetEmployeeType() != OwnerWithoutPayData || employee.HasPayChecks())) return true;
    const DateType32 first = BeginningOfYear(today), last = EndOfYear(today);
    return employee.HasPayChecksInAPeriod(first, last) || HasOpeningBalance(employee, first, last);
}

std::vector<CPayrollEmployee> EmployeesToVerify(const CVfyWizBase::RecordSet* only, DateType32 today) {
    std::vector<CPayrollEmployee> found;
    CPayrollEmployee employee;
    EdListViewIter list(GetModuleHandles().names, EmployeeView, ShowInactive);
    for (list.First(employee); employee.IsValid(); list.Next(employee)) {
        if ((!only || only->contains(employee.GetRecNum())) && IsToBeVerified(employee, today))
            found.push_back(employee);
    }
    return found;
}

void ShowFutaRate(FormMgrTag* form, std::int16_t choice, FederalLaw law, TextId format) {
    const CTaxTable* const table = VerifState::TaxTable();
    BalType rate;
    if (!table || !table->GetRate(law, rate)) return;
    const std::string perCent = Util::FormatText("%g", Bal2Double(rate) * 100);
    ObjSetText({form, choice}, Util::FormatText(ResourceText(format).c_str(), perCent));
}

// Puts the name into the pane's title and text. Returns false if the pane has no text.
bool InsertName(FormMgrTag* form, const std::string& name) {
    if (!Log::Check(ObjExists({form, checkup::PaneText}), "hLabel")) return false;
    CVfyWizBase::InsertStrings(form, checkup::PaneText, name);
    CVfyWizBase::InsertStrings(form, PaneTitleObject, name);
    return true;
}

} // namespace

CVfyWizBase::CVfyWizBase() { VerifState::s_pTaxTable = nullptr; }

CVfyWizBase::CVfyWizBase(const CVfyWizBase& other) = default;
CVfyWizBase& CVfyWizBase::operator=(const CVfyWizBase& other) = default;
CVfyWizBase::~CVfyWizBase() = default;

DateType32& CVfyWizBase::GetToday() { return VerifState::s_today; }
void CVfyWizBase::SetToday(DateType32 today) { VerifState::s_today = today; }
CTaxTable* CVfyWizBase::GetTaxTablePtr() { return VerifState::s_pTaxTable; }
CWageAndTaxAdjsLog& CVfyWizBase::GetWageAndTaxAdjsHtmlLog() { return VerifState::s_wageAndTaxAdjsHtmlLog; }

// --- employees

bool CVfyWizBase::EmployeeInit(bool correct, const RecordSet* employees, const RecordSet* payItems, bool perQuarter) {
    if (GetToday().IsZero()) SetToday(GetSystemDate());
    const auto found = UnlessReadFails([&] { return std::optional(EmployeesToVerify(employees, GetToday())); });
    if (!found) return false;
    m_employees.clear();
    m_amounts.clear();
    m_employeeIndex.clear();
    for (const CPayrollEmployee& employee : *found) {
        m_employeeIndex[employee.GetRecNum()] = m_employees.size();
        m_employees.emplace_back().InitFromEmployee(employee);
        m_amounts.emplace_back(employee, correct, payItems, perQuarter);
    }
    m_correctionMode = correct;
    m_perQuarterMode = perQuarter;
    return true;
}

CVfyEmpAmts* CVfyWizBase::GetEmployeeAmountsByID(std::int32_t employee) {
    const auto found = m_employeeIndex.find(employee);
    return found == m_employeeIndex.end() ? nullptr : &m_amounts[found->second];
}

void CVfyWizBase::VerifyDestroy() {
    m_employees.clear();
    m_amounts.clear();
    m_employeeIndex.clear();
    m_rates.clear();
    m_quarterlyRates.clear();
    m_taxTrackItems.clear();
}

// --- showing a pane

void CVfyWizBase::OnPaneCreated(FormMgrTag* form, std::int16_t pane) {
    switch (pane) {
    case checkup::FutaPane:
        ShowFutaRate(form, checkup::FutaWithCredit, FutaWithCreditLaw, text::FutaWithCreditChoice);
        ShowFutaRate(form, checkup::FutaFullRate, FutaWithoutCreditLaw, text::FutaFullRateChoice);
        break;
    case checkup::OtherTaxPane: PrepareOtherTaxPane(form); break;
    case checkup::RatesPane:
        if (!m_rates.empty()) break;
        ObjSetText({form, checkup::RatesLabel}, ResourceText(text::NoTaxRates).str());
        ObjHide({form, checkup::RatesTable});
        m_ratesConfirmed = true;
        ObjRefresh({form, checkup::RatesConfirmed});
        break;
    case checkup::TrackingPane:
        if (InsertName(form, m_taxTrack.name)) SetTaxTrackDescription(form);
        break;
    case checkup::TaxabilityPane: PrepareTaxabilityPane(form); break;
    case checkup::MergePane:
        if (HasMergeTarget()) InsertName(form, m_otherTaxes[static_cast<std::size_t>(m_mergePos)].GetName().str());
        break;
    case checkup::QuarterlyRatesPane: InsertStrings(form, PaneTitleObject, std::to_string(GetToday().GetYear())); break;
    default: break;
    }
}

void CVfyWizBase::PrepareOtherTaxPane(FormMgrTag* form) const {
    constexpr std::int32_t missingDataColumn = 2;
    if (HasCurrentOtherTax())
        InsertStrings(form, PaneTitleObject, m_otherTaxes[static_cast<std::size_t>(m_otherTaxPos)].GetName());
    TableTag* const table = ObjTable({form, checkup::OtherTaxTable});
    if (table) TableSetIcon(table, 0, checkMarkIcon);
    if (std::ranges::count(m_needsMisc, true) > 0) return;
    if (table) TableHideColumn(table, missingDataColumn);
    ObjHide({form, checkup::MissingDataLabel});
}

void CVfyWizBase::PrepareTaxabilityPane(FormMgrTag* form) {
    InsertStrings(form, PaneTitleObject, m_taxTrack.name);
    if (TableTag* const table = ObjTable({form, checkup::TaxabilityTable})) TableSetIcon(table, 0, checkMarkIcon);
    const auto setLabel = [&](TextId text) { ObjSetText({form, checkup::TaxabilityLabel}, ResourceText(text).str()); };
    switch (m_taxTrack.GetPayItemType()) {
    case AdditionItem: setLabel(text::TaxesOnAddition); break;
    case DeductionItem: setLabel(text::TaxesOnDeduction); break;
    case ContributionItem: setLabel(text::TaxesOnContribution); break;
    default: break;
    }
    m_taxTrack.InitTaxDependency();
}

// --- moving between panes

void CVfyWizBase::SetPrevNextAndHapID(std::int16_t pane, std::int16_t& prev, std::int16_t& next, std::string&) {
    if (pane != checkup::MergePane) return;
    prev = checkup::DatesPane;
    next = checkup::RatesPane;
}

bool CVfyWizBase::EnterOtherTaxes() {
    m_otherTaxPos = -1;
    return ShowNextOtherTax();
}

bool CVfyWizBase::ShowNextOtherTax() {
    if (!NextEmpOtherTax()) return false;
    InitEmpOtherTax();
    return true;
}

bool CVfyWizBase::ShowPreviousOtherTax() {
    if (!PrevEmpOtherTax()) return false;
    InitEmpOtherTax();
    return true;
}

std::int16_t CVfyWizBase::LastRatePane() const {
    if (m_quarterlyRates.empty()) return checkup::RatesPane;
    return checkup::QuarterlyRatesPane;
}

bool CVfyWizBase::OnNext(std::int16_t pane, std::int16_t& next) {
    if (next == checkup::OtherTaxPane && !EnterOtherTaxes()) next = checkup::FutaPane;
    if (next == checkup::MergePane && pane != checkup::MergePane) {
        OtherTaxInit();
        m_mergePos = 0;
        if (!HasMergeTarget() || !MergeInit()) next = checkup::RatesPane;
    }
    if (pane == checkup::OtherTaxPane) {
        if (!LeaveOtherTaxPane()) return false;
        if (ShowNextOtherTax()) next = checkup::OtherTaxPane;
    }
    if (pane == checkup::MergePane) {
        if (!LeaveMergePane()) return false;
        ++m_mergePos;
        if (HasMergeTarget() && MergeInit()) next = checkup::MergePane;
    }
    if (next == checkup::RatesPane) InitTaxRates();
    return true;
}

void CVfyWizBase::OnPrev(std::int16_t pane, std::int16_t& prev) {
    const auto otherTaxes = static_cast<std::int16_t>(m_otherTaxes.size());
    if (prev == checkup::OtherTaxPane) {
        m_otherTaxPos = otherTaxes;
        if (!ShowPreviousOtherTax()) prev = LastRatePane();
    } else if (prev == checkup::TaxabilityPane) {
        m_taxTrackPos = static_cast<std::int16_t>(std::ssize(m_taxTrackItems) - 1);
        if (m_taxTrackPos < 0) prev = checkup::FutaPane;
    } else if (prev == checkup::MergePane) {
        if (m_mergePos < 0) m_mergePos = otherTaxes;
        --m_mergePos;
        if (!HasMergeTarget() || !MergeInit()) prev = checkup::DatesPane;
    }

    if (pane == checkup::OtherTaxPane) {
        prev = ShowPreviousOtherTax() ? pane : LastRatePane();
    } else if (pane == checkup::TrackingPane && m_taxTrackPos >= 0) {
        --m_taxTrackPos;
        if (m_taxTrackPos < 0 || m_taxTrackPos >= std::ssize(m_taxTrackItems)) return;
        m_taxTrack = m_taxTrackItems[static_cast<std::size_t>(m_taxTrackPos)];
        prev = checkup::TaxabilityPane;
    } else if (pane == checkup::MergePane) {
        --m_mergePos;
        if (!HasMergeTarget()) return;
        MergeInit(); // what was ticked for one tax must not carry over to another
        prev = checkup::MergePane;
    }
}

bool CVfyWizBase::OnFinish(std::int16_t) {
    m_finished = true;
    return true;
}

bool CVfyWizBase::OnCancel(std::int16_t) {
    m_finished = false;
    return true;
}

// --- events

void CVfyWizBase::OnButtonClick(FormMgrTag* form, std::int16_t pane, std::int16_t button) {
    if (button == checkup::EditEmployees) {
        EdListDoEdit(GetModuleHandles().names, listEditorMode);
        if (!EmployeeInit(m_correctionMode, nullptr, nullptr, m_perQuarterMode))
            WarnMsgO({HERE}, text::PayrollDataNotRead);
        TableTag* const table = pane == checkup::EmployeesPane ? ObjTable({form, checkup::EmployeeTable}) : nullptr;
        if (table) TableReinit(table);
    } else if (button == form::SignUp::Why) {
        MessageBoxA("Why ask why?", "Why?", MessageBoxFlag::None);
    } else if (button == form::SignUp::Help) {
        ExecuteCommand(CCommandAndArgs("vxw:vxhelp?action=show&hapid=HAP_BROKEN_LINK&scope=topic&mode=default"));
    }
}

void CVfyWizBase::OnDataChanged(FormMgrTag* form, std::int16_t field) {
    if (field != checkup::TrackingType) return;
    SetTaxTrackDescription(form);
    m_taxTrack.changed = false;
    ObjRefresh({form, checkup::KeepTaxes});
}

std::int64_t CVfyWizBase::UserFormProc(FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t number,
                                       std::int64_t, std::int64_t) {
    constexpr std::int32_t buttonQuery = 67, leaveButton = 60;
    m_window = window;
    if (event == buttonQuery) return number == FormButton::Cancel || number == leaveButton;
    return event == FormEvent::CloseBox || event == FormEvent::Accepting;
}

std::int64_t CVfyWizBase::UserSubFormProc(FormMgrTag* form, FormEventType, FormObjTag*, std::int16_t, std::int64_t,
                                          std::int64_t) {
    m_form = form;
    return 0;
}
