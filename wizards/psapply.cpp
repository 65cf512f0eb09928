// Starts and ends the sign-up wizard, and binds its fields.
#include "wizards/psapply.h"

#include "exchange/onlinepayroll.h"
#include "host/commandhub/desktop.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/check.h"
#include "host/corekit/memory.h"
#include "host/corekit/scopedvalue.h"
#include "host/dialogkit/waiting.h"
#include "host/filingbridge/payrolllock.h"
#include "host/hostbase/addresses.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/states.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/small/remotesession.h"
#include "host/storehost/failedreads.h"
#include "resources/forms.h"
#include "service/payrollstatus.h"
#include "service/servicestates.h"
#include "service/statusnotification.h"
#include "service/validate.h"
#include "updates/updatepayrollinfo.h"
#include "wizards/initialsend.h"
#include "wizards/paneedits.h"
#include "wizards/signuphelpers.h"
#include "wizards/signuprecord.h"
#include "wizards/wizapply.h"
#include "wizards/wizardguards.h"

#include <algorithm>

using namespace form::SignUp;
using namespace SignUp;

namespace {

bool inWizard = false;

bool EnsureConnected() {
    const auto test = [](std::int32_t dial) {
        const WaitCursor waiting;
        return OLPayrollCheckICConnection(dial);
    };
    return test(0) || (Ask(text::ConnectNowQuestion, DefaultYes, text::ServiceCaption) && test(1));
}

std::shared_ptr<PickListTag> NewStateList() {
    PickListEntries states;
    for (VxEnumerations::StateType state = 1; state <= StateCount; ++state)
        states.emplace_back(state, StateNameFromStateType(state).str());
    return {NewPickList(states), [](PickListTag* list) { Util::GetMemoryManager()->Free(list); }};
}

struct PostalAddress {
    Util::TString line1, line2, city;
    VxEnumerations::StateType state = 0;
    Util::TString zip;
};

PostalAddress MailAddressOf(const PrefsTag& company) {
    if (!company.GetMailAddr1().IsEmpty()) {
        return {company.GetMailAddr1(), company.GetMailAddr2(), company.GetMailCity(), company.GetMailState(),
                company.GetMailZip()};
    }
    if (!company.GetAddr1().IsEmpty())
        return {company.GetAddr1(), company.GetAddr2(), company.GetCity(), company.GetState(), company.GetZip()};
    std::string block;
    for (const Util::TString& line : company.GetAddressLines()) {
        if (!line.IsEmpty()) block += (block.empty() ? "" : "\n") + line.str();
    }
    const AddressBlockParser parsed(block);
    return {parsed.GetAddr1(), parsed.GetAddr2(), parsed.GetCity(), GetStateTypeFromString(parsed.GetState()),
            parsed.GetZip()};
}

// Returns the state, since a member of the packed record cannot be passed by reference.
VxEnumerations::StateType Fill(applyWizardData::Address& lines, char (&zip)[14], const PostalAddress& from) {
    Copy(lines.line1, from.line1);
    Copy(lines.line2, from.line2);
    Copy(lines.city, from.city);
    Copy(zip, from.zip);
    return from.state;
}

template <std::size_t Size>
WizardField TextField(std::int16_t object, char (&text)[Size]) {
    return {object, WizardField::Edit, +text, Size};
}

template <class Value>
void AddRadios(WizardFields& fields, std::initializer_list<std::int16_t> buttons, Value* value) {
    for (const std::int16_t button : buttons) fields.emplace_back(button, WizardField::Radio, value);
}

} // namespace

// --- the entries

std::uint8_t DoWendraApply(PSApplyType type, std::uint8_t standalone, PSApplyNextAction* nextAction) {
    constexpr std::int32_t signUpBackup = 3401;
    if (nextAction) *nextAction = NextNothing;
    ASingleUserOnlyFeature singleUser;
    if (!singleUser.AcquireLock(SingleUserFeature::SignUp)) return 0;
    if (type != ApplyPayrollChoices && !FeaturePermissionAvailable(ProgramFeature::ServiceSignUp, 0, true)) return 0;
    SetBackupToBeOffered(false);
    OpenPayrollServiceWizard(type, standalone, nextAction, noServiceKind);
    if (!IsBackupToBeOffered() || !Ask(text::BackUpQuestion, DefaultYes, text::BackUpCaption)) return 0;
    if (!standalone) return 1;
    AuditTrailSave::BackupCompanyFile(GetVXCurDataFSSpec());
    if (!DoBackup(signUpBackup)) WarnMsgO({HERE}, text::BackUpFailed);
    return 0;
}

void OpenPayrollServiceWizard(PSApplyType type, std::uint8_t standalone, PSApplyNextAction* nextAction,
                              FSService service) {
    CWizApply wizard(type, service);
    {
        const ScopedValue running(inWizard, true);
        const RemindersOff reminders;
        SetMultiUserMode(0);
        if (wizard.ApplyInit()) wizard.Run(standalone != 0);
    }
    wizard.CarryOutNextAction(nextAction);
    wizard.VerifyDestroy();
}

std::uint8_t InPayrollServiceWizard() { return inWizard; }

void DoWendraAbout() {
    CWizPSAbout wizard;
    if (const WizardResources resources; resources) Wizard(GetVXPInstance(), form::About::Id, 0, &wizard, {});
}

// --- life cycle

CWizApply::CWizApply(PSApplyType type, FSService service) : m_type(type), m_service(service), m_states(NewStateList()) {
    m_companyIDsConfirmed = false;
    if (const CPayrollDynPrefs* const payroll = GetPPayrollDynPrefs()) {
        payroll->GetServiceLiabAccnt(m_liabilityAccount);
        m_bank = payroll->GetServiceBankAccount();
        m_bank.bankName[sizeof m_bank.bankName - 1] = '\0';
        m_bank.routingNumber[sizeof m_bank.routingNumber - 1] = '\0';
        m_bank.accountNumber[sizeof m_bank.accountNumber - 1] = '\0';
    }
}

bool CWizApply::ApplyInit() {
    const ReadWatch reads;
    if (!m_states || !GetPPayrollDynPrefs() || !PayDiagInit()) return false;
    const std::optional<applyWizardData> stored = SignUpRecord::Resume();
    if (!stored) return false;
    *m_applyData = *stored;
    LoadCompanyData();
    // A run that was killed during the enrollment leaves its services applied for, but no user ID.
    const bool interrupted = !AnyServiceIsActive() && !HasPSUserID();
    if (NoServiceIsInUse() || interrupted) {
        m_applyData->hasService = 0;
        m_firstWorkingPane = CompanyPane;
    } else {
        m_firstWorkingPane = m_applyData->hasService ? CheckPane : ActivationPane;
    }
    return m_initialized = !reads.Failed();
}

void CWizApply::LoadCompanyData() {
    applyWizardData& data = *m_applyData;
    const PrefsTag& company = *GetPreferences();
    Copy(data.legalName, LegalNameOfCompany());
    if (!*data.legalAddress.line1) {
        data.legalState = Fill(data.legalAddress, data.legalZip,
                               {company.GetLegalAddr1(), company.GetLegalAddr2(), company.GetLegalCity(),
                                company.GetLegalState(), company.GetLegalZip()});
    }
    if (!*data.mailAddress.line1) data.mailState = Fill(data.mailAddress, data.mailZip, MailAddressOf(company));
    if (!*data.streetAddress.line1) UseMailAddressAsStreet();
    if (data.streetChoice == StreetNotChosen) data.streetChoice = StreetSeparate;

    const CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    data.contact = payroll.GetContact();
    Copy(data.principalName, payroll.GetPrincipalName());
    Copy(data.principalFirstName, payroll.GetPrincipalFirstName());
    Copy(data.principalLastName, payroll.GetPrincipalLastName());
    Copy(data.principalMidIni, payroll.GetPrincipalMidIni());
    Copy(data.principalTitle, payroll.GetPrincipalTitle());
}

void CWizApply::UseMailAddressAsStreet() {
    applyWizardData& data = *m_applyData;
    data.streetAddress = data.mailAddress;
    data.streetState = data.mailState;
    Copy(data.streetZip, data.mailZip);
}

void CWizApply::Run(bool standalone) {
    if (!ApproveLaunchFeature(ProgramFeature::Payroll, 0, true).ApproveAll().Succeeded()) return;
    if (standalone && !CloseAllWindows(true, false, nullptr)) return;
    if (m_type != ApplyPayrollChoices && !EnsureConnected()) return;
    VXPLock lock;
    if (!lock.LockFeature(nullptr, true)) return;
    const WizardResources resources;
    if (resources && BuildTrackingPickList() && EmployeeInit(false, nullptr, nullptr, false))
        Wizard(GetVXPInstance(), FormNumber(), 0, this, SignUpFields());
}

void CWizApply::CarryOutNextAction(PSApplyNextAction* callersAction) {
    if (callersAction && *callersAction != NextNothing) {
        *callersAction = m_nextAction;
    } else if (m_nextAction == NextGetUpdates) {
        const bool updated = UpdatePayrollInfoEx(m_service == noServiceKind ? WhatClassicService() : m_service);
        if (updated && m_getUpdate && OffersUpdate() && callersAction) *callersAction = NextAfterUpdate;
    } else if (m_nextAction == NextDiskService) {
        UpdatePayrollInfoLundaDisk();
        CNotifyPayrollSvcStatusChange().NotifyAll();
    } else if (callersAction) {
        *callersAction = m_nextAction;
    }
}

bool CWizApply::StoreAnswers() { return Log::Check(SignUpRecord::Write(*m_applyData), "FALSE"); }

void CWizApply::VerifyDestroy() {
    if (std::exchange(m_initialized, false)) {
        const bool amountsStored = !m_balancing || m_balancing->Store();
        const bool answersStored = StoreAnswers();
        if (!PrefsWriteAll(PrefGroupCompany) || !amountsStored || !answersStored) Refuse(text::SignUpNotSaved);
    }
    m_slides.reset();
    m_balancing.reset();
    PayDiagDestroy();
    CWizPayDiag::VerifyDestroy();
}

bool CWizApply::IsOfKind(CWendraAppNum::ServiceType type) const {
    return m_service != noServiceKind && EmployeeManagement::ServiceLevel(m_service).GetType() == type;
}

bool CWizApply::IsDepositOnly() const {
    return (IsOfKind(CWendraAppNum::SERVICE_4) || IsOfKind(CWendraAppNum::SERVICE_8)) && !TaxServiceIsInUse();
}

bool CWizApply::OffersUpdate() const {
    return !IsOfKind(CWendraAppNum::SERVICE_7) && !IsOfKind(CWendraAppNum::SERVICE_8);
}

bool CWizApply::IncludeOtherTax(const CCPayItem& item) {
    return item.GetOnPayrollService() && CWizPayDiag::IncludeOtherTax(item);
}

bool CWizApply::ShouldVerifyCurrentOtherTax() {
    return HasCurrentOtherTax() && CurrentOtherTax().GetOnPayrollService();
}

// --- the fields

std::int16_t CWizApply::FormNumber() const {
    if (m_type == ApplyPayrollChoices) return form::PayrollChoices::Id;
    if (m_type == ApplyPayrollUpdates) return form::PayrollUpdates::Id;
    if (m_type == ApplySignUp && IsDepositOnly()) return form::DepositSignUp::Id;
    return form::SignUp::Id;
}

WizardFields CWizApply::SignUpFields() {
    WizardFields fields = Fields();
    fields.insert(
        fields.end(),
        {TextField(Address1, m_address.address1),
         TextField(Address2, m_address.address2),
         TextField(City, m_address.city),
         {State, WizardField::PickList, &m_address.state, StateList()},
         TextField(Zip, m_address.zip),
         TextField(UserID, m_recoveryID),
         {PensionTable, WizardField::Table, TableProc(PensionTableProc)}});
    AddCompanyFields(fields);
    AddChoices(fields);
    AddBalancingFields(fields);
    return fields;
}

// The numbers of the packed record that are bound here and below lie at offsets that suit their types.
void CWizApply::AddCompanyFields(WizardFields& fields) {
    applyWizardData& data = *m_applyData;
    fields.insert(
        fields.end(),
        {TextField(LegalName, data.legalName),
         TextField(LegalLine1, data.legalAddress.line1),
         TextField(LegalLine2, data.legalAddress.line2),
         TextField(LegalCity, data.legalAddress.city),
         {LegalState, WizardField::PickList, &data.legalState, StateList()},
         TextField(LegalZip, data.legalZip),
         TextField(MailLine1, data.mailAddress.line1),
         TextField(MailLine2, data.mailAddress.line2),
         TextField(MailCity, data.mailAddress.city),
         {MailState, WizardField::PickList, &data.mailState, StateList()},
         TextField(MailZip, data.mailZip),
         TextField(StreetLine1, data.streetAddress.line1),
         TextField(StreetLine2, data.streetAddress.line2),
         TextField(StreetCity, data.streetAddress.city),
         {StreetState, WizardField::PickList, &data.streetState, StateList()},
         TextField(StreetZip, data.streetZip),
         TextField(PrincipalTitle, data.principalTitle),
         TextField(PrincipalFirst, data.principalFirstName),
         TextField(PrincipalInitial, data.principalMidIni),
         TextField(PrincipalLast, data.principalLastName),
         TextField(ContactFirst, data.contact.firstName),
         TextField(ContactLast, data.contact.lastName),
         TextField(ContactTitle, data.contact.title),
         TextField(ContactInitial, data.contact.midIni),
         TextField(Phone, data.contact.phone),
         TextField(Fax, data.contact.fax),
         TextField(EMail, data.contact.eMail),
         {LiabilityAccount, WizardField::Plain, &m_liabilityAccount, ListFilter::BankAccounts},
         TextField(BankName, m_bank.bankName),
         TextField(RoutingNumber, m_bank.routingNumber),
         TextField(AccountNumber, m_bank.accountNumber)});
}

void CWizApply::AddChoices(WizardFields& fields) {
    namespace choices = form::PayrollChoices;
    applyWizardData& data = *m_applyData;
    AddRadios(fields, {SameStreet, OtherStreet}, &data.streetChoice);
    AddRadios(fields, {Monthly, Semiweekly, OtherFrequency, UnknownFrequency}, &data.taxPaymentFrequency);
    AddRadios(fields, {StandardSchedule, AgencySchedule}, &data.depositSchedule);
    AddRadios(fields, {OnPaper, OnMedia, Electronically, NotFiledYet}, &data.filingMethod);
    AddRadios(fields, {Seasonal, AllYear}, &data.seasonal);
    AddRadios(fields, {Confirmed, NotConfirmed}, &data.hasService);
    AddRadios(fields, {CheckNow, CheckLater}, &data.checkNow);
    AddRadios(fields, {ByAgreement, ByConfirmation}, &m_byAgreement);
    AddRadios(fields, {StartThisQuarter, StartNextQuarter}, &m_fileThisQuarter);
    AddRadios(fields, {PayrollComplete, EnterTotals, NoEarlierPayroll}, &m_earlierPayrollChoice);
    AddRadios(fields, {PayrollEntered, PayrollNotEntered}, &m_payrollEntered);
    AddRadios(fields, {Ready, NotReady}, &m_readyToSend);
    AddRadios(fields, {choices::UseService, choices::UseUpdates, choices::CalculateMyself}, &m_payrollChoice);
    fields.insert(fields.end(), {{BankConfirmed, WizardField::CheckBox, &m_bankConfirmed},
                                 {HasDisability, WizardField::CheckBox, &m_hasDisabilityItem},
                                 {DisabilityOnService, WizardField::CheckBox, &m_disabilityOnService},
                                 {LogConfirmed, WizardField::CheckBox, &m_logConfirmed},
                                 {GetUpdate, WizardField::CheckBox, &m_getUpdate}});
}

// --- the frame's calls

std::int16_t CWizApply::GetFirstPane(std::int16_t pane) {
    if (m_type == ApplyPayrollChoices || m_type == ApplyPayrollUpdates) return pane;
    if (PSTestServiceStatus(PSEitherService, PSServicePending)) return StepsPane;
    return m_type == ApplyChooseService ? ChoicePane : WelcomePane;
}

bool CWizApply::OnFinish(std::int16_t) { return m_closing = true; }

bool CWizApply::OnCancel(std::int16_t pane) {
    constexpr std::int16_t quietPanes[] = {
        WelcomePane,
        SentPane,
        RecoveredPane,
        DepositActivePane,
        NotRecoveredPane,
        form::PayrollChoices::ChoicesPane,
        form::PayrollUpdates::UpdatesPane};
    constexpr std::int32_t checkStep = 2;
    if (m_exchanging) return Refuse(text::WaitForSignUpExchange);
    m_closing = true;
    const bool unfinished = m_reachedStep < checkStep || PSTestServiceStatus(PSEitherService, PSServicePending);
    if (unfinished && std::ranges::count(quietPanes, pane) == 0 && StoreAnswers())
        MessageContextContainer({HERE}).InfoMsgO(text::SignUpAnswersSaved);
    if (pane == AppliedWithPatchPane) return true;
    const WaitCursor waiting;
    COnlinePayroll::CheckForPatches(COnlinePayroll::AnnouncePatch);
    return true;
}

bool CWizApply::GetHasCustomFinishBtnTitle(std::int16_t pane, std::string& title, std::int16_t& width) {
    constexpr std::int32_t formUnits = 88;
    if (pane != ReadyPane || !PayrollStatus::IsNewPayrollSetupActive()) return false;
    title = ResourceText(text::StartSetup).str();
    width = static_cast<std::int16_t>(FormPosition2PixelH(formUnits, 1));
    return true;
}

std::int64_t CWizApply::UserFormProc(FormWinTag* window, FormEventType event, FormObjTag* object, std::int16_t number,
                                     std::int64_t a, std::int64_t b) {
    const std::int64_t result = CWizPayDiag::UserFormProc(window, event, object, number, a, b);
    if (event != FormEvent::Accepting || result == FormReply::DoNotAccept) return result;
    const bool closing = std::exchange(m_closing, false);
    if (m_exchanging) {
        Refuse(text::WaitForSignUpExchange);
        return FormReply::DoNotAccept;
    }
    if (closing) return result;
    if (!Ask(text::StopSignUpQuestion, DefaultNo, text::StopSignUpCaption)) return FormReply::DoNotAccept;
    if (StoreAnswers()) MessageContextContainer({HERE}).InfoMsgO(text::SignUpAnswersSaved);
    return result;
}
