#include "rules/restrictiongate.h"

#include "foundation/accesslock.h"
#include "foundation/modalform.h"
#include "foundation/supportmodes.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/entryeditor/tedit.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/files.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/application.h"
#include "host/journalengine/transtag.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/payrolltransaction.h"
#include "host/windows/crypto.h"
#include "host/windows/screen.h"
#include "resources/forms.h"
#include "resources/texts/service.h"
#include "service/psidqueries.h"
#include "service/servicestates.h"

#include <cstring>
#include <string>

namespace {

constexpr std::uint32_t challengeLimit = 10000; // a challenge has at most four digits
constexpr std::size_t responseSize = 8;
constexpr std::size_t agentFieldSize = 40;
constexpr std::int32_t maxTitleLength = 450;

std::uint32_t NewChallenge() {
    const std::string bytes = RandomBytes(sizeof(std::uint32_t));
    std::uint32_t number = 0;
    std::memcpy(&number, bytes.data(), sizeof number);
    return number % challengeLimit;
}

// Shows the challenge in the title of that object.
void RunChallengeForm(FormWinTag* form, FormEventType event, std::int16_t object, std::uint32_t challenge) {
    if (event == FormEvent::Build)
        FormWinSetObjTitle(form, object, ParamString(FormWinGetObjTitle(form, object, maxTitleLength), challenge));
    if (event == FormEvent::Center) FormWinCenterWindow(form);
}

bool IsCorrectResponse(const char* typed, std::uint32_t challenge) {
    return GlueCompare(typed, std::to_string(PSComputeAccessResponse(challenge)).c_str()) == 0;
}

void RecordAgentLogin(const std::string& agent) {
    constexpr char name[] = "AGENT.AUDIT.REPORTING.LOGIN";
    const std::string record = agent + "|" + DateAndTimeToString(GetVXRealSystemTime(), FourDigitYear).str();
    Log::Trace("%s : %s", name, record);
    try {
        if (PrefsTag* preferences = GetPreferences()) preferences->WriteDBPreferences(name, record);
    } catch (...) {
        Log::UnexpectedError("LoginToAuditReporting");
    }
}

} // namespace

// --- the gate

bool CanRestrict() {
    return SystemIsOpen() && !PayrollServiceDownloadingData() && !PSRestrictionsPasswordManager::IsSuspended();
}

std::uint8_t DoRestrictionsApply(std::int16_t mask, std::uint8_t orDirectDeposit) {
    if (!CanRestrict()) return 0;
    const ReadWatch reads; // if the service record cannot be read, the restrictions apply
    const auto has = [mask](std::int16_t kind) { return (mask & kind) != 0; };
    const bool apply =
        (has(RestrictIfActive) && (TaxServiceIsActive() || (orDirectDeposit == 1 && DirectDepositIsActive()))) ||
        (has(RestrictIfPending) && TaxServiceIsPending()) ||
        (has(RestrictDirectDepositToo) && has(RestrictIfActive) && DirectDepositIsActive()) ||
        (has(RestrictDirectDepositToo) && has(RestrictIfPending) && DirectDepositIsPending()) ||
        (has(RestrictIfNoService) && NoServiceIsInUse()) ||
        (has(RestrictIfDirectDepositOnly) && HasDirectDepositOnly());
    return apply || reads.Failed();
}

std::uint8_t CanTransactionBeChangedWithoutRestrictions(TEditTag* edit) {
    if (edit->GetRecNum() == 0) return 1; // not stored yet
    TargType* first = edit->GetTrans()->GetTarget(0);
    const bool wasSent = WendraTargEverAcked(first) || WendraTargEverSent(first);
    const ReadWatch reads;
    const TransTag* const stored = edit->GetStoredTrans(); // the change may have removed the deposit
    const bool isDeposit = IsDirectDepositPaycheck(edit) || (stored && HasDirectDepositTarget(*stored));
    return !(wasSent && (TaxServiceIsInUse() || isDeposit || reads.Failed()));
}

std::uint8_t IsFederalEmployerIDRestricted() {
    const ReadWatch reads;
    return CanRestrict() && (TaxServiceIsActive() || TaxServiceIsPending() || DirectDepositIsActive() ||
                             DirectDepositIsPending() || reads.Failed());
}

// --- suspending the restrictions

std::uint32_t PSRestrictionsPasswordManager::m_challenge = 0;

bool PSRestrictionsPasswordManager::IsSuspended() { return GetSupportModes().restrictionsSuspended; }
bool PSRestrictionsPasswordManager::IsSuspendedLimitedRestrictions() {
    return GetSupportModes().limitedRestrictionsSuspended;
}
void PSRestrictionsPasswordManager::Unsuspend() { GetSupportModes().restrictionsSuspended = false; }
void PSRestrictionsPasswordManager::UnsuspendLimitedRestrictions() {
    GetSupportModes().limitedRestrictionsSuspended = false;
}
bool PSRestrictionsPasswordManager::IsQATest() { return GetSupportModes().qaTest; }
void PSRestrictionsPasswordManager::SetQATest() { GetSupportModes().qaTest = true; }

void PSRestrictionsPasswordManager::AttemptSuspension() { GetSupportModes().restrictionsSuspended = SuspensionUI(); }
void PSRestrictionsPasswordManager::AttemptSuspensionLimitedRestrictions() {
    GetSupportModes().limitedRestrictionsSuspended = SuspensionUI();
}

std::uint8_t PSRestrictionsPasswordManager::SuspensionUI() {
    char response[responseSize] = "";
    m_challenge = NewChallenge();
    return ShowModalForm(form::SuspendRestrictions::Id, FormProc,
                         {{form::SuspendRestrictions::Answer, response, sizeof response}}) &&
           IsCorrectResponse(response, m_challenge);
}

std::int64_t PSRestrictionsPasswordManager::FormProc(FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t,
                                                     std::int64_t, std::int64_t) {
    RunChallengeForm(form, event, form::SuspendRestrictions::Challenge, m_challenge);
    return 0;
}

// --- the support agent's login

std::uint32_t PSAuditPasswordManager::m_challenge = 0;

void PSAuditPasswordManager::LoginToAuditReporting() {
    char response[responseSize] = "";
    m_challenge = NewChallenge();
    if (!ShowModalForm(
            form::AuditLogin::Id, FormProc_Password, {{form::AuditLogin::Answer, response, sizeof response}}))
        return;
    if (!IsCorrectResponse(response, m_challenge)) {
        MessageBoxA(
            ResourceText(text::WrongChallengeAnswer).c_str(), "Incorrect Password", MessageBoxFlag::Information);
        return;
    }
    char agent[agentFieldSize] = "";
    char caseNumber[agentFieldSize] = "";
    const FormBinds fields{
        {form::AgentData::Agent, agent, sizeof agent}, {form::AgentData::Case, caseNumber, sizeof caseNumber}};
    if (ShowModalForm(form::AgentData::Id, FormProc_CareInfo, fields))
        RecordAgentLogin(std::string(agent) + ":" + caseNumber);
}

std::int64_t PSAuditPasswordManager::FormProc_Password(FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t,
                                                       std::int64_t, std::int64_t) {
    RunChallengeForm(form, event, form::AuditLogin::Challenge, m_challenge);
    return 0;
}

std::int64_t PSAuditPasswordManager::FormProc_CareInfo(FormWinTag* form, FormEventType event, FormObjTag*, std::int16_t,
                                                       std::int64_t, std::int64_t) {
    if (event == FormEvent::Center) FormWinCenterWindow(form);
    return 0;
}
