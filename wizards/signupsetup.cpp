// What the sign-up's panes show when they open, and the events of their fields.
#include "host/commandhub/desktop.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/codes.h"
#include "resources/forms.h"
#include "service/featurestatuschange.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/putils.h"
#include "service/servicestates.h"
#include "wizards/panetables.h"
#include "wizards/signuphelpers.h"
#include "wizards/wizapply.h"

#include <algorithm>

using namespace form::SignUp;
using namespace SignUp;
namespace checkup = form::Checkup;

namespace {

std::string QuarterLabel(std::int32_t quarter) {
    char label[32];
    return PSGetQuarterLabel(label, quarter);
}

std::string DateText(DateType32 date) { return DateToString(date, FourDigitYear).str(); }

std::int32_t StepOf(std::int16_t firstPane) {
    constexpr std::int16_t firstPanes[] = {CompanyPane, ActivationPane, CheckPane, BalancingPane, SendPane};
    const auto found = std::ranges::find(firstPanes, firstPane);
    return found == std::end(firstPanes) ? 0 : static_cast<std::int32_t>(found - firstPanes);
}

void PrepareWelcomePane(FormMgrTag* form) {
    const auto disable = [form](std::int16_t first, std::int16_t second) {
        ObjDisable({form, first});
        ObjDisable({form, second});
    };
    if (!PSTestServiceStatus(PSEitherService, PSServicePending)) disable(Withdraw, AboutWithdrawing);
    if (!PSTestServiceStatus(PSBothServices, PSServiceInactive)) disable(checkup::FederalEmployerID, AboutEmployerID);
    if (BothServicesAreActive()) disable(AboutService, AboutFees);
}

void PrepareLegalAddressPane(FormMgrTag* form, applyWizardData& data) {
    const auto upperCase = [form](std::int16_t field, char* text) {
        for (; *text; ++text) {
            if (*text >= 'a' && *text <= 'z') *text = static_cast<char>(*text - 'a' + 'A');
        }
        ObjRefresh({form, field});
    };
    upperCase(LegalName, data.legalName);
    upperCase(LegalLine1, data.legalAddress.line1);
    upperCase(LegalLine2, data.legalAddress.line2);
    upperCase(LegalCity, data.legalAddress.city);
}

} // namespace

void CWizApply::OnPaneCreated(FormMgrTag* form, std::int16_t pane) {
    constexpr std::int32_t firstVisitDelayMs = 500;
    constexpr std::uint32_t checkMarkIcon = 1017;
    CWizPayDiag::OnPaneCreated(form, pane);
    SetNextDelay(m_visitedPanes.insert(pane).second ? firstVisitDelayMs : 0);
    switch (pane) {
    case StepsPane: return PrepareStepsPane(form);
    case WelcomePane:
    case DepositWelcomePane: return PrepareWelcomePane(form);
    case LegalAddressPane: return PrepareLegalAddressPane(form, *m_applyData);
    case BankPane: return PrepareBankPane(form);
    case EmployeeTaxesPane: return PrepareReviewPane(form);
    case checkup::FutaPane: return ShowStoredFutaStatus();
    case RecoveredPane: return PrepareRecoveredPane(form);
    case ReadyPane: return PrepareReadyPane(form);
    case DepositActivePane:
        if (IsDepositOnly()) CheckSaved(ChangeFeatureStatus(FeatureDD, ESG_FS_ACTIVE));
        break;
    case PensionPane:
        if (TableTag* const table = ObjTable({form, PensionTable})) TableSetIcon(table, 0, checkMarkIcon);
        break;
    case DisabilityPane:
        if (!m_disabilityOnService) ObjHide({form, DisabilityOnService});
        break;
    default: PrepareTextPane(form, pane); PrepareBalancingPane(form, pane);
    }
}

void CWizApply::PrepareTextPane(FormMgrTag* form, std::int16_t pane) const {
    constexpr std::int32_t december = 12;
    const ObjectPlace label(form, checkup::PaneText), title(form, PaneTitleObject);
    const std::int32_t quarter = DateToQuarter(GetToday());
    switch (pane) {
    case AppliedPane:
        if (GetToday().GetMonth() < december) ObjHide({form, DecemberNote});
        break;
    case AppliedWithPatchPane: return InsertStrings(form, checkup::PaneText, GetPsid());
    case StartPane:
        InsertStrings(form, StartThisQuarter, QuarterLabel(quarter));
        return InsertStrings(form, StartNextQuarter, QuarterLabel(quarter + 1));
    case ThisQuarterPane:
        return InsertStrings(
            form, checkup::PaneText, QuarterLabel(quarter), DateText(QuarterToDate(quarter, LastDayOfPeriod)));
    case NextQuarterPane:
    case NextYearPane: return InsertStrings(form, checkup::PaneText, QuarterLabel(quarter + 1), QuarterLabel(quarter));
    case checkup::EmployeesPane:
        if (IsDepositOnly()) SetText(label, text::CheckEmployeeList);
        break;
    case AddressPane: return ObjSetText(title, ObjText(title) + m_address.name);
    case LastPayrollPane:
    case FinishPayrollPane: return InsertStrings(form, checkup::PaneText, DateText(GetToday()));
    case SendNowPane: return SetText(label, text::DataReadyToSend);
    case RecoveryPane: return SetText(label, text::EnterUserIDToRecover);
    case NotRecoveredPane:
        if (IsDepositOnly()) SetText(title, text::DepositNotRecoveredTitle);
        return SetText(label, IsDepositOnly() ? text::DepositNotRecovered : text::ServiceNotRecovered);
    default: break;
    }
}

void CWizApply::PrepareStepsPane(FormMgrTag* form) {
    constexpr std::int32_t allSteps = 5, depositSteps = 3;
    const bool depositOnly = IsDepositOnly();
    m_lastKey = 0;
    SetText({form, checkup::PaneText}, depositOnly ? text::DepositSignUpSteps : text::SignUpSteps);
    SetText({form, PaneTitleObject}, depositOnly ? text::DepositSignUpStepsTitle : text::SignUpStepsTitle);
    m_reachedStep = StepOf(m_firstWorkingPane);
    m_stepTexts.clear();
    TextId step = depositOnly ? text::FirstDepositStep : text::FirstSignUpStep;
    for (std::int32_t row = 0; row < (depositOnly ? depositSteps : allSteps); ++row, ++step.entry) {
        const std::string name = ResourceText(step).str();
        if (row > m_reachedStep) m_stepTexts.push_back(name);
        else m_stepTexts.push_back(Filled(row < m_reachedStep ? text::StepIsDone : text::StepIsNext, name));
    }
}

void CWizApply::PrepareBankPane(FormMgrTag* form) {
    m_bankChanged = m_liabilityAccount.IsValid() && *m_bank.bankName && *m_bank.accountNumber;
    if (m_bankChanged || !m_liabilityAccount.IsValid()) return;
    Copy(m_bank.bankName, m_liabilityAccount.GetBankName());
    Copy(m_bank.accountNumber, m_liabilityAccount.GetAccountNumber());
    ObjRefresh({form, BankName});
    ObjRefresh({form, AccountNumber});
}

void CWizApply::PrepareReviewPane(FormMgrTag* form) {
    const CEmpInfo* const info = RowAt(m_employees, m_currentEmployee);
    if (!info) return;
    const std::string name = info->name;
    InsertStrings(form, checkup::PaneText, name, name);
    if (EmpRequiresFederalTaxReview(m_currentEmployee, form) && !info->federalTaxesEdited)
        ObjHide({form, FederalTaxesDone});
    if (EmpRequiresStateTaxReview(m_currentEmployee, form) && !info->stateTaxesEdited) ObjHide({form, StateTaxesDone});
}

void CWizApply::PrepareRecoveredPane(FormMgrTag* form) const {
    if (IsDepositOnly()) SetText({form, PaneTitleObject}, text::DepositRecoveredTitle);
    ObjSetText({form, checkup::PaneText},
               Filled(IsDepositOnly() ? text::DepositRecovered : text::ServiceRecovered, GetPsid()));
    BuildAllMenus();
    GetPreferences()->SetPayrollSetting(PayrollOn);
    WritePreferences();
}

void CWizApply::PrepareReadyPane(FormMgrTag* form) {
    constexpr std::uint32_t setupPicture = 3216;
    SetText({form, ReadyText}, OffersUpdate() ? text::ServiceIsReadyForUpdate : text::ServiceIsReady);
    if (!OffersUpdate()) {
        m_getUpdate = false;
        ObjHide({form, GetUpdate});
    }
    if (!PayrollStatus::IsNewPayrollSetupActive() || !m_employees.empty()) return;
    ObjSetPicture({form, ReadyPicture}, setupPicture);
    SetWizardTitle(ResourceText(text::SetUpEmployeesTitle).str());
}

// --- events

std::int64_t CWizApply::UserSubFormProc(FormMgrTag* form, FormEventType event, FormObjTag* object, std::int16_t number,
                                        std::int64_t a, std::int64_t b) {
    CWizPayDiag::UserSubFormProc(form, event, object, number, a, b);
    const bool isSteps = number == StepList;
    switch (event) {
    case FormEvent::IsList: return isSteps || number == DepositList;
    case FormEvent::ListCount: return isSteps ? std::ssize(m_stepTexts) : std::ssize(m_employees);
    case FormEvent::ListText:
        if (isSteps && RowAt(m_stepTexts, a)) return reinterpret_cast<std::int64_t>(RowAt(m_stepTexts, a)->c_str());
        return !isSteps && RowAt(m_employees, a) ? reinterpret_cast<std::int64_t>(RowAt(m_employees, a)->name) : 0;
    case FormEvent::FieldChanged: FieldChanged(form, number); return 0;
    default: return 0;
    }
}

void CWizApply::FieldChanged(FormMgrTag* form, std::int16_t field) {
    if (field == checkup::FederalEmployerID) {
        Util::TString id = m_federalEmployerID;
        FederalIDType number(id);
        if (!number.IsValid()) return;
        number.Normalize();
        Copy(m_federalEmployerID, id);
        ObjRefresh({form, field});
    } else if (field == LiabilityAccount && !m_bankChanged && m_liabilityAccount.IsValid()) {
        *m_bank.bankName = *m_bank.accountNumber = '\0';
        PrepareBankPane(form); // offers those of the account
    }
}
