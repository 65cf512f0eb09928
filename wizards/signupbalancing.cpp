// The sign-up's fourth step. For each earlier quarter the user enters the federal amounts, then those of each state or
// local tax; the result panes follow.
#include "host/companysettings/prefs.h"
#include "resources/forms.h"
#include "resources/texts/diskspace.h"
#include "wizards/paneedits.h"
#include "wizards/signuphelpers.h"
#include "wizards/wizapply.h"

#include <algorithm>

using namespace form::SignUp;
using namespace SignUp;

namespace {

constexpr std::int32_t federal = BalancingData::federal;

enum DueChoice : std::int16_t { PaysWhenDue = 1, PaysFirst = 2 };

bool IsResultPane(std::int16_t pane) {
    constexpr std::int16_t panes[] = {FederalDifferencesPane, TaxDifferencesPane, FederalPaymentsPane, TaxPaymentsPane,
                                      FederalDuePane,         TaxDuePane,         PaymentsDuePane};
    return std::ranges::count(panes, pane) != 0;
}

// Leaves only the one amount that is filed for this tax.
void ShowFieldOf(FormMgrTag* form, const CCPayItem& tax) {
    ObjSetText({form, form::Checkup::PaneText}, tax.GetName().str());
    const bool byWages = tax.IsSelfAdjustingTax();
    if (!byWages) Hide(form, {WageBaseLabel, WageBaseEntry});
    if (byWages || !tax.GetIsEmployeeRec()) Hide(form, {TaxLabel, EmployeeTaxEntry});
    if (byWages || tax.GetIsEmployeeRec()) Hide(form, {CompanyTaxLabel, CompanyTaxEntry});
}

} // namespace

void CWizApply::AddBalancingFields(WizardFields& fields) {
    using Field = WizardField;
    fields.insert(
        fields.end(),
        {{ThirdQuarterTax, Field::Edit, &m_thirdQuarterTax},
         {FourthQuarterTax, Field::Edit, &m_fourthQuarterTax},
         {IncomeTaxEntry, Field::Edit, &m_entry[FederalLine::IncomeTax]},
         {SocialSecurityWagesEntry, Field::Edit, &m_entry[FederalLine::SocialSecurityWages]},
         {TipsEntry, Field::Edit, &m_entry[FederalLine::SocialSecurityTips]},
         {MedicareWagesEntry, Field::Edit, &m_entry[FederalLine::MedicareWages]},
         {CreditEntry, Field::Edit, &m_entry[FederalLine::AdvanceCredit]},
         {WageBaseEntry, Field::Edit, &m_entry[TaxLine::WageBase]},
         {EmployeeTaxEntry, Field::Edit, &m_entry[TaxLine::EmployeePaid]},
         {CompanyTaxEntry, Field::Edit, &m_entry[TaxLine::CompanyPaid]},
         {PayMyself, Field::Radio, &m_dueChoice},
         {PayFirst, Field::Radio, &m_dueChoice},
         {ServicePays, Field::Radio, &m_dueChoice}});
}

// --- showing a pane

void CWizApply::PrepareBalancingPane(FormMgrTag* form, std::int16_t pane) {
    if (!m_balancing) return;
    if (pane == LastYearPane) PrepareLastYearPane(form);
    if (pane == FederalAmountsPane || pane == TaxAmountsPane) PrepareEntryPane(form);
    if (IsResultPane(pane)) PrepareResultPane(form, pane);
    if (pane == QuartersMatchPane) m_firstWorkingPane = SendPane;
}

void CWizApply::PrepareLastYearPane(FormMgrTag* form) {
    const std::string lastYear = std::to_string(GetToday().GetYear() - 1);
    for (const std::int16_t label : {ThirdQuarterLabel, ThirdQuarterNote, FourthQuarterLabel, FourthQuarterNote})
        InsertStrings(form, label, lastYear);
    m_thirdQuarterTax = BalFromCents(BalToCents(GetPreferences()->GetTaxAmtLiabQ3()));
    m_fourthQuarterTax = BalFromCents(BalToCents(GetPreferences()->GetTaxAmtLiabQ4()));
    ObjRefresh({form, ThirdQuarterTax});
    ObjRefresh({form, FourthQuarterTax});
}

void CWizApply::PrepareEntryPane(FormMgrTag* form) {
    const BalancingData::Amounts* const amounts = m_balancing->Find(m_quarter, m_tax);
    m_entry = amounts ? amounts->entered : BalancingData::Lines();
    for (const std::int16_t field : {IncomeTaxEntry, SocialSecurityWagesEntry, TipsEntry, MedicareWagesEntry,
                                     CreditEntry, WageBaseEntry, EmployeeTaxEntry, CompanyTaxEntry})
        ObjRefresh({form, field});
    const ObjectPlace title(form, PaneTitleObject);
    ObjSetText(title, Util::FormatText("%s %d", ObjText(title), m_quarter + 1));
    if (m_tax != federal) {
        ObjSetColor({form, WageBaseLabel}, m_red.Number());
        ObjSetColor({form, TaxLabel}, m_darkRed.Number());
        return ShowFieldOf(form, CCPayItem(m_balancing->GetTaxes()[m_tax].item));
    }
    const DateType32 lastDay = QuarterToDate(DateToQuarter(BeginningOfYear(GetToday())) + m_quarter, LastDayOfPeriod);
    ObjSetText({form, Text3}, DateToString(lastDay, FourDigitYear).str());
}

void CWizApply::PrepareResultPane(FormMgrTag* form, std::int16_t pane) {
    if (pane == PaymentsDuePane && !m_balancing->GetTotalDue().amount.IsNonZero()) {
        m_dueChoice = PaysWhenDue;
        m_choseToPay = false;
    }
    m_slides->SetUpSlide(form, pane);
    // The log is offered only after these two panes, which also end the walk before any other is shown.
    if (pane == FederalDifferencesPane) GenerateBalancingLog(form, FederalSection);
    if (pane == TaxDifferencesPane) GenerateBalancingLog(form, StateSection);
}

// --- the panes on which amounts are entered

void CWizApply::TakeEntries() { m_balancing->Enter(m_quarter, m_tax, m_entry); }

std::int16_t CWizApply::EntryPane() const { return m_tax == federal ? FederalAmountsPane : TaxAmountsPane; }

// Past the last one, m_quarter is the number of earlier quarters.
std::int16_t CWizApply::NextEntryPane() {
    do {
        ++m_tax;
    } while (m_balancing->GetTaxes().Has(m_tax) && !m_balancing->IsAskedFor(m_tax));
    if (m_balancing->GetTaxes().Has(m_tax)) return EntryPane();
    m_tax = federal;
    return ++m_quarter < PriorQuarters() ? EntryPane() : ComparePane;
}

std::int16_t CWizApply::PreviousEntryPane() {
    if (m_tax == federal) {
        if (m_quarter == 0) return GetPreferences()->GetBIsEarlySignUp() ? FiledAmountsPane : LastYearPane;
        --m_quarter;
        m_tax = m_balancing->GetTaxes().GetCount();
    }
    do {
        --m_tax;
    } while (m_tax != federal && !m_balancing->IsAskedFor(m_tax));
    return EntryPane();
}

// --- Next and Back

bool CWizApply::LeaveBalancingPane(std::int16_t pane, std::int16_t& next) {
    if (pane == BalancingPane) StartBalancing();
    const std::int16_t firstEntryPane = PriorQuarters() > 0 ? FederalAmountsPane : ComparePane;
    if (pane == BalancingPane && PriorQuarters() == 0) next = FiledAmountsPane;
    if (pane == FiledAmountsPane) next = GetPreferences()->GetBIsEarlySignUp() ? firstEntryPane : LastYearPane;
    if (!m_balancing) return true;
    switch (pane) {
    case LastYearPane: next = firstEntryPane; return LeaveLastYearPane();
    case FederalAmountsPane:
    case TaxAmountsPane:
        TakeEntries();
        next = NextEntryPane();
        return true;
    case DifferencesFoundPane: return m_logViewed || Refuse(text::LookAtDetailsFirst);
    default: break;
    }
    if ((pane == ComparePane && !LeaveComparePane()) || (pane == PaymentsDuePane && !LeaveDuePane())) return false;
    return (pane != ComparePane && !IsResultPane(pane)) || GoToNextResult(pane, next);
}

// A tax that could not be read would look like one that matches, or that is not due.
bool CWizApply::GoToNextResult(std::int16_t pane, std::int16_t& next) {
    const BalancingSlides before = *m_slides;
    const ReadWatch reads;
    const std::int16_t found = m_slides->GetNextBalancingResultSlide(pane);
    if (CheckReads(reads)) {
        next = found;
        return true;
    }
    m_slides.emplace(before);
    return false;
}

// The new data loads what the old data has stored. Amounts that could not be stored are kept for the wizard's end.
void CWizApply::StartBalancing() {
    const bool stored = !m_balancing || m_balancing->Store();
    auto fresh = std::make_unique<BalancingData>(GetToday(), false);
    if (!stored) fresh->TakeEntriesOf(*m_balancing);
    m_slides.reset();
    m_balancing = std::move(fresh);
    m_slides.emplace(*m_balancing);
    m_quarter = 0;
    m_tax = federal;
}

bool CWizApply::LeaveLastYearPane() {
    if (m_thirdQuarterTax.IsEmpty() || m_fourthQuarterTax.IsEmpty()) return Refuse(text::EnterBothLiabilities);
    BalStore(m_thirdQuarterTax, m_applyData->thirdQuarterLiability);
    BalStore(m_fourthQuarterTax, m_applyData->fourthQuarterLiability);
    PrefsTag& company = *GetPreferences();
    if (m_thirdQuarterTax == company.GetTaxAmtLiabQ3() && m_fourthQuarterTax == company.GetTaxAmtLiabQ4()) return true;
    if (!CheckSaved(GetPPayrollDynPrefs()->SetWendraSendCompanyInfo(1))) return false;
    company.SetTaxAmtLiabQ3(m_thirdQuarterTax);
    company.SetTaxAmtLiabQ4(m_fourthQuarterTax);
    return WritePreferences();
}

bool CWizApply::LeaveComparePane() {
    m_log.clear(); // of an earlier comparison
    m_logViewed = false;
    return m_balancing->GetVXTxData() || Refuse(text::AmountsNotCompared);
}

bool CWizApply::LeaveDuePane() {
    if (m_dueChoice == PaysFirst) {
        m_choseToPay = true;
        return Refuse(text::PayAmountFirst);
    }
    if (m_dueChoice != PaysWhenDue) return Refuse(text::ChooseAnOption);
    return !m_choseToPay || Ask(text::ChangePaymentChoiceQuestion, DefaultNo, text::TaxPaymentsCaption);
}

void CWizApply::GoBackInBalancing(std::int16_t pane, std::int16_t& prev) {
    if (!m_balancing) return;
    const bool isEntryPane = pane == FederalAmountsPane || pane == TaxAmountsPane;
    if (isEntryPane) TakeEntries();
    if (isEntryPane || pane == ComparePane) prev = PreviousEntryPane();
    if (pane == QuartersMatchPane) m_firstWorkingPane = BalancingPane; // the amounts can be changed again
    if (IsResultPane(pane) || pane == QuartersMatchPane || pane == DifferencesFoundPane)
        prev = m_slides->GetPrevBalancingResultSlide(pane);
}
