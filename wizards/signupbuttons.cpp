// The sign-up's buttons and support keys, and the three exchanges that they start.
#include "exchange/onlinepayroll.h"
#include "exchange/queueguard.h"
#include "foundation/fieldchecks.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/corekit/scopedvalue.h"
#include "host/hostbase/money.h"
#include "host/hostshell/application.h"
#include "host/hostshell/delivery.h"
#include "host/ledgerentries/payitemsearch.h"
#include "host/small/remotesession.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/transactionguards.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "rules/restrictiongate.h"
#include "service/featurestatuschange.h"
#include "service/payqueries.h"
#include "service/psdates.h"
#include "service/psdebug.h"
#include "service/psids.h"
#include "service/psrecords.h"
#include "service/putils.h"
#include "service/servicerecordchange.h"
#include "service/servicestates.h"
#include "service/serviceutils.h"
#include "updates/updatechannels.h"
#include "wizards/empamounts.h"
#include "wizards/initialsend.h"
#include "wizards/paneedits.h"
#include "wizards/panetables.h"
#include "wizards/pdfforms.h"
#include "wizards/signuphelpers.h"
#include "wizards/wizapply.h"

using namespace form::SignUp;
using namespace SignUp;
namespace checkup = form::Checkup;
namespace choices = form::PayrollChoices;

namespace {

constexpr char patchChannels[] = "Patch~Payroll";

bool DownloadsPatches() { return PSDebugFlag("DebugDownloadPatch", true); }

// The statuses of the two services, to be put back as they were. ChangeFeatureStatus would end all other features with
// the tax service.
class Statuses {
public:
    bool Restore() const {
        if (m_tax == GetFeatureActivationStatus(FeatureTFP) && m_deposit == GetFeatureActivationStatus(FeatureDD))
            return true;
        return ChangeServiceRecord([this](ClassicPayrollService& record) {
            return SetFeature(record, "TFP", m_tax) == 0 ? SetFeature(record, "DD", m_deposit) : E_FAIL;
        });
    }

private:
    std::int32_t m_tax = GetFeatureActivationStatus(FeatureTFP);
    std::int32_t m_deposit = GetFeatureActivationStatus(FeatureDD);
};

// Warns if there is none.
bool HasServiceBankAccount() {
    const ReadWatch reads;
    const CoPayAcct bank = GetPPayrollDynPrefs()->GetServiceBankAccount();
    return CheckReads(reads) && (!IsStringBlank(bank.accountNumber) || Refuse(text::BankDetailsNeeded));
}

// Ends each of the two services that has one of these statuses: all or nothing.
bool EndServices(PSServiceStatus statuses) {
    RollbackOnExit transaction;
    return transaction &&
           (!PSTestServiceStatus(PSDirectDeposit, statuses) || ChangeFeatureStatus(FeatureDD, ESG_FS_INACTIVE)) &&
           (!PSTestServiceStatus(PSTaxService, statuses) || EndTaxServiceAlone(ESG_FS_INACTIVE)) &&
           transaction.Commit();
}

} // namespace

void CWizApply::OnButtonClick(FormMgrTag* form, std::int16_t pane, std::int16_t button) {
    constexpr std::int16_t calculatesTaxes = 3;
    if (m_exchanging) return;
    switch (button) {
    case checkup::EditEmployees:
    case Why:
    case Help: return CWizPayDiag::OnButtonClick(form, pane, button);
    case checkup::Review: CWizPayDiag::OnButtonClick(form, pane, button); return ShowWrongTaxes();
    case AboutEmployerID:
    case AboutService:
    case AboutFees:
    case AboutWithdrawing:
    case RoutingHelp:
    case AccountHelp: return ShowHelp();
    case Withdraw: return WithdrawApplication(form);
    case SendApplication: return SendEnrollment();
    case OpenAgreement:
        StartPDF();
        m_agreementOpened = true;
        break; // also without a reader
    case EditDeposit:
        if (const CEmpInfo* info = RowAt(m_employees, ObjSelectedRow({form, DepositList})))
            EditDirectDeposit(*info, m_error);
        return ObjSelect({form, DepositList});
    case EditFederalTaxes: return ReviewTaxes(FederalTaxTab);
    case EditStateTaxes: return ReviewTaxes(StateTaxTab);
    case WriteLog:
    case OpenLog: return OpenBalancingLog();
    case PrintLog: return PrintBalancingLog();
    case SendData: return SendPayrollData();
    case ConnectionSettings: return OLUpdateConfigure();
    case Connect: return Recover();
    case choices::Continue:
        return m_payrollChoice == calculatesTaxes ? ShowHelp("HAP_CALC_TAXES_NO_TT") : CloseWith(NextContinue);
    case choices::DecideLater: return CloseWith(NextDecideLater);
    case form::PayrollUpdates::SignUp: return CloseWith(NextSignUp);
    case form::PayrollUpdates::GetUpdates: return CloseWith(NextGetUpdates);
    default: break;
    }
}

void CWizApply::ShowWrongTaxes() const {
    std::string details;
    const auto add = [&](TextId heading, CVfyResult CVfyPayItemAmts::*period) {
        std::string lines;
        for (const CVfyEmpAmts& amounts : m_amounts) {
            for (std::int32_t index = 0; index <= amounts.GetLargestIndex(); ++index) {
                const CVfyPayItemAmts* const tax = amounts.GetRecord(index);
                const CVfyResult result = tax ? tax->*period : CVfyResult();
                if (!result.found || result.actualTax == result.expectedTax) continue;
                lines += Filled(text::WrongTaxLine, amounts.GetEmployee().GetName(), tax->item->GetName(),
                                Money2Str(result.actualTax), Money2Str(result.expectedTax));
            }
        }
        if (!lines.empty()) details += (details.empty() ? "" : "\n\n") + ResourceText(heading).str() + lines;
    };
    add(text::WrongTaxesOfThisQuarter, &CVfyPayItemAmts::current);
    add(text::WrongTaxesOfEarlierQuarters, &CVfyPayItemAmts::prior);
    MessageContextContainer({HERE}).InfoMsgO(textlist::Service, details);
}

void CWizApply::CloseWith(PSApplyNextAction action) {
    m_nextAction = action;
    m_closing = true;
    CloseWizard();
}

std::uint8_t CWizApply::StartPDF() const { return StartSignUpPDF(IsDepositOnly()); }

// --- the exchanges

bool CWizApply::SetServiceType(bool depositIsActive) {
    const bool isForBoth = !IsDepositOnly() && !TaxServiceIsActive(), hasDeposit = DirectDepositIsActive();
    if (!isForBoth && (depositIsActive || hasDeposit)) return ChangeFeatureStatus(FeatureDD, ESG_FS_ACTIVE);
    // ChangeFeatureStatus would give a returning company its service IDs back before the service has accepted it.
    return ChangeServiceRecord([&](ClassicPayrollService& record) {
        if (isForBoth && SetFeature(record, "TFP", ESG_FS_APPLIED_FOR) != 0) return E_FAIL;
        return hasDeposit ? 0 : SetFeature(record, "DD", ESG_FS_APPLIED_FOR);
    });
}

void CWizApply::SendEnrollment() {
    if (!HasServiceBankAccount()) return;
    const OnlineConnectionGuard connection;
    {
        const ScopedValue exchanging(m_exchanging, true);
        const QueueGuard queue(DefaultTransfer);
        const ReadWatch reads;
        const Statuses before;
        if (!CheckSaved(queue && !reads.Failed())) return;
        const bool sent = CheckSaved(SetServiceType(false)) &&
                          (!PSDebugFlag("DebugPayrollService", true) || queue->PSSendEnrollRequest(&*m_applyData));
        StoreAnswers();
        if (!sent) {
            CheckSaved(before.Restore());
            return;
        }
        if (DownloadsPatches()) {
            DownloadChannelInForeground(patchChannels);
            DownloadChannelInForeground(DeliverySystemChannelMap::Instance().MapPatchNameInChannelList(patchChannels));
        }
    }
    m_enrolled = true;
    m_firstWorkingPane = ActivationPane;
    SetBackupToBeOffered(true);
    DoNext(COnlinePayroll::CheckForPatches(COnlinePayroll::AskForPatch) ? AppliedWithPatchPane : AppliedPane);
}

void CWizApply::SendPayrollData() {
    if (!CheckNoPaychecksWait() || !CheckServiceCanStart(SignUpUploadCanBeRepeated())) return;
    const DateType32 today = GetSystemDate();
    const std::int32_t age = DateMinusDate(today, GetToday());
    const auto checkAgain = [this] {
        m_firstWorkingPane = CheckPane;
        DoNext(StepsPane);
    };
    if (age < 0 || age > initialDateTolerance || DateToQuarter(today) != DateToQuarter(GetToday())) {
        SetToday(today);
        Refuse(text::StartDateNotRecent);
        return checkAgain();
    }
    const bool early = m_applyData->earlySignUp != 0;
    const InitialPSDataResultType result = [&] {
        const ScopedValue exchanging(m_exchanging, true);
        return UploadInitialData(early, m_fileThisQuarter != 0, GetToday());
    }();
    if (result == InitialDataClockDiffers) return checkAgain();
    if (result != InitialDataSent) return DoNext(NotSentPane);

    const DateType32 online = early ? GetPreferences()->GetDtSuggstActDate() : PSNextBusinessDay(1);
    CheckSaved(GetPPayrollDynPrefs()->SetPSOnlineActiveDate(online));
    MessageContextContainer({HERE}).InfoMsgO(
        textlist::Service, Filled(text::InitialDataWasSent, DateToString(online, FourDigitYear)));
    if (AnyServiceIsActive()) SetBackupToBeOffered(true);
    StoreAnswers();
    DoNext(SentPane);
}

// Fills a file without payroll from the service: whole or not at all, since payroll that is left behind would bar the
// next attempt. Nobody else uses the file, so the transaction may stay open during the exchange.
bool CWizApply::DownloadEverything() {
    RollbackOnExit transaction;
    if (!CheckSaved(static_cast<bool>(transaction)) || !StoreServiceUserID(m_recoveryID) ||
        !CheckSaved(SetDefaultServerIDs(true) && SetStartupPayItem(0) && CreatePayrollServiceVendor())) {
        return false;
    }
    if (!PSSendUpdateRequestOnly(false, true, true)) {
        Log::Error("PS_ERROR: Recovery update request was not sent successfully.\n");
        return false;
    }
    if (IsDepositOnly() && !CheckSaved(SetServiceType(true))) return false;
    if (!AnyServiceIsActive()) {
        Log::Error("PS_ERROR: Recovery failed because neither tax nor dd status was set to ACTIVE.\n");
        return false;
    }
    return CheckSaved(transaction.Commit());
}

void CWizApply::Recover() {
    if (!*m_recoveryID) return;
    const OnlineConnectionGuard connection;
    const bool recovered = [&] {
        const ScopedValue exchanging(m_exchanging, true);
        return DownloadEverything();
    }();
    if (recovered) {
        if (DownloadsPatches()) DownloadChannelInForeground(patchChannels);
        if (IsDepositOnly()) m_applyData->hasService = 1;
        GetPreferences()->SetPayrollSetting(PayrollOn);
        if (WritePreferences()) VXPayChangePreference(1, nullptr, IsDepositOnly());
    }
    StoreAnswers();
    DoNext(recovered ? RecoveredPane : NotRecoveredPane);
}

// --- undoing an application

void CWizApply::StartOver() {
    m_applyData->askAboutDispatch = 1;
    m_applyData->hasService = 0;
    m_enrolled = false;
    m_firstWorkingPane = CompanyPane;
}

void CWizApply::WithdrawApplication(FormMgrTag* form) {
    if (!Ask(text::WithdrawQuestion, DefaultNo, text::ServiceCaption)) return;
    if (!CheckSaved(EndServices(PSServicePending))) return;
    MessageContextContainer({HERE}).InfoMsgO(text::ApplicationWithdrawn);
    ObjDisable({form, Withdraw});
    ObjDisable({form, AboutWithdrawing});
    StartOver();
}

// --- support keys

bool CWizApply::OnBeforeWizardKey(FormMgrTag* form, std::int16_t pane, std::int16_t code, KeyEvent&) {
    if (pane != StepsPane && pane != WelcomePane) return false;
    const std::int16_t previous = std::exchange(m_lastKey, code);
    if (code == SignUpKey::Support) return true;
    const bool resets =
        previous == SignUpKey::Support && code == SignUpKey::ResetDigit && PSRestrictionsPasswordManager::IsSuspended();
    if (resets) ResetSignUp();
    if (resets && pane == StepsPane) PrepareStepsPane(form);
    FormMgrInval(form);
    if (pane == StepsPane) return resets || code == SignUpKey::Redraw;
    const bool recovers = code == SignUpKey::Recover && PSTestServiceStatus(PSBothServices, PSServiceInactive);
    if (recovers) OfferRecovery();
    return resets || recovers;
}

void CWizApply::ResetSignUp() {
    // Uploads of data may have kept the token, which belongs to the user ID.
    if (CheckSaved(EndServices(PSServiceInUse) && ResetTokenAndServerNextIDs()) && StoreServiceUserID({})) StartOver();
}

void CWizApply::OfferRecovery() {
    const ReadWatch reads;
    if (MultiUserMode()) {
        Refuse(text::RecoveryNeedsSingleUser);
    } else if (GetPreferences()->GetPayrollSetting() != PayrollOff || AnyPayrollItemsExist() || reads.Failed()) {
        Refuse(text::RecoveryNeedsEmptyFile);
    } else {
        Copy(m_recoveryID, GetPsid());
        DoNext(RecoveryPane);
    }
}
