#include "rules/workerscompmanager.h"

#include "host/commandhub/constrictors.h"
#include "host/commandhub/onetime.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/dialogkit/form.h"
#include "host/dialogkit/messages.h"
#include "host/hostshell/application.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/recordstore/records.h"
#include "host/small/editioninfo.h"
#include "host/small/statereset.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "resources/forms.h"
#include "resources/texts/warnings.h"
#include "rules/wcmodfactor.h"
#include "rules/workerscompcommands.h"
#include "rules/workerscompitems.h"
#include "rules/workerscompwizard.h"

#include <algorithm>
#include <utility>

namespace {

constexpr char allowedName[] = "WorkersCompensationAllowed";
constexpr char availableName[] = "WorkersCompensationAvailable";
constexpr char reportsName[] = "WorkersCompensationReportsAllowed";
constexpr char hideSubmenuName[] = "WorkersCompensationHideSubmenu";
constexpr char setupName[] = "WorkersCompensationSetup";
constexpr std::int32_t constrictorDomain = 1;

constexpr char setupCommandName[] = "workers_comp_setup";
constexpr std::int32_t setupPromptMessage = 2253; // the one-time message that the setup prompt counts as

// --- preferences

using PreferenceGetter = std::uint8_t (PrefsTag::*)() const;
using PreferenceSetter = void (PrefsTag::*)(std::uint8_t);

bool IsPreferenceOn(PreferenceGetter get) {
    const PrefsTag* preferences = PrefGetPrefHandle();
    return preferences && (preferences->*get)() != 0;
}

std::int32_t SetPreference(PreferenceGetter get, PreferenceSetter set, bool on) {
    PrefsTag* preferences = PrefGetPrefHandle();
    if (!preferences) return E_FAIL;
    if (IsPreferenceOn(get) == on) return S_OK;
    (preferences->*set)(on);
    return PrefsWriteAll(PrefGroupCompany) && IsPreferenceOn(get) == on ? S_OK : E_FAIL;
}

// --- commands and menus

// Returns the command of that name, which is created if the host's map lacks it. The map owns it.
template <class Command, class... Arguments>
VXCommand* ProvideCommand(const char* name, Arguments&&... arguments) {
    if (VXCommand* known = VXCommands()->Find(name)) return known;
    auto command = std::make_unique<Command>(std::forward<Arguments>(arguments)...);
    return VXCommands()->Add(command.get()) ? command.release() : nullptr;
}

VXCommand* ProvideSetupCommand() {
    return ProvideCommand<VXGenericCommand>(
        setupCommandName, GetVXPInstance(), setupCommandName, &WorkersCompManager::WorkersCompSetupCmd);
}

VXCommand* ProvideWebCommand() {
    return ProvideCommand<BeyondPayrollGenericWebCommand>(BeyondPayrollGenericWebCommand::name);
}

bool BindSection(std::int32_t section, const char* constrictor) {
    return SetConstrictor(FindSectionByWellKnownID(section), constrictor, constrictorDomain) != 0;
}

bool BindSubmenu() {
    std::uint32_t id = 0;
    if (!GetVXConstrictorManager()->FindId(hideSubmenuName, &id)) return true;
    VXMenuSection* submenu = FindSectionByWellKnownID(MenuSectionId::WorkersCompSubmenu);
    return SetConstrictor(submenu, id, RefuseWhileTrue, constrictorDomain) != 0;
}

bool BindMenus() {
    const bool available = BindSection(MenuSectionId::WorkersCompMenu, availableName);
    const bool allowed = BindSection(MenuSectionId::WorkersCompMenu, allowedName);
    const auto bindReport = [](std::int32_t section) { return BindSection(section, reportsName); };
    return available && allowed && BindSubmenu() && std::ranges::all_of(MenuSectionId::WorkersCompReports, bindReport);
}

// --- the setup prompt

std::int64_t SetupPromptProc(FormWinTag* window, FormEventType event, FormObjTag*, std::int16_t button, std::int64_t,
                             std::int64_t) {
    namespace prompt = form::WorkersCompSetup;
    constexpr std::int64_t handled = -2;
    if (event != FormEvent::Press) return 0;
    if (button != prompt::SetUpNow && button != prompt::TurnOff && button != prompt::Later) return 0;
    FormWinClose(window, button);
    return handled;
}

void TurnTrackingOff(WorkersCompManager& manager) {
    if (manager.SetTracking(false) != S_OK) return WarnMsgO({HERE}, text::WorkersCompNotSaved);
    Choice box;
    box.icon = IconInformation;
    box.caption = text::WorkersCompTurnedOffCaption;
    box.text = text::WorkersCompTurnedOff;
    MessageContextContainer({HERE}).VXMSG_MessageO(box);
}

} // namespace

WorkersCompManager* WorkersCompManager::theInstance = nullptr;
WCModFactor* WorkersCompManager::modFactor = nullptr;

WorkersCompManager::WorkersCompManager()
    : m_constrictors{{
          {allowedName, "Workers Compensation is enabled", "Workers Compensation is not enabled",
           &WorkersCompManager::IsEnabled},
          {setupName, "Workers Compensation Setup is enabled", "Workers Compensation Setup is not enabled",
           &WorkersCompManager::SetupConditionMet},
          {availableName, "Workers Compensation is available", "Workers Compensation is not available",
           &WorkersCompManager::IsAvailable},
          {reportsName, "Workers Compensation reports are enabled", "Workers Compensation reports are not enabled",
           &WorkersCompManager::ReportsConditionMet},
          {hideSubmenuName, "Workers Compensation is available but tracking is off",
           "Workers Compensation is available and tracking is on", &WorkersCompManager::HideSubmenuConditionMet},
      }} {
    theInstance = this; // the host may call back while the constrictors are registered
    ProvideSetupCommand();
    ProvideWebCommand();
    for (Constrictor& one : m_constrictors) {
        GetVXConstrictorManager()->Register(one.name, one.textWhenTrue, one.textWhenFalse, &one.id);
    }
    UpdateConstrictorStatus();
}

WorkersCompManager::~WorkersCompManager() { Release(); }

WorkersCompManager* WorkersCompManager::GetInstance() {
    if (!theInstance) theInstance = new WorkersCompManager;
    GetModFactor();
    return theInstance;
}

void WorkersCompManager::Release() { delete std::exchange(modFactor, nullptr); }

WCModFactor* WorkersCompManager::GetModFactor() {
    if (!SystemIsOpen()) return nullptr;
    if (!modFactor) modFactor = new WCModFactor;
    return modFactor;
}

// --- conditions

bool WorkersCompManager::IsAvailable() const {
    const bool isSimplePayrollEdition = CActiveSKU().GetDetails().HasFeature("NUN_ReveriDadivez");
    return !isSimplePayrollEdition && IsFeatureAvailable(featureID);
}

bool WorkersCompManager::IsEnabled() const {
    return IsAvailable() && PayrollIsIntegrated() && IsPreferenceOn(&PrefsTag::GetWcTrackWorkersComp);
}

bool WorkersCompManager::ReportsConditionMet() const {
    if (IsAvailable()) return IsEnabled();
    const EdListTag* list = EdListTypeToList(reportsList);
    return list && EdListGetTot(list, AllRecordsView) > 1;
}

bool WorkersCompManager::HideSubmenuConditionMet() const {
    return !PayrollIsIntegrated() || (WorkersCompHasEverBeenOn() && IsAvailable() && !IsEnabled());
}

bool WorkersCompManager::SetupConditionMet() const {
    return IsEnabled() || (PayrollIsIntegrated() && IsAvailable() && !WorkersCompHasEverBeenOn());
}

// --- menus and commands

void WorkersCompManager::UpdateConstrictorStatus() {
    for (const Constrictor& one : m_constrictors) {
        GetVXConstrictorManager()->SetStatus(one.name, one.id, SystemIsOpen() && (this->*one.condition)());
    }
}

// The manager outlives the host's command map, so the commands are looked up each time.
std::uint8_t WorkersCompManager::SetConstrictors() {
    using ReportsMenuCommand = WorkersCompSummaryReportRptCommand;
    using EmployeesMenuCommand = WorkersCompSummaryReportEmpCommand;
    VXCommand* setup = ProvideSetupCommand();
    return ProvideWebCommand() && BindMenus() &&
           ProvideCommand<ReportsMenuCommand>(ReportsMenuCommand::name, reportsName) &&
           ProvideCommand<EmployeesMenuCommand>(EmployeesMenuCommand::name, allowedName) && setup &&
           setup->AddConstrictors(AConstrictorList(setupName, RefuseWhileFalse, constrictorDomain));
}

std::int32_t WorkersCompManager::WorkersCompSetupCmd(const CArguments&, const VXCommandMap*) {
    WorkersCompWizard::Launch();
    return S_OK;
}

// --- settings

void WorkersCompManager::Initialize() {
    if (!IsEnabled()) return;
    if (!WorkersCompHasEverBeenOn() && !SetWcWizardStatus(CPayrollDynPrefs::WcWasEverOn)) {
        Log::Error("The workers compensation setup status could not be stored");
    }
    if (!ProvideWorkersCompItem()) Log::Error("The workers compensation payroll item could not be created");
    CWorkersCompCode exempt;
    CWorkersCompCode::GetExemptCode(exempt);
}

std::int32_t WorkersCompManager::SetTracking(bool on) {
    if (SetPreference(&PrefsTag::GetWcTrackWorkersComp, &PrefsTag::SetWcTrackWorkersComp, on) != S_OK) return E_FAIL;
    UpdateConstrictorStatus();
    Initialize();
    return S_OK;
}

bool WorkersCompManager::ExcludeOvertimePremium() const {
    return IsPreferenceOn(&PrefsTag::GetWcExcludeOvertimePremium);
}

std::int32_t WorkersCompManager::SetExcludeOvertimePremium(bool exclude) {
    return SetPreference(&PrefsTag::GetWcExcludeOvertimePremium, &PrefsTag::SetWcExcludeOvertimePremium, exclude);
}

std::uint32_t WorkersCompManager::GetWcWizardStatus() const {
    const CPayrollDynPrefs* preferences = GetPPayrollDynPrefs();
    return preferences ? preferences->GetWcSetupStatus() : 0;
}

bool WorkersCompManager::SetWcWizardStatus(std::uint32_t flags) {
    CPayrollDynPrefs* preferences = GetPPayrollDynPrefs();
    return preferences && preferences->SetWcSetupStatus(flags, false);
}

bool WorkersCompManager::WorkersCompHasEverBeenOn() const {
    return (GetWcWizardStatus() & CPayrollDynPrefs::WcWasEverOn) != 0;
}

// --- before paychecks are written

bool WorkersCompManager::CheckWCSetup() {
    namespace prompt = form::WorkersCompSetup;
    if (!IsAvailable() || (GetWcWizardStatus() & CPayrollDynPrefs::WcWizardDone) != 0 ||
        !IsPreferenceOn(&PrefsTag::GetWcTrackWorkersComp) || OneTimeMessageAsked(setupPromptMessage)) {
        return true;
    }
    std::uint8_t doNotAskAgain = 0;
    std::int16_t button = 0;
    FormWinCreate(GetVXPInstance(), prompt::Id, SetupPromptProc, nullptr, 0, &doNotAskAgain, true, &button,
                  {{prompt::DoNotAskAgain, &doNotAskAgain}});
    if (button == prompt::SetUpNow) WorkersCompWizard::Launch();
    if (button == prompt::TurnOff) TurnTrackingOff(*this);
    if (doNotAskAgain) SetOneTimeMessageAsked(setupPromptMessage);
    return button != prompt::SetUpNow;
}

bool WorkersCompManager::RequirePromptForMissingCode() const {
    return IsEnabled() && IsPreferenceOn(&PrefsTag::GetWcPromptToAssignCode);
}

bool WorkersCompManager::DisplayMissingCodePrompt() const {
    constexpr std::int32_t goBack = 1;
    Choice box;
    box.icon = IconQuestion;
    box.buttonSet = ButtonSet::LabelledQuestion;
    box.caption = "Items not assigned workers comp codes";
    box.buttons = {text::ContinueWithoutCodes, text::GoBackToCodes};
    box.cancelButton = goBack;
    box.text = text::ItemsWithoutCode;
    return MessageContextContainer({HERE}).VXMSG_MessageO(box) != goBack;
}

// --- the experience modification factor

BalType WorkersCompManager::GetCurrentExpModRate() {
    WCModFactor* factor = GetModFactor();
    return factor ? factor->GetCurrentRate() : blankRate;
}

DateType32 WorkersCompManager::GetCurrentExpModRateDate() {
    WCModFactor* factor = GetModFactor();
    return factor ? factor->GetCurrentRateDate() : NullDate;
}

BalType WorkersCompManager::GetNextExpModRate() {
    WCModFactor* factor = GetModFactor();
    return factor ? factor->GetNextRate() : blankRate;
}

BalType WorkersCompManager::GetExpModRate(DateType32 date) {
    WCModFactor* factor = GetModFactor();
    return factor ? factor->GetRate(date) : blankRate;
}

std::int16_t WorkersCompManager::GetExpModRateHistory(DateType32** starts, DateType32** ends, BalType** rates) {
    if (!starts || !ends || !rates) return 0;
    if (const WCModFactor* factor = GetModFactor()) return factor->GetRateHistory(*starts, *ends, *rates);
    *starts = *ends = nullptr;
    *rates = nullptr;
    return 0;
}

std::int16_t WorkersCompManager::CopyModFactoryRateHistory(RateHistory* into) {
    WCModFactor* factor = GetModFactor();
    return factor ? factor->CopyRateHistory(into) : std::int16_t{0};
}

bool WorkersCompManager::SetExpModRate(const BalType& rate, const DateType32& date) {
    WCModFactor* factor = GetModFactor();
    return factor && factor->SetRate({rate, date});
}

void WorkersCompManager::ShowExpModCreateWindow() {
    if (WCModFactor* factor = GetModFactor()) factor->ShowCreateWindow();
}

void WorkersCompManager::ShowExpModEditWindow() {
    if (WCModFactor* factor = GetModFactor()) factor->ShowEditWindow();
}

void WorkersCompManager::AddModRateChangedListener(CBFunctor0 listener) {
    if (WCModFactor* factor = GetModFactor()) factor->AddListener(listener);
}

void WorkersCompManager::RemoveModRateChangedListener(CBFunctor0 listener) {
    if (WCModFactor* factor = GetModFactor()) factor->RemoveListener(listener);
}

void WorkersCompManager::DumpRateHistory() {
    const WCModFactor* factor = GetModFactor();
    if (!factor) return;
    factor->DumpRateHistory();
    for (const CWorkersCompCode& code : Records<CWorkersCompCode>(AllRecordsView, ShowInactive)) code.DumpRateHistory();
}

const StateReset WorkersCompManager::m_stateReset([] { delete std::exchange(theInstance, nullptr); },
                                                  StateReset::DestroyObjects);
