// The order of the sign-up's panes. The checkup's rules come first; then the proposed pane is adjusted, and last the
// current pane is checked and saved.
#include "host/commandhub/onetime.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/scopedvalue.h"
#include "host/storehost/transactionguards.h"
#include "resources/forms.h"
#include "service/payrollstatus.h"
#include "service/psdates.h"
#include "service/servicerecordchange.h"
#include "service/servicestates.h"
#include "updates/upgraderpagemsg.h"
#include "wizards/empamounts.h"
#include "wizards/initialsend.h"
#include "wizards/paneedits.h"
#include "wizards/signuphelpers.h"
#include "wizards/wizapply.h"

#include <algorithm>
#include <span>

using namespace form::SignUp;
using namespace SignUp;
namespace checkup = form::Checkup;

namespace {

struct Replacement {
    std::int16_t pane, depositOnly;
};
constexpr Replacement forwardForDepositOnly[] = {
    {FrequencyPane, ContactPane}, {ApplyPane, DepositApplyPane}, {StartPane, checkup::EmployeesPane}};
constexpr Replacement backwardForDepositOnly[] = {
    {ApplyPane, DepositApplyPane}, {ThisQuarterPane, CheckPane}, {SendPane, DepositSendPane}, {FilingPane, BankPane}};

std::int16_t Replaced(std::int16_t pane, std::span<const Replacement> replacements) {
    const auto found = std::ranges::find(replacements, pane, &Replacement::pane);
    return found == replacements.end() ? pane : found->depositOnly;
}

// A tax may be right if its setup has changed during the year, so it does not bar the sign-up.
std::int16_t OutcomeOf(std::int32_t problemMask, const std::vector<CVfyEmpAmts>& employees) {
    if (problemMask == CheckupResult::Completed) return CheckedPane;
    const bool isCompleted = (problemMask & CheckupResult::Completed) != 0;
    return isCompleted && std::ranges::none_of(employees, &CVfyEmpAmts::NeedsCorrection)
               ? DifferencesPane
               : WrongTaxesPane;
}

// Otherwise the sign-up ends after the direct deposits.
bool TaxServiceCanStart() { return TaxServiceIsPending() || SignUpUploadCanBeRepeated(); }

} // namespace

void CWizApply::SetPrevNextAndHapID(std::int16_t pane, std::int16_t&, std::int16_t&, std::string& help) {
    if (pane == ReadyPane) help = "HAP_NO_HAP_ID";
}

// --- Next

bool CWizApply::OnNext(std::int16_t pane, std::int16_t& next) {
    if (m_inBaseStep) return CWizPayDiag::OnNext(pane, next);
    if (std::exchange(m_error, false) && pane != ListInUsePane) {
        Refuse(text::EmployeeListInUse);
        m_paneOfError = pane;
        next = ListInUsePane;
        return true;
    }
    if (const ScopedValue inBase(m_inBaseStep, true); !CWizPayDiag::OnNext(pane, next)) return false;
    AdjustNext(pane, next);
    if (!LeaveApplicationPane(pane, next) || !LeaveActivationPane(pane, next) || !LeaveCheckupPane(pane, next) ||
        !LeaveBalancingPane(pane, next)) {
        return false;
    }
    if (next == ReadyPane) return RecordServiceKind();
    const ReadWatch reads;
    if (next == StateIDsPane) InitCompanyIDs(/*onServiceOnly=*/true);
    return CheckReads(reads);
}

void CWizApply::AdjustNext(std::int16_t pane, std::int16_t& next) {
    applyWizardData& data = *m_applyData;
    if (IsDepositOnly()) next = Replaced(next, forwardForDepositOnly);
    if (next == StepsPane && data.askAboutDispatch && (!IsDepositOnly() || DirectDepositIsPending())) {
        if (Ask(text::SignUpHelpQuestion, DefaultYes, text::SignUpHelpCaption)) ShowHelp("HAP_PS_DISPATCH_BUTTON");
        data.askAboutDispatch = 0;
    }
    if (next == StreetAddressPane && data.streetChoice == StreetSameAsMailing) {
        UseMailAddressAsStreet();
        next = PrincipalPane;
    }
    if (next == DepositsPane && !DirectDepositIsInUse()) next = AddressPane;
    if (next == AddressPane && !WalkToAddress(-1, 1)) next = checkup::NamesPane;
    if (next == EmployeeTaxesPane && !WalkToReview(-1, 1))
        next = m_hasDisabilityItem && pane != DisabilityPane ? DisabilityPane : checkup::DatesPane;
    // When the checkup skips panes, it lands on those that follow in its own form.
    if (next == checkup::FutaPane && pane != PensionPane) next = PensionPane;
    if (next == checkup::CompanyIDsPane) next = StateIDsPane;
    if (next == checkup::VerifyPane && data.earlySignUp) {
        next = checkup::OutcomePane;
        m_problemMask = CheckupResult::Completed;
    }
}

bool CWizApply::LeaveApplicationPane(std::int16_t pane, std::int16_t& next) {
    switch (pane) {
    case StepsPane: next = m_firstWorkingPane; return true;
    case WelcomePane:
    case DepositWelcomePane: return LeaveWelcomePane();
    case LegalAddressPane: return LeaveLegalAddressPane();
    case MailAddressPane: return LeaveMailAddressPane();
    case StreetAddressPane: return LeaveStreetAddressPane();
    case PrincipalPane: next = BankPane; return LeavePrincipalPane();
    case BankPane: return LeaveBankPane();
    case FrequencyPane: return LeaveFrequencyPane();
    case SchedulePane: return m_applyData->depositSchedule <= 1 || Refuse(text::ChooseDepositSchedule);
    case FilingPane: return LeaveFilingPane();
    case ContactPane: return LeaveContactPane();
    case ApplyPane:
    case DepositApplyPane: return m_enrolled || Refuse(text::SendApplicationFirst);
    default: return true;
    }
}

// The panes of the second step and of the last.
bool CWizApply::LeaveActivationPane(std::int16_t pane, std::int16_t& next) {
    const applyWizardData& data = *m_applyData;
    switch (pane) {
    case ActivationPane: next = m_byAgreement ? AgreementPane : ConfirmationPane; return true;
    case AgreementPane: return LeaveAgreementPane();
    case ConfirmationPane:
        next = data.hasService ? ConfirmedPane : NotConfirmedPane;
        if (data.hasService) m_firstWorkingPane = CheckPane;
        return data.hasService || !IsDepositOnly() || Refuse(text::WaitForConfirmation);
    case CheckNowPane:
        m_doVerification = data.checkNow != 0;
        if (m_doVerification) m_firstWorkingPane = CheckPane;
        else next = CheckLaterPane;
        return true;
    case LastPayrollPane:
        if (m_payrollEntered == 0) next = FinishPayrollPane;
        return m_payrollEntered >= 0 || Refuse(text::ChooseAnAnswer);
    case ReadyToSendPane: next = m_readyToSend ? SendNowPane : NotReadyPane; return true;
    default: return true;
    }
}

bool CWizApply::LeaveCheckupPane(std::int16_t pane, std::int16_t& next) {
    constexpr std::int16_t enterTotals = 2;
    const applyWizardData& data = *m_applyData;
    switch (pane) {
    case CheckPane: return LeaveCheckPane(next);
    case StartPane: return LeaveStartPane(next);
    case DepositsPane:
        if (!TaxServiceCanStart()) next = !IsDepositOnly() && DirectDepositIsPending() ? WaitPane : DepositActivePane;
        return true;
    case AddressPane: return LeaveAddressPane(next);
    case EmployeeTaxesPane: return LeaveReviewPane(next);
    case DisabilityPane: return m_hasDisabilityItem || m_disabilityOnService || Refuse(text::ChooseAnAnswer);
    case EarlierPayrollPane:
        if (m_earlierPayrollChoice != enterTotals) return m_earlierPayrollChoice != 0 || Refuse(text::ChooseAnOption);
        DoSetupYTD();
        next = checkup::EmployeesPane;
        return true;
    case PensionPane: return SaveEmpPensionPlan();
    case StateIDsPane:
        if (data.earlySignUp) next = CheckedPane;
        return LeaveCompanyIDsPane();
    case checkup::OutcomePane: next = OutcomeOf(m_problemMask, m_amounts); return true;
    case DifferencesPane: return m_reviewed || Refuse(text::LookAtDetailsFirst);
    case CheckedPane:
        if (data.hasService) m_firstWorkingPane = data.earlySignUp ? SendPane : BalancingPane;
        else next = WaitPane;
        return true;
    default: return true;
    }
}

bool CWizApply::LeaveAgreementPane() {
    constexpr std::int32_t onlineAgreementMessage = 2124, otherAgreementMessage = 2269;
    if (!m_agreementOpened) return Refuse(text::OpenAgreementFirst);
    if (!Ask(text::AgreementQuestion, DefaultYes)) return Refuse(text::AgreementNeeded);
    m_applyData->hasService = 1;
    m_firstWorkingPane = CheckPane;
    SetOneTimeMessageAsked(IsOfKind(CWendraAppNum::SERVICE_4) ? onlineAgreementMessage : otherAgreementMessage);
    return true;
}

bool CWizApply::LeaveCheckPane(std::int16_t& next) {
    const bool payrollIsOn = GetPreferences()->GetPayrollSetting() == PayrollOn;
    if (!payrollIsOn || m_employees.empty()) {
        Refuse(payrollIsOn ? text::AddEmployeesFirst : text::PayrollIsOffForCheck);
        next = NoPayrollPane;
        return true;
    }
    if (m_applyData->checkupPasses > 1) next = CheckAgainPane;
    if (m_applyData->checkupPasses < INT16_MAX) ++m_applyData->checkupPasses;
    return true;
}

bool CWizApply::LeaveStartPane(std::int16_t& next) {
    const DateType32 today = GetToday();
    const bool early = !m_fileThisQuarter && DateToQuarter(today) == DateToQuarter(EndOfYear(today));
    const ReadWatch reads;
    const bool laterPayroll = FuturePayrollTxExist(today);
    if (!CheckReads(reads)) return false;
    if (early && laterPayroll) return Refuse(text::PayrollDatedNextYear);
    if (m_fileThisQuarter) next = laterPayroll ? LaterPayrollPane : ThisQuarterPane;
    else next = early ? NextYearPane : NextQuarterPane;

    PrefsTag& company = *GetPreferences();
    company.SetSignUpDate(today);
    company.SetDtSuggstActDate(early ? IncDate(EndOfYear(today)) : today);
    company.SetBIsEarlySignUp(early);
    m_applyData->earlySignUp = early;
    return WritePreferences();
}

bool CWizApply::RecordServiceKind() {
    CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    const bool paySup = payroll.GetPAYSUP() != 0, isForBoth = IsOfKind(CWendraAppNum::SERVICE_7);
    std::int32_t oldSubtype = 0, newSubtype = 0;
    const auto setSubtype = [&](ClassicPayrollService& record) {
        oldSubtype = record.GetEsAgreementSubType();
        newSubtype = m_service == noServiceKind ? oldSubtype : EmployeeManagement::ServiceLevel(m_service).GetSubType();
        return newSubtype == oldSubtype ? 0 : record.SetEsAgreementSubType(newSubtype);
    };
    const auto record = [&] {
        RollbackOnExit transaction;
        return transaction && ChangeServiceRecord(setSubtype) && payroll.SetPAYSUP(0) &&
               (!isForBoth || SetServiceType(false)) && transaction.Commit();
    };
    if (!CheckSaved(record()) || (isForBoth && !WritePreferences())) return false;
    m_nextAction = IsOfKind(CWendraAppNum::SERVICE_8) ? NextDiskService : NextGetUpdates;
    if (newSubtype != oldSubtype || m_nextAction == NextDiskService)
        PostOpenUpgraderPageAppMsg(m_service, oldSubtype, newSubtype, paySup);
    return true;
}

// --- Back

void CWizApply::OnPrev(std::int16_t pane, std::int16_t& prev) {
    if (m_inBaseStep) return CWizPayDiag::OnPrev(pane, prev);
    const ScopedValue inBase(m_inBaseStep, true);
    CWizPayDiag::OnPrev(pane, prev);
    AdjustPrev(pane, prev);
    GoBackFrom(pane, prev);
    GoBackInBalancing(pane, prev);
}

void CWizApply::AdjustPrev(std::int16_t pane, std::int16_t& prev) {
    const auto end = static_cast<std::int32_t>(m_employees.size());
    if (IsDepositOnly()) prev = Replaced(prev, backwardForDepositOnly);
    if (prev == EmployeeTaxesPane && !WalkToReview(end, -1))
        prev = m_hasDisabilityItem ? DisabilityPane : checkup::StatesPane;
    if (prev == AddressPane && !WalkToAddress(end, -1)) prev = DepositsPane;
    if (prev == DepositsPane && !DirectDepositIsInUse()) prev = checkup::EmployeesPane;
    if (prev == checkup::VerifyPane && m_applyData->earlySignUp) prev = checkup::CompanyIDsPane;
    if (prev == checkup::DatesPane && pane != EarlierPayrollPane) prev = EarlierPayrollPane; // nothing to merge
    if (prev == StreetAddressPane && m_applyData->streetChoice == StreetSameAsMailing) prev = MailAddressPane;
}

void CWizApply::GoBackFrom(std::int16_t pane, std::int16_t& prev) {
    switch (pane) {
    case StepsPane: prev = IsDepositOnly() ? DepositWelcomePane : WelcomePane; break;
    case EmployeeTaxesPane:
        if (WalkToReview(m_currentEmployee, -1)) prev = pane;
        else if (m_hasDisabilityItem) prev = DisabilityPane;
        break;
    case AddressPane:
        if (WalkToAddress(m_currentEmployee, -1)) prev = pane;
        break;
    case ConfirmedPane: prev = m_byAgreement ? AgreementPane : ConfirmationPane; break;
    case checkup::EmployeesPane:
        if (IsDepositOnly()) prev = m_applyData->checkupPasses > 1 ? CheckAgainPane : CheckPane;
        else if (m_applyData->earlySignUp) prev = NextYearPane;
        else if (!m_fileThisQuarter) prev = NextQuarterPane;
        break;
    case ListInUsePane: prev = m_paneOfError; break;
    case WaitPane:
        if (!TaxServiceCanStart()) prev = DepositsPane;
        break;
    case ReadyPane:
        if (PayrollStatus::IsNewPayrollSetupActive()) SetWizardTitle("Vexley Service Sign-up");
        break;
    default: break;
    }
}
