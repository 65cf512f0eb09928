#include "rules/workerscompwizard.h"

#include "foundation/payrolltracking.h"
#include "host/commandhub/runner.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/corekit/format.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/objects.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/money.h"
#include "host/hostshell/permissions.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "host/windows/results.h"
#include "resources/forms.h"
#include "resources/texts/listelements.h"
#include "resources/texts/service.h"
#include "resources/texts/warnings.h"
#include "rules/wcmodfactor.h"
#include "rules/workerscompmanager.h"
#include "service/behaviours.h"

namespace {

namespace wc = form::WorkersCompWizard;

WorkersCompManager& Manager() { return *WorkersCompManager::GetInstance(); }

// Returns false if the user declines, or if the preference cannot be stored.
bool OfferToTurnTrackingOn() {
    const MessageContextContainer messages({HERE});
    if (messages.YesNoMsgO(text::WorkersCompCaption, text::TurnWorkersCompOnQuestion, true) != 1) return false;
    if (Manager().SetTracking(true) == S_OK) return true;
    WarnMsgO({HERE}, text::WorkersCompNotSaved);
    return false;
}

void EnableFactorFields(FormMgrTag* form, bool enable) {
    for (const std::int16_t field : {wc::Factor, wc::FactorDate}) {
        if (enable) ObjEnable({form, field});
        else ObjDisable({form, field});
    }
}

} // namespace

void WorkersCompWizard::Launch() {
    if (!ApproveLaunchFeature(ProgramFeature::Payroll, 0, true).ApproveAll().Succeeded()) return;
    if (!Manager().IsAvailable()) return MessageContextContainer({HERE}).InfoMsgO(text::WorkersCompNotAvailable);
    ASingleUserOnlyFeature lock;
    if (!lock.AcquireLock(SingleUserFeature::WorkersCompWizard)) return;
    if (!Manager().WorkersCompHasEverBeenOn() && !OfferToTurnTrackingOn()) return;
    // The item is missing if its list was locked when tracking was turned on.
    if (!CCPayItem().FindSpecialPayItem(WorkersComp).IsValid()) Manager().Initialize();
    const ReadWatch reads; // leaving the wizard would store blanks in place of what could not be read
    WorkersCompWizard wizard;
    if (reads.Failed()) return WarnMsgO({HERE}, text::WorkersCompNotRead);
    Wizard(GetVXPInstance(), wc::Id, 0, &wizard, wizard.Fields());
}

WorkersCompWizard::WorkersCompWizard() : m_codeTable(BuildCodeTable()), m_factorRate(blankRate) {
    m_item.FindSpecialPayItem(WorkersComp);
    m_policy = {
        m_item.GetTaxAuthority(), m_item.GetStateID().str(), m_item.GetName().str(), m_item.GetPolicyExpiryDate()};
    m_includeOvertimePremium = !Manager().ExcludeOvertimePremium();
    const DateType32 since = Manager().GetCurrentExpModRateDate();
    m_hadFactor = since > LowDate;
    if (!m_hadFactor) return;
    m_factorRate = Manager().GetCurrentExpModRate();
    m_factorDate = since;
}

WizardFields WorkersCompWizard::Fields() {
    using Field = WizardField;
    return {
        {wc::Authority, Field::Edit, &m_policy.taxAuthority, ListFilter::Payees},
        {wc::State, Field::Edit, &m_policy.stateId, PayItemRecord::stateIdWidth},
        {wc::PolicyExpiry, Field::Edit, &m_policy.expiry},
        {wc::Codes, Field::Table, TableProc(CodeTableProc)},
        {wc::UseFactor, Field::Radio, &m_useFactor},
        {wc::UseNoFactor, Field::Radio, &m_useFactor},
        {wc::Factor, Field::Edit, &m_factorRate},
        {wc::FactorDate, Field::Edit, &m_factorDate},
        {wc::PaysOvertime, Field::Radio, &m_paysOvertime},
        {wc::PaysNoOvertime, Field::Radio, &m_paysOvertime},
        {wc::IncludePremium, Field::Radio, &m_includeOvertimePremium},
        {wc::ExcludePremium, Field::Radio, &m_includeOvertimePremium},
        {wc::TimeAndAHalf, Field::CheckBox, &m_timeAndAHalf},
        {wc::DoubleTime, Field::CheckBox, &m_doubleTime},
        {wc::ItemName, Field::Edit, &m_policy.itemName, PayItemRecord::nameWidth},
        {wc::Summary, Field::Edit, &m_summary},
        {wc::ShowHelp, Field::CheckBox, &m_showHelp},
    };
}

// --- the order of the panes

bool WorkersCompWizard::OnNext(std::int16_t pane, std::int16_t& next) {
    if (pane == wc::OvertimePane) next = m_paysOvertime ? wc::PremiumPane : wc::NamePane;
    if (pane == wc::PremiumPane) next = CCPayItem::AnyOvertimeItemsExist() ? wc::NamePane : wc::OvertimeItemsPane;
    return true;
}

void WorkersCompWizard::SetPrevNextAndHapID(std::int16_t pane, std::int16_t& prev, std::int16_t&, std::string&) {
    if (pane == wc::NamePane) prev = m_paysOvertime ? wc::OvertimeItemsPane : wc::OvertimePane;
}

void WorkersCompWizard::OnPrev(std::int16_t pane, std::int16_t& prev) {
    if (pane == wc::NamePane && m_paysOvertime && CCPayItem::AnyOvertimeItemsExist()) prev = wc::PremiumPane;
}

bool WorkersCompWizard::ShouldEnableLeaveBtn(std::int16_t pane) { return pane != wc::SummaryPane; }

bool WorkersCompWizard::ShouldHideLeaveOrCancelBtn(std::int16_t pane) { return pane == wc::SummaryPane; }

// --- the fields

void WorkersCompWizard::OnPaneCreated(FormMgrTag* form, std::int16_t pane) {
    m_window = FormMgrGetFormWin(form);
    m_pane = pane;
    if (pane == wc::AuthorityPane) {
        FormWinSetObjFormat(m_window, wc::PolicyExpiry, DefaultDateFormat, false);
        if (EmployeeManagement::SubscriptionDrivenBehaviors().HasActivatedWorkersComp()) {
            TrackAction("WORKERCOMP_LINK", "WC_LINK_CLICKED", "MANNUL_TRACK_WC_PROMO", "");
        }
    } else if (pane == wc::FactorPane) {
        PrepareFactorPane(form);
    } else if (pane == wc::SummaryPane) {
        constexpr std::int64_t summaryStyle = 0x10000;
        m_summary = BuildSummary();
        const ObjectPlace summary(form, wc::Summary);
        ObjMessage(summary, ObjectMessage::WriteStyle, ObjMessage(summary, ObjectMessage::ReadStyle, 0) | summaryStyle);
        ObjRefresh(summary);
    }
}

void WorkersCompWizard::PrepareFactorPane(FormMgrTag* form) const {
    EnableFactorFields(form, m_useFactor && !m_hadFactor);
    for (const std::int16_t note : {wc::FactorExists, wc::WhereToChangeFactor}) {
        if (m_hadFactor) ObjShow({form, note});
        else ObjHide({form, note});
    }
    if (!m_hadFactor) return;
    for (const std::int16_t object :
         {wc::UseFactor, wc::UseNoFactor, wc::FactorEffect, wc::NeutralFactor, wc::FactorSource}) {
        ObjDisable({form, object});
    }
}

void WorkersCompWizard::OnButtonClick(FormMgrTag* form, std::int16_t pane, std::int16_t button) {
    if (pane == wc::FactorPane && (button == wc::UseFactor || button == wc::UseNoFactor)) {
        EnableFactorFields(form, button == wc::UseFactor);
    }
}

std::int64_t WorkersCompWizard::UserSubFormProc(FormMgrTag* form, FormEventType event, FormObjTag*, std::int16_t object,
                                                std::int64_t, std::int64_t) {
    if (event == FormEvent::Press && object == wc::UseFactor) ObjRefresh({form, wc::UseNoFactor});
    if (event == FormEvent::Press && object == wc::UseNoFactor) ObjRefresh({form, wc::UseFactor});
    if (event == FormEvent::PaneComplete && m_pane == wc::FactorPane) {
        FormMgrAddObjFormat(form, wc::Factor, PercentageFormat);
    }
    return 0;
}

bool WorkersCompWizard::OnValidateField(std::int16_t, std::int16_t field, FormObjTag*, char* typed, bool, bool warn) {
    if (field != wc::ItemName) return true;
    const Util::Status status = m_item.ValidateName(TruncateToBytes(typed, PayItemRecord::nameWidth));
    if (warn && status == Util::Status(CCPayItem::nameTaken)) FormWinWarnMsg(m_window, field, text::PayItemNameRefused);
    return status.Succeeded();
}

bool WorkersCompWizard::OnValidatePane(std::int16_t pane) {
    const auto refuse = [this](std::int16_t field, TextId why) {
        FormWinWarnMsg(m_window, field, why);
        return false;
    };
    if (pane != wc::FactorPane || !m_useFactor) return true;
    if (m_factorRate.IsEmpty()) return refuse(wc::Factor, text::FactorMissing);
    if (m_factorRate.IsNegative()) return refuse(wc::Factor, text::FactorIsNegative);
    if (m_factorDate.IsZero()) return refuse(wc::FactorDate, text::FactorDateMissing);
    return true;
}

std::string WorkersCompWizard::BuildSummary() const {
    std::string summary = "Experience Modification Factor: Not Used\n";
    if (m_useFactor) {
        summary = Util::FormatText("Experience Modification Factor:  %s, effective as of %s\n", Money2Str(m_factorRate),
                                   DateToString(m_factorDate, FourDigitYear));
    }
    if (WantsTimeAndAHalf() || WantsDoubleTime()) {
        summary += "Overtime payroll item(s):  ";
        if (WantsTimeAndAHalf()) summary += "Time-and-a-half";
        if (WantsTimeAndAHalf() && WantsDoubleTime()) summary += ", ";
        if (WantsDoubleTime()) summary += "Double-time";
        summary += "\n";
    }
    summary += "Workers Comp payroll item:  " + m_policy.itemName + "\n";
    summary += "Overtime Premium:  ";
    summary += m_includeOvertimePremium ? "Included in Workers Comp calculation\n"
                                        : "Excluded from Workers Comp calculation\n";
    summary += "\n\nEmployee default job codes:\n";
    for (const WCCodeTableRow& row : BuildCodeTable()) { // as stored
        const std::string code = row.code.IsValid() ? row.code.GetName().str() : "(No code)";
        summary += "     " + code + " - " + row.employee.GetName().str() + "\n";
    }
    return summary;
}

// --- saving

bool WorkersCompWizard::OnFinish(std::int16_t) {
    SaveWizardData();
    if (m_showHelp) {
        ExecuteCommandDelayed(
            CCommandAndArgs("vxw:vxhelp?action=show&hapid=HAP_PS_WCW_OVERVIEW&scope=topic&mode=default"));
    }
    return true;
}

bool WorkersCompWizard::OnCancel(std::int16_t) {
    SaveWizardData();
    return true;
}

// The settings are independent of each other, so one that cannot be stored does not hold back the rest.
void WorkersCompWizard::SaveWizardData() {
    const bool hasItem = m_item.IsValid(); // without it the setup is not complete, and is offered again
    bool saved = Manager().SetExcludeOvertimePremium(!m_includeOvertimePremium) == S_OK;
    saved &= SaveFactor();
    saved &= hasItem && ChangeWorkersCompItem(m_item.GetRecNum(), m_policy);
    saved &= CreateOvertimeItems();
    saved &= hasItem && Manager().SetWcWizardStatus(CPayrollDynPrefs::WcWizardDone);
    if (!saved) WarnMsgO({HERE}, text::WorkersCompNotSaved);
}

bool WorkersCompWizard::SaveFactor() const {
    if (!m_useFactor) return Manager().SetExpModRate(NeutralModFactor(), BeginningOfYear(GetSystemDate()));
    // A user who leaves early has not passed the checks of the factor's pane.
    const bool isComplete = m_factorRate.HasValue() && !m_factorRate.IsNegative() && m_factorDate.IsValid();
    return !isComplete || Manager().SetExpModRate(m_factorRate, m_factorDate);
}

bool WorkersCompWizard::CreateOvertimeItems() const {
    bool created = true;
    if (WantsTimeAndAHalf()) created &= CreateOvertimeItem("Overtime Rate", QntyCreate(true, 1, 50000, false));
    if (WantsDoubleTime()) created &= CreateOvertimeItem("Double-time Rate", QntyCreate(true, 2, 0, false));
    return created;
}
