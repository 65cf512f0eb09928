// The order of the checkup's panes, and what Next checks and saves on each. The sign-up wizard shares these rules.
#include "foundation/fieldchecks.h"
#include "foundation/psutils.h"
#include "host/companysettings/prefs.h"
#include "host/corekit/check.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/table.h"
#include "host/hostbase/errors.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/payitemsearch.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "resources/forms.h"
#include "resources/texts/restrictions.h"
#include "resources/texts/service.h"
#include "service/servicestates.h"
#include "wizards/applywizarddata.h"
#include "wizards/paneedits.h"
#include "wizards/panetables.h"
#include "wizards/paydiag.h"
#include "wizards/signuphelpers.h"

#include <algorithm>
#include <optional>

using namespace form::Checkup;
using SignUp::Ask;
using SignUp::DefaultYes;
using SignUp::Filled;

namespace {

// The full mode. Its first and last pane keep the neighbours of the form.
constexpr std::int16_t fullOrder[] = {
    WelcomePane,  EmployeesPane, NamesPane,    TypesPane,      StatesPane,     DatesPane,  MergePane,  RatesPane,
    OtherTaxPane, FutaPane,      TrackingPane, TaxabilityPane, CompanyIDsPane, VerifyPane, OutcomePane};

// Asks only until the user has once said yes.
bool Confirm(bool& confirmed, TextId question) { return confirmed = confirmed || Ask(question); }

std::int16_t OutcomeOf(std::int32_t problemMask) {
    if (problemMask == CheckupResult::Completed) return NoProblemPane;
    return problemMask == (CheckupResult::Completed | CheckupResult::Underpaid) ? UnderpaidPane : OtherProblemPane;
}

// --- employees

bool HasNamesOf(const CPayrollEmployee& employee, const CEmpInfo& info) {
    return employee.GetFirst().str() == info.firstName && employee.GetMi().str() == info.middleInitial &&
           employee.GetLast().str() == info.lastName && employee.GetTaxID().str() == info.taxId &&
           employee.GetInitials().str() == info.initials;
}

void SetNames(CPayrollEmployee& employee, const CEmpInfo& info) {
    employee.SetFirst(info.firstName);
    employee.SetMi(info.middleInitial);
    employee.SetLast(info.lastName);
    employee.SetName(info.name);
    employee.SetTaxID(info.taxId);
    employee.SetInitials(info.initials);
}

bool SaveNames(const CEmpInfo& info, bool& listError) {
    CPayrollEmployee employee(info.recNum);
    if (HasNamesOf(employee, info)) return true;
    CPayrollEmployee renamed = employee;
    renamed.SetName(info.name);
    if (employee.IsValid() && renamed.Validate() < 0) {
        WarnMsgO({HERE}, textlist::Service, Filled(text::EmployeeNameNotUsable, info.name));
        return false;
    }
    return CheckEdited(ChangeEmployee(employee, listError, [&] {
        SetNames(employee, info);
        return employee.Validate() >= 0;
    }));
}

EmploymentType TypeOf(const CEmpInfo& info) {
    if (info.isOfficer) return OfficerEmployee;
    if (info.isStatutory) return StatutoryEmployee;
    return info.isOwner ? OwnerWithoutPayData : RegularEmployee;
}

bool SaveType(const CEmpInfo& info, bool& listError) {
    CPayrollEmployee employee(info.recNum);
    if (employee.IsValid() && employee.GetEmployeeType() == TypeOf(info)) return true;
    return CheckEdited(ChangeEmployee(employee, listError, [&] {
        employee.SetEmployeeType(TypeOf(info));
        return true;
    }));
}

// Warns of the first employee who lacks a date, and selects that cell.
template <class Lacks>
bool WarnOfMissingDate(FormMgrTag* form, const std::vector<CEmpInfo>& employees, std::int32_t column, TextId warning,
                       Lacks lacks) {
    const auto found = std::ranges::find_if(employees, lacks);
    if (found == employees.end()) return false;
    WarnMsgO({HERE}, warning);
    TableSelect(ObjTable({form, DatesTable}), static_cast<std::int32_t>(found - employees.begin()), column);
    return true;
}

// --- federal unemployment

// The errors for a missing payroll item, by which support knows whether the pane was opened or left.
constexpr std::int32_t futaItemMissingOnOpening = 1798, futaItemMissingOnNext = 1699;

FutaStatus StoredFutaStatus(const CCPayItem& item, const EmpTemplate& defaults, std::int32_t errorIfMissing) {
    constexpr std::int32_t futaContext = 350;
    if (!item.IsValid()) {
        ErrorHandler(errorIfMissing, {HERE}, futaContext, 0, 0, LogAndShowError);
        return FutaNotChosen;
    }
    if (item.GetFUTA_Credit()) return FutaStatus::FutaWithCredit;
    return defaults.subjectToFUTA ? FutaStatus::FutaFullRate : FutaStatus::FutaNotPaid;
}

PaneEdit SaveFutaCredit(CCPayItem& item, bool credit) {
    if (!item.IsValid() || (item.GetFUTA_Credit() != 0) == credit) return PaneEdit::Saved;
    return ChangePayItem(item, [&] { return RewriteFUTA(credit); });
}

// --- tax tracking

// The earned income credit is an advance on federal withholding, so it is computed on the same wages.
void CopyWithholdingToCredit(CTaxabilityList& list) {
    std::optional<std::int32_t> withholding;
    for (std::int32_t i = 0; i < list.GetNumVisibleItems(); ++i) {
        const std::int16_t special = list.GetItem(i).item.GetSpecial();
        if (special == FederalWithholding) withholding = i;
        if (special == AdvanceEarnedIncomeCredit && Log::Check(withholding.has_value(), "posFWH != -1"))
            list.SetAffectsTax(i, list.GetAffectsTax(*withholding));
    }
}

bool IsStoredFor(const CTaxabilityList& list, const CCPayItem& item) {
    for (std::int32_t i = 0; i < list.GetNumVisibleItems(); ++i) {
        if ((list.GetAffectsTax(i) != 0) != item.AffectsTax(list.GetItem(i).item.GetRecNum())) return false;
    }
    return true;
}

PaneEdit SaveTracking(const CVfyTaxTrack& edited) {
    CCPayItem item(edited.GetRecNum());
    const bool retracked = edited.changed && edited.tracking != item.GetW2Tracking();
    if (item.IsValid() && !retracked && IsStoredFor(edited.taxability, item)) return PaneEdit::Saved;
    return ChangePayItem(item, [&] {
        if (retracked) {
            item.SetW2Tracking(static_cast<std::int16_t>(edited.tracking));
            item.FixDiskRecord(0);
        }
        return edited.taxability.StoreFor(item);
    });
}

} // namespace

// --- the order

void CWizPayDiag::SetPrevNextAndHapID(std::int16_t pane, std::int16_t& prev, std::int16_t& next, std::string&) {
    if (m_verifyTaxOnly) {
        if (pane == VerifyPane) {
            prev = TaxOnlyWelcomePane;
            next = OutcomePane;
        }
        if (pane == FinalPane && m_directVerify) prev = NoPreviousPane;
        return;
    }
    for (std::size_t i = 1; i + 1 < std::size(fullOrder); ++i) {
        if (fullOrder[i] != pane) continue;
        prev = fullOrder[i - 1];
        next = fullOrder[i + 1];
    }
}

bool CWizPayDiag::OnNext(std::int16_t pane, std::int16_t& next) {
    // A derived wizard may have rules for the pane that takes the place of a skipped one.
    const auto evaluateAgain = [&](std::int16_t from, std::int16_t to) { return OnNext(from, next = to); };
    const ReadWatch readsBefore;
    if (next == MergePane) {
        if (pane != MergePane) m_mergePos = 0;
        if (!HasMergeTarget() || !MergeInit()) return CheckReads(readsBefore) && evaluateAgain(pane, RatesPane);
    }
    if (next == QuarterlyRatesPane && m_quarterlyRates.empty()) return evaluateAgain(pane, OtherTaxPane);
    std::int16_t target = next;
    if (target == OtherTaxPane && !EnterOtherTaxes()) target = FutaPane;
    if (target == TrackingPane) {
        InitTaxTrack();
        if (!ShowTaxTrackItem(0)) target = CompanyIDsPane;
    }

    if (!CheckReads(readsBefore) || !LeavePane(pane, target)) return false;

    const ReadWatch readsAfter;
    if (target == RatesPane) InitTaxRates();
    if (target == CompanyIDsPane) InitCompanyIDs();
    if (!CheckReads(readsAfter)) return false;
    if (target == RatesPane && m_rates.empty() && !m_quarterlyRates.empty())
        return evaluateAgain(QuarterlyRatesPane, QuarterlyRatesPane);
    next = target;
    return true;
}

void CWizPayDiag::OnPrev(std::int16_t pane, std::int16_t& prev) {
    CVfyWizBase::OnPrev(pane, prev);
    if (prev == RatesPane && m_rates.empty() && !m_quarterlyRates.empty()) return OnPrev(pane, prev = MergePane);
    if (prev == MergePane && (m_mergePos < 0 || !MergeInit())) prev = DatesPane;
    if (prev == QuarterlyRatesPane) {
        if (m_quarterlyRates.empty()) return OnPrev(pane, prev = RatesPane);
        InitTaxRates();
    }
    if (pane == MergePane && HasMergeTarget()) prev = MergePane;
}

// A pane that is shown once for each of several items changes `next`.
bool CWizPayDiag::LeavePane(std::int16_t pane, std::int16_t& next) {
    const auto saveAll = [this](auto save) {
        return std::ranges::all_of(m_employees, [&](const CEmpInfo& info) { return save(info, m_error); });
    };
    switch (pane) {
    case EmployeesPane: return LeaveEmployeesPane();
    case NamesPane: return saveAll(SaveNames);
    case TypesPane: return saveAll(SaveType) && Confirm(m_employeeTypesConfirmed, text::TypesRightQuestion);
    case StatesPane: return LeaveStatesPane();
    case DatesPane: return LeaveDatesPane();
    case MergePane:
        if (!LeaveMergePane()) return false;
        ++m_mergePos;
        if (HasMergeTarget() && MergeInit()) next = MergePane;
        return true;
    case RatesPane: return Confirm(m_ratesConfirmed, text::RatesRightQuestion);
    case OtherTaxPane:
        if (!LeaveOtherTaxPane()) return false;
        if (ShowNextOtherTax()) next = OtherTaxPane;
        return true;
    case FutaPane: return LeaveFutaPane();
    case TrackingPane: return LeaveTrackingPane();
    case TaxabilityPane:
        if (!LeaveTaxabilityPane()) return false;
        if (ShowTaxTrackItem(m_taxTrackPos + 1)) next = TrackingPane;
        return true;
    case CompanyIDsPane: return LeaveCompanyIDsPane();
    case VerifyPane: return VerifyAllAndWarn();
    case OutcomePane: next = OutcomeOf(m_problemMask); return true;
    default: return true;
    }
}

// Returns false past the last item.
bool CWizPayDiag::ShowTaxTrackItem(std::int32_t position) {
    m_taxTrackPos = static_cast<std::int16_t>(position);
    const CVfyTaxTrack* item = RowAt(m_taxTrackItems, position);
    if (item) m_taxTrack = *item;
    return item != nullptr;
}

// --- the panes

bool CWizPayDiag::LeaveEmployeesPane() {
    constexpr std::int32_t enterAmounts = 1;
    if (m_applyData->earlySignUp) return true;
    if (!Confirm(m_noPaychecksAnswered, text::EmployeeListCompleteQuestion)) return false;
    std::string names;
    for (const CEmpInfo& info : m_employees) {
        const CPayrollEmployee employee(info.recNum);
        if (!employee.IsValid() || employee.HasPayChecksThisYear()) continue;
        names += (names.empty() ? "\"" : ", \"") + employee.GetName().str() + "\"";
    }
    if (!names.empty() && FeaturePermissionAvailable(ProgramFeature::Employees, enterAmounts, true) &&
        TaxServiceIsPending() && Ask(Filled(text::NoPaychecksQuestion, names))) {
        DoSetupYTD();
    }
    return true;
}

bool CWizPayDiag::LeaveStatesPane() {
    for (const CEmpInfo& info : m_employees) {
        if (!IsStateExcluded(info.stateWorked) && !IsStateExcluded(info.stateLived)) continue;
        WarnMsgO({HERE}, textlist::Restrictions, Filled(text::EmployeeStateNotServed, info.name));
        return false;
    }
    if (!SaveEmpLiveWorkState() || (!m_statesConfirmed && !Ask(text::StatesRightQuestion))) return false;
    const ReadWatch reads;
    CompleteStateTaxes();
    OtherTaxInit();
    return CheckReads(reads);
}

bool CWizPayDiag::LeaveDatesPane() {
    constexpr std::int32_t hireColumn = 1, releaseColumn = 2;
    const auto lacksHireDate = [](const CEmpInfo& info) { return info.hireDate.IsZero(); };
    const auto lacksReleaseDate = [](const CEmpInfo& info) { return info.deceased && info.releaseDate.IsZero(); };
    return !WarnOfMissingDate(m_form, m_employees, hireColumn, text::EnterHireDate, lacksHireDate) &&
           !WarnOfMissingDate(m_form, m_employees, releaseColumn, text::EnterReleaseDate, lacksReleaseDate);
}

void CWizPayDiag::ShowStoredFutaStatus() {
    EmpTemplate defaults;
    GetPreferences()->CopyFromEmpTemplate(defaults);
    const CCPayItem item = CCPayItem().FindSpecialPayItem(FederalUnemployment);
    m_applyData->futaCredit = StoredFutaStatus(item, defaults, futaItemMissingOnOpening);
    for (const std::int16_t choice :
         {form::Checkup::FutaFullRate, form::Checkup::FutaWithCredit, form::Checkup::FutaNotPaid})
        ObjRefresh({m_form, choice});
}

bool CWizPayDiag::LeaveFutaPane() {
    const ReadWatch reads;
    PrefsTag* preferences = PrefGetPrefHandle();
    EmpTemplate defaults;
    if (preferences) preferences->CopyFromEmpTemplate(defaults);
    CCPayItem item;
    item.FindSpecialPayItem(FederalUnemployment);
    if (!preferences || reads.Failed()) {
        WarnMsgO({HERE}, text::PayrollDataNotRead);
        return false;
    }
    const FutaStatus stored = StoredFutaStatus(item, defaults, futaItemMissingOnNext);
    const std::int16_t chosen = m_applyData->futaCredit;
    if (chosen == FutaNotChosen) {
        WarnMsgO({HERE}, text::ChooseFutaStatus);
        return false;
    }
    if (chosen == FutaStatus::FutaFullRate && !Ask(text::FullFutaRateQuestion, DefaultYes, text::ServiceCaption))
        return false;
    const bool pays = chosen != FutaStatus::FutaNotPaid;
    const bool resumes = pays && !defaults.subjectToFUTA; // the item keeps its credit while nobody pays the tax
    if (chosen == stored && !resumes && !m_futaChangeUnfinished) return true;
    const bool subjectsAll = chosen == FutaStatus::FutaFullRate || resumes;
    if (!Ask(subjectsAll ? text::AllSubjectToFutaQuestion : text::ChangeFutaQuestion)) return false;

    m_futaChangeUnfinished = true;
    if (pays && SaveFutaCredit(item, chosen == FutaStatus::FutaWithCredit) == PaneEdit::Failed) return false;
    defaults.subjectToFUTA = pays;
    preferences->CopyToEmpTemplate(defaults);
    if (!PrefsWriteAll(PrefGroupCompany)) {
        WarnOfFailedEdit();
        return false;
    }
    const bool changesEmployees = pays || Ask(text::ExemptAllFromFutaQuestion, DefaultYes, text::ServiceCaption);
    m_futaChangeUnfinished = changesEmployees && !ChangeAllEmpSubjectToFUTA(pays);
    return !m_futaChangeUnfinished;
}

bool CWizPayDiag::LeaveTrackingPane() {
    constexpr W2TrackingTypeType typesOfTaxes[] = {localTaxTracking, otherTaxTracking, localTaxCompanyTracking};
    CVfyTaxTrack& item = m_taxTrack;
    if (item.changed) return true;
    if (std::ranges::count(typesOfTaxes, item.tracking) != 0) {
        WarnMsgWithHelpO({HERE}, text::TrackingTypeNotUsable, "HAP_BROKEN_LINK");
        return false;
    }
    item.changed = item.tracking != noTracking || item.itemType != AdditionItem || Ask(text::NoTrackingQuestion);
    return item.changed;
}

bool CWizPayDiag::LeaveTaxabilityPane() {
    if (!m_taxTrack.CheckTaxDependency()) return false;
    CopyWithholdingToCredit(m_taxTrack.taxability);
    if (SaveTracking(m_taxTrack) == PaneEdit::Failed) return false;
    if (CVfyTaxTrack* item = RowAt(m_taxTrackItems, m_taxTrackPos); item && m_taxTrack.changed) *item = m_taxTrack;
    return true;
}

bool CWizPayDiag::LeaveCompanyIDsPane() {
    std::string invalid;
    for (const CompanyIDSlot& slot : m_companyIDs) {
        if (!IsStringBlank(slot.stateId) && !IsValidStateIDFormat(slot.stateId))
            invalid += " \"" + std::string(slot.stateId) + "\"";
    }
    if (!invalid.empty()) {
        WarnMsgO({HERE}, textlist::Service, Filled(text::StateIDsNotValid, invalid));
        return false;
    }
    for (const CompanyIDSlot& slot : m_companyIDs) {
        if (!IsStringBlank(slot.stateId)) continue;
        if (Ask(Filled(text::StateIDBlankQuestion, slot.item.GetName().str()), DefaultYes)) continue;
        WarnMsgO({HERE}, text::EnterStateID);
        return false;
    }
    return Confirm(m_companyIDsConfirmed, text::StateIDsRightQuestion);
}
