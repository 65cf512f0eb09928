// The checkup's review of each employee's taxes, and the changes that it makes to all employees.
#include "host/dialogkit/messages.h"
#include "host/hostbase/working.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/filingstatus.h"
#include "resources/forms.h"
#include "resources/texts/mainworking.h"
#include "resources/texts/service.h"
#include "service/psrecords.h"
#include "wizards/paneedits.h"
#include "wizards/panetables.h"
#include "wizards/paydiag.h"

#include <algorithm>
#include <span>
#include <sstream>

namespace {

namespace review = form::SignUp;
using StateType = VxEnumerations::StateType;

struct ReasonLine {
    std::int16_t text, mark;
};
constexpr ReasonLine federalLines[] = {
    {review::FederalLine1, review::FederalMark1},
    {review::FederalLine2, review::FederalMark2},
    {review::FederalLine3, review::FederalMark3},
    {review::FederalLine4, review::FederalMark4}};
constexpr ReasonLine stateLines[] = {
    {review::StateLine1, review::StateMark1},
    {review::StateLine2, review::StateMark2},
    {review::StateLine3, review::StateMark3}};

// Each reason ends with a line feed.
void ShowReasons(FormMgrTag* form, std::span<const ReasonLine> lines, const std::vector<TextId>& reasons) {
    std::stringstream all;
    for (const TextId reason : reasons) all << ResourceText(reason).str();
    for (const ReasonLine& line : lines) {
        std::string text;
        const auto setVisibility = std::getline(all, text) ? ObjShow : ObjHide;
        ObjSetText({form, line.text}, text);
        setVisibility({form, line.text});
        setVisibility({form, line.mark});
    }
}

bool HasStateItem(PayItemKind type, StateType state) {
    return CCPayItem().FindStatePayItem(type, state, CCPayItem::EitherPayer).IsValid();
}

bool HasDoubtfulStateStatus(const CEmpInfo& info) {
    constexpr std::int32_t statusE = 9, statusX = 11; // as the list of filing statuses names them
    constexpr std::int32_t doubtfulStatuses[] = {statusE, statusX};
    return !info.isStatutory &&
           std::ranges::count(doubtfulStatuses, CPayrollEmployee(info.recNum).GetStateFilingStatus()) != 0 &&
           HasStateItem(StateWithholdingItem, info.stateLived);
}

// These return the number of payroll items that were created.
std::int16_t CreateHomeStateItems(StateType state, CreateStateTaxesType mode) {
    PayItemTypeType types[] = {StateWithholdingItem, endOfItemTypes};
    return CreateStateTaxes(nullptr, types, state, true, mode);
}

std::int16_t CreateWorkStateItems(StateType state, CreateStateTaxesType mode) {
    PayItemTypeType types[] = {StateUnemploymentItem, StateDisabilityItem, OtherTaxItem, endOfItemTypes};
    return CreateStateTaxes(nullptr, types, state, true, mode);
}

bool HasStatesOf(const CPayrollEmployee& employee, const CEmpInfo& info) {
    return employee.GetStateLived() == info.stateLived && employee.GetStateWorked() == info.stateWorked &&
           employee.GetSWHState() == info.withholdingState && employee.GetSDIState() == info.sdiState &&
           employee.GetSUIState() == info.suiState;
}

// The withholding state follows the state lived; disability and unemployment follow the state worked.
PaneEdit SaveStates(CPayrollEmployee& employee, CEmpInfo& info, bool& listError) {
    const PaneEdit result = ChangeEmployee(employee, listError, [&] {
        employee.SetStateLived(info.stateLived);
        employee.SetStateWorked(info.stateWorked);
        if (info.sdiState != 0) employee.SetSDIState(info.stateWorked);
        if (info.suiState != 0) employee.SetSUIState(info.stateWorked);
        return true;
    });
    if (result != PaneEdit::Saved) return result;
    info.withholdingState = employee.GetSWHState();
    info.sdiState = employee.GetSDIState();
    info.suiState = employee.GetSUIState();
    return result;
}

WorkingDialog SavingDialog(const std::vector<CEmpInfo>& employees) {
    return {text::SavingEmployees, static_cast<std::int32_t>(employees.size()), WorkingStyle::Cancellable};
}

} // namespace

// --- one employee

const CEmpInfo* CWizPayDiag::EmployeeUnderReview(std::int32_t employee) {
    return RowAt(m_employees, m_currentEmployee) ? RowAt(m_employees, employee) : nullptr;
}

bool CWizPayDiag::EmpRequiresFederalTaxReview(std::int32_t employee, FormMgrTag* form) {
    const CEmpInfo* info = EmployeeUnderReview(employee);
    if (!info) return false;
    std::vector<TextId> reasons;
    const bool exempt = info->fedFilingStatus == noFederalWithholding;
    if (exempt && !info->isStatutory) reasons.push_back(text::NoFilingStatus);
    if (!exempt && info->isStatutory) reasons.push_back(text::FilingStatusAgainstType);
    if (info->notSubjectToSocialSecurity) reasons.push_back(text::NotSubjectToSocialSecurity);
    if (info->notSubjectToFUTA) reasons.push_back(text::NotSubjectToFuta);
    if (info->notSubjectToMedicare) reasons.push_back(text::NotSubjectToMedicare);
    ShowReasons(form, federalLines, reasons);
    const TextId heading = reasons.empty() ? text::FederalTaxesLookRight : text::CheckFederalTaxes;
    ObjSetText({form, review::FederalHeading}, ResourceText(heading).str());
    return !reasons.empty();
}

bool CWizPayDiag::EmpRequiresStateTaxReview(std::int32_t employee, FormMgrTag* form) {
    const CEmpInfo* info = EmployeeUnderReview(employee);
    if (!info) return false;
    std::vector<TextId> reasons;
    const bool outdated = EmpRequiresSWHReview(employee);
    if (outdated) reasons.push_back(text::StateStatusOutdated);
    if (info->noSuiState) reasons.push_back(text::NoUnemploymentState);
    if (!outdated && HasDoubtfulStateStatus(*info)) reasons.push_back(text::StateStatusOutdated);
    if (info->noSdiState && HasStateItem(StateDisabilityItem, info->stateWorked))
        reasons.push_back(text::NoDisabilityState);
    ShowReasons(form, stateLines, reasons);
    const TextId heading = reasons.empty() ? text::StateTaxesLookRight : text::CheckStateTaxes;
    ObjSetText({form, review::StateHeading}, ResourceText(heading).str());
    return !reasons.empty();
}

bool CWizPayDiag::EmpRequiresSWHReview(std::int32_t employee) {
    constexpr std::int32_t noVersion = -1;
    const CEmpInfo* info = EmployeeUnderReview(employee);
    if (!info) return false;
    const CPayrollEmployee stored(info->recNum);
    if (stored.GetSWHState() == 0 || stored.GetStateTaxVersion() == noVersion) return false;
    return CStateWHFStatusPickList(GetToday()).mSetState(stored.GetSWHState()) != stored.GetStateTaxVersion();
}

VXPEditEmpTaxResult CWizPayDiag::EditFedOrStateTaxes(std::int32_t employee, EmpTaxTabIDType tab) {
    CEmpInfo* info = RowAt(m_employees, employee);
    if (!info) return {};
    const VXPEditEmpTaxResult result = EditTaxes(*info, [&](CPayrollEmployee& edited) {
        return VXPEditEmpTaxes(m_window, taxEditorOfWizards, edited, GetToday(), tab);
    });
    if (result.changed && result.federalChanged) {
        info->federalTaxesEdited = true;
        ObjShow({m_form, review::FederalTaxesDone});
        EmpRequiresFederalTaxReview(employee, m_form);
    }
    if (result.changed && result.stateChanged) {
        info->stateTaxesEdited = true;
        ObjShow({m_form, review::StateTaxesDone});
        EmpRequiresStateTaxReview(employee, m_form);
    }
    return result;
}

// --- all employees

bool CWizPayDiag::SaveEmpLiveWorkState() {
    const auto lacksState = [](const CEmpInfo& info) { return info.stateWorked == 0 || info.stateLived == 0; };
    if (std::ranges::any_of(m_employees, lacksState)) {
        WarnMsgO({HERE}, text::ChooseEmployeeStates);
        return false;
    }
    const WorkingDialog working = SavingDialog(m_employees);
    for (CEmpInfo& info : m_employees) {
        Percent(1);
        CPayrollEmployee employee(info.recNum);
        if (HasStatesOf(employee, info)) continue;
        if (SaveStates(employee, info, m_error) == PaneEdit::Failed) return false;
        CreateHomeStateItems(info.stateLived, AcceptedStateTaxes);
        CreateWorkStateItems(info.stateWorked, AcceptedStateTaxes);
    }
    return true;
}

bool CWizPayDiag::ChangeAllEmpSubjectToFUTA(bool subject) {
    const WorkingDialog working = SavingDialog(m_employees);
    for (CEmpInfo& info : m_employees) {
        Percent(1);
        if (info.notSubjectToFUTA != subject) continue;
        CPayrollEmployee employee(info.recNum);
        const PaneEdit result = ChangeEmployee(employee, m_error, [&] {
            employee.SetSubjectToFUTA(subject);
            return true;
        });
        if (result == PaneEdit::Failed) return false;
        if (result == PaneEdit::Saved) info.notSubjectToFUTA = !subject;
    }
    return true;
}

bool CWizPayDiag::HaveAllStateTaxes() {
    const auto add = [](std::array<bool, stateCodes>& set, std::initializer_list<StateType> states) {
        for (const StateType state : states) {
            if (state >= 0 && state < std::ssize(set)) set[static_cast<std::size_t>(state)] = true;
        }
    };
    m_workStates = m_homeStates = {};
    for (const CEmpInfo& info : m_employees) {
        add(m_homeStates, {info.withholdingState, info.stateLived});
        add(m_workStates, {info.sdiState, info.suiState, info.stateWorked});
    }
    for (std::size_t i = 1; i < stateCodes; ++i) {
        const auto state = static_cast<StateType>(i);
        if ((m_workStates[i] && CreateWorkStateItems(state, AllStateTaxes) > 0) ||
            (m_homeStates[i] && CreateHomeStateItems(state, AllStateTaxes) > 0)) {
            return false;
        }
    }
    return true;
}

void CWizPayDiag::CompleteStateTaxes() {
    const bool complete = HaveAllStateTaxes();
    for (std::size_t i = 1; i < stateCodes; ++i) {
        const auto state = static_cast<StateType>(i);
        if (!complete && m_workStates[i]) CreateWorkStateItems(state, AllStateTaxes);
        if (!complete && m_homeStates[i]) CreateHomeStateItems(state, AllStateTaxes);
        CCPayItem disability;
        if (m_workStates[i]) disability.FindStatePayItem(StateDisabilityItem, state, CCPayItem::EitherPayer);
        if (!disability.IsValid()) continue;
        m_hasDisabilityItem = true;
        if (disability.GetOnPayrollService()) m_disabilityOnService = true;
    }
}
