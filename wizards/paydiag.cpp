#include "wizards/paydiag.h"

#include "host/companysettings/prefs.h"
#include "host/corekit/check.h"
#include "host/dialogkit/messages.h"
#include "host/dialogkit/table.h"
#include "host/dialogkit/waiting.h"
#include "host/filingbridge/payrolllock.h"
#include "host/hostbase/locks.h"
#include "host/hostbase/texts.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/wageassets/resources.h"
#include "host/wagecalc/w2tracktypes.h"
#include "host/windows/screen.h"
#include "resources/forms.h"
#include "resources/texts/service.h"
#include "service/putils.h"
#include "updates/payrollsetuplauncher.h"
#include "wizards/applywizarddata.h"
#include "wizards/empamounts.h"
#include "wizards/paneedits.h"
#include "wizards/verifstate.h"
#include "wizards/wizardguards.h"

namespace checkup = form::Checkup;

namespace {

struct Color {
    std::int32_t red, green, blue;
    std::int16_t mode;
};

constexpr Color stepColors[] = {
    {0, 0, 0xFFFF, 1},           {0, 0, 0, 1}, {0x8000, 0x8000, 0x8000, 1}, {0xF9F9, 0xECEC, 0xCECE, 0},
    {0xC0C0, 0xC0C0, 0xC0C0, 0},
};

bool MayRunPayroll() { return ApproveLaunchFeature(ProgramFeature::Payroll, 0, true).ApproveAll().Succeeded(); }

// A tax that both sides pay has one state ID, which is listed with the company's item.
bool NeedsCompanyID(const CCPayItem& item) {
    const std::int16_t type = item.GetPayItemType();
    if (!item.IsTax() || type == FederalTaxItem) return false;
    const bool shared = type == StateDisabilityItem || type == StateUnemploymentItem;
    return !shared || item.GetState() == 0 || !item.GetIsEmployeeRec() ||
           !CCPayItem().FindStatePayItem(type, item.GetState(), CCPayItem::CompanyPaid).IsValid();
}

void WarnOfEmployees(TextId warning, const std::vector<std::string>& names) {
    if (names.empty()) return;
    std::string list;
    for (const std::string& name : names) list += (list.empty() ? "" : ", ") + name;
    WarnMsgO({HERE}, textlist::Service, Util::FormatText(ResourceText(warning).c_str(), list));
}

} // namespace

std::uint8_t DoPayrollDiagnostic(std::uint8_t directVerify) {
    CWizPayDiag wizard;
    ASingleUserOnlyFeature singleUser;
    if (!singleUser.AcquireLock(SingleUserFeature::PayrollCheckup) || !MayRunPayroll()) return 0;
    const RemindersOff reminders;
    SetMultiUserMode(0);
    if (!wizard.PayDiagInit()) return 0;
    wizard.SetVerifyTaxOnly(true);
    wizard.SetDirectVerify(directVerify != 0);

    VXPLock lock;
    if (!lock.LockFeature(nullptr, true)) return 0;
    const WizardResources resources;
    if (resources && wizard.BuildTrackingPickList() && wizard.EmployeeInit(false, nullptr, nullptr, false))
        Wizard(GetVXPInstance(), checkup::Id, 0, &wizard, wizard.Fields());
    return 0;
}

std::uint8_t DoOptionalVerif(std::uint8_t) {
    if (!MayRunPayroll()) return 0;
    DoPayrollSetup("optverif", false);
    return 1;
}

// --- life cycle

// Owns an icon, a font and colors for the sign-up wizard's list of steps. Nothing draws with them: the list is plain
// text.
class CWizPayDiag::StepListStyle {
public:
    StepListStyle() {
        for (const Color& color : stepColors)
            m_colors.push_back(CreateKolvaColor(color.red, color.green, color.blue, color.mode));
    }
    ~StepListStyle() {
        DestroyIcon(m_icon);
        DeleteObject(static_cast<Picture>(m_font));
        for (const std::int16_t color : m_colors) DestroyKolvaColor(color);
    }
    StepListStyle(const StepListStyle&) = delete;
    StepListStyle& operator=(const StepListStyle&) = delete;

private:
    static constexpr std::int32_t fontHeight = -8, boldWeight = 700, doneIcon = 1053;

    Picture m_icon = LoadImageA(GetVXPInstance(), doneIcon);
    Font m_font = GDrawCreateFont(fontHeight, boldWeight, GetDefFontName());
    std::vector<std::int16_t> m_colors;
};

CWizPayDiag::CWizPayDiag()
    : m_adjustmentMemo(text::CheckupAdjustmentMemo.entry), m_stepListStyle(std::make_shared<StepListStyle>()) {
    constexpr std::int32_t employerIDSize = 17;
    CopyText(m_federalEmployerID, employerIDSize, GetPreferences()->GetEmpID());
    SetToday(GetSystemDate());
}

bool CWizPayDiag::PayDiagInit() {
    m_applyData.emplace();
    const PrefsTag& company = *GetPreferences();
    const Util::TString legalName = company.GetLegalName();
    CopyText(m_applyData->legalName, sizeof m_applyData->legalName,
             legalName.IsEmpty() ? company.GetCompanyName() : legalName);
    CTaxTable* const table = VerifState::s_pTaxTable = CTaxTable::GetTaxTable();
    if (table) table->cc_setgiven(TaxBaseProxy::TaxDate, GetToday().AsTaxDate());
    return table != nullptr;
}

void CWizPayDiag::PayDiagDestroy() { m_applyData.reset(); }

bool CWizPayDiag::BuildTrackingPickList() {
    m_trackingPickList = CW2TrackTypeList().BuildW2TrackingPickList(CW2TrackTypeList::anyItemType, false);
    return m_trackingPickList != nullptr;
}

std::int32_t CWizPayDiag::SetWizStartMode(CheckupStartMode mode) {
    m_startMode = mode;
    return 0;
}

WizardFields CWizPayDiag::Fields() {
    using Field = WizardField;
    static_assert(offsetof(applyWizardData, futaCredit) % alignof(std::int16_t) == 0); // the record is packed
    std::int16_t* const futaStatus = &m_applyData->futaCredit;
    return {
        {checkup::MergeTable, Field::Table, TableProc(MergeTableProc)},
        {checkup::TaxabilityTable, Field::Table, TableProc(TaxabilityTableProc)},
        {checkup::ItemType, Field::Plain, &m_taxTrack.itemType},
        {checkup::TrackingType, Field::PickList, &m_taxTrack.tracking,
         static_cast<const PickListTag*>(m_trackingPickList.get())},
        {checkup::KeepTaxes, Field::CheckBox, &m_taxTrack.changed},
        {checkup::RatesTable, Field::Table, TableProc(TaxRateTableProc)},
        {checkup::QuarterlyRatesTable, Field::Table, TableProc(QuarterlyRateTableProc)},
        {checkup::FutaFullRate, Field::Radio, futaStatus},
        {checkup::FutaWithCredit, Field::Radio, futaStatus},
        {checkup::FutaNotPaid, Field::Radio, futaStatus},
        {checkup::RatesConfirmed, Field::CheckBox, &m_ratesConfirmed},
        {checkup::CompanyIDsTable, Field::Table, TableProc(CompanyIDTableProc)},
        {checkup::FederalEmployerID, Field::Edit, m_federalEmployerID, sizeof m_federalEmployerID},
        {checkup::EmployeeTable, Field::Table, TableProc(EmpListTableProc)},
        {checkup::NamesTable, Field::Table, TableProc(EmpNamesTableProc)},
        {checkup::StatesTable, Field::Table, TableProc(EmpStatesTableProc)},
        {checkup::DatesTable, Field::Table, TableProc(EmpDatesTableProc)},
        {checkup::TypesTable, Field::Table, TableProc(EmpTypeTableProc)},
        {checkup::OtherTaxTable, Field::Table, TableProc(OtherTaxEmpTableProc)},
        {checkup::StatesConfirmed, Field::CheckBox, &m_statesConfirmed},
    };
}

// --- the frame's calls

std::int16_t CWizPayDiag::GetFirstPane(std::int16_t) {
    if (!m_verifyTaxOnly) return checkup::WelcomePane;
    if (m_directVerify) return checkup::FinalPane;
    return checkup::TaxOnlyWelcomePane;
}

void CWizPayDiag::OnButtonClick(FormMgrTag* form, std::int16_t pane, std::int16_t button) {
    CVfyWizBase::OnButtonClick(form, pane, button);
    if (button == checkup::Review) m_reviewed = true;
}

// The problem mask covers only the taxes that could be computed, so the user is told of the others here.
bool CWizPayDiag::VerifyAllAndWarn() {
    const ReadWatch reads;
    const bool completed = VerifyEmpTrans(GetToday(), true, allEmployees, true);
    if (!CheckReads(reads) || !completed) return false;
    const LeftOver left = GetLeftOver();
    if (!left.notChecked.empty() || !left.notCorrected.empty()) WarnMsgO({HERE}, text::CheckupIncomplete);
    WarnOfEmployees(text::SetupUnclear, left.setupUnclear);
    WarnOfEmployees(text::RefundRateUnclear, left.rateUnclear);
    std::set<std::string> withWrongWageBases;
    for (const WageBaseDifference& one : GetUnbookedWageBases()) withWrongWageBases.insert(one.employee);
    WarnOfEmployees(text::WageBasesNotCorrected, {withWrongWageBases.begin(), withWrongWageBases.end()});
    return true;
}

bool CWizPayDiag::OnFinish(std::int16_t pane) {
    const bool finished = CVfyWizBase::OnFinish(pane);
    if (pane != checkup::FinalPane) return finished;
    const bool completed = VerifyAllAndWarn();
    if (m_wageBaseAdjustments > 0) WarnMsgO({HERE}, text::WageBasesCorrected);
    return completed;
}

bool CWizPayDiag::ShouldEnableFinishBtn(std::int16_t pane) { return pane == checkup::FinalPane; }

bool CWizPayDiag::ShouldEnableLeaveBtn(std::int16_t pane) { return pane == checkup::TaxOnlyWelcomePane; }

bool CWizPayDiag::GetHasCustomFinishBtnTitle(std::int16_t pane, std::string& title, std::int16_t& width) {
    constexpr std::int32_t formUnits = 88;
    if (pane != checkup::FinalPane) return false;
    title = ResourceText(text::RunCheckup).str();
    width = static_cast<std::int16_t>(FormPosition2PixelH(formUnits, 1));
    return true;
}

bool CWizPayDiag::ShowInRatesSlide(const CCPayItem& item, bool&) {
    const CTaxTable* const table = VerifState::TaxTable();
    return item.GetPayItemType() == StateUnemploymentItem || (table && table->ShowsRate(item.GetTaxLaw()));
}

// --- the lists of the panes

void CWizPayDiag::InitTaxTrack() {
    m_taxTrackItems.clear();
    for (const CCPayItem& item : AllPayItems()) {
        const std::int16_t type = item.GetPayItemType();
        if (type == AdditionItem || type == DeductionItem || type == ContributionItem)
            m_taxTrackItems.emplace_back(item);
    }
}

void CWizPayDiag::InitCompanyIDs(bool onServiceOnly) {
    m_companyIDs.clear();
    for (const CCPayItem& item : AllPayItems()) {
        if (onServiceOnly && !item.GetOnPayrollService()) continue;
        if (!NeedsCompanyID(item) || !Log::Check(std::ssize(m_companyIDs) + 1 < MAX_COID, "m_coIDCount < MAX_COID"))
            continue;
        CompanyIDSlot& slot = m_companyIDs.emplace_back();
        slot.item = item;
        CopyText(slot.stateId, sizeof slot.stateId, item.GetStateID());
    }
}
