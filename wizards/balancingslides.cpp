#include "wizards/balancingslides.h"

#include "host/corekit/log.h"
#include "host/dialogkit/objects.h"
#include "host/dialogkit/wizard.h"
#include "host/hostbase/errors.h"
#include "host/hostbase/money.h"
#include "host/ledgerentries/payitem.h"
#include "host/wageassets/resources.h"
#include "resources/forms.h"
#include "resources/texts/service.h"
#include "wizards/balancingdata.h"
#include "wizards/signuphelpers.h"

#include <initializer_list>

namespace {

using namespace form::SignUp;
using SignUp::Hide;

constexpr std::int32_t federal = BalancingData::federal;

// Stations between the groups of panes; they are never shown.
constexpr std::int16_t afterDifferences = 19998, afterPayments = 19969, afterDues = 19999;
constexpr std::int16_t unknownPane = 0;

void ReportUnknownPane(Log::Place place = {}) {
    constexpr std::int32_t error = 1798, detail = 10000;
    ErrorHandler(error, place, detail, 0, /*abortKind=*/1, LogAndShowError);
}

bool IsWorthShowing(const BalancingData::Due& due) { return due.amount.IsNonZero() || due.overpaid; }

void ShowMoney(FormMgrTag* form, std::int16_t object, BalType amount) {
    ObjSetText({form, object}, Money2Str(amount).str());
}

std::string NameOf(const BalancingData& data, std::int32_t tax) {
    return data.GetTaxes().Has(tax) ? std::string(CCPayItem(data.GetTaxes()[tax].item).GetName().c_str()) : "";
}

// A line of the balancing data, and the objects that show it.
struct Row {
    std::int16_t line, label, entered, computed, difference;
};

void ShowDifferences(FormMgrTag* form, const BalancingData& data, std::int32_t tax, std::initializer_list<Row> rows) {
    ObjSetText({form, Text3}, ResourceText(text::AmountsDiffer).str());
    if (tax != federal) ObjSetText({form, Text23}, NameOf(data, tax));
    for (const Row& row : rows) {
        const BalancingData::Comparison sums = data.Compare(tax, row.line);
        ShowMoney(form, row.entered, sums.entered);
        ShowMoney(form, row.computed, sums.computed);
        ShowMoney(form, row.difference, sums.Difference());
        if (!sums.Differs()) Hide(form, {row.label, row.entered, row.computed, row.difference});
    }
}

void ShowFederalDue(FormMgrTag* form, const BalancingData& data) {
    const BalancingData::Due taxes = data.GetFederalDue(), futa = data.GetFutaDue();
    ShowMoney(form, Text3, taxes.amount);
    ShowMoney(form, Text4, futa.amount);
    if (!taxes.amount.IsNonZero() && !futa.amount.IsNonZero()) Hide(form, {Text3, Text4, Text7, Text9, Text10});
    if (!taxes.overpaid && !futa.overpaid) Hide(form, {Text5});
}

void ShowTaxDue(FormMgrTag* form, const BalancingData& data, std::int32_t tax) {
    const BalancingData::Due due = data.GetTaxDue(tax);
    for (const std::int16_t object : {Text3, Text5}) ObjSetText({form, object}, NameOf(data, tax));
    ShowMoney(form, Text4, due.amount);
    if (!due.amount.IsNonZero()) Hide(form, {Text7, Text3, Text4});
    if (!due.overpaid) Hide(form, {Text5});
}

void ShowTotalDue(FormMgrTag* form, const BalancingData::Due& total) {
    Hide(form, {ServicePays});
    ShowMoney(form, Text5, total.amount);
    if (!total.amount.IsNonZero()) {
        ObjClick({form, PayMyself}); // the pane needs a choice, but has none to offer
        ObjSetText({form, PaneTitleObject}, ResourceText(text::NoPaymentsDue).str());
        Hide(form, {Text3, Text4, Text5, Text7, PayMyself, PayFirst});
        const Rect first = ObjBounds({form, Text3});
        ObjMove({form, Text9}, first.left, first.top);
    }
    if (!total.overpaid) Hide(form, {Text9});
}

} // namespace

bool BalancingSlides::ShouldBeDisplayed(std::int16_t pane) const {
    switch (pane) {
    case QuartersMatchPane:
    case DifferencesFoundPane:
    case ComparePane: return true;
    case FederalDifferencesPane: return !m_data.IsBalanced(federal);
    // A tax whose amounts cannot be entered would always differ, and bar the send for good.
    case TaxDifferencesPane: return m_data.IsAskedFor(m_tax) && !m_data.IsBalanced(m_tax);
    case FederalPaymentsPane: return m_data.Compare(federal, FederalLine::Payments).Differs();
    case TaxPaymentsPane: return m_data.IsAskedFor(m_tax) && m_data.Compare(m_tax, TaxLine::Payments).Differs();
    case FederalDuePane: return IsWorthShowing(m_data.GetFederalDue()) || IsWorthShowing(m_data.GetFutaDue());
    case TaxDuePane: return IsWorthShowing(m_data.GetTaxDue(m_tax));
    case PaymentsDuePane: return IsWorthShowing(m_data.GetTotalDue());
    case afterDifferences:
    case afterPayments:
    case afterDues: return false;
    default: ReportUnknownPane(); return false;
    }
}

std::int16_t BalancingSlides::GoToTax(std::int32_t tax, std::int16_t ofTax, std::int16_t otherwise) {
    if (!m_data.GetTaxes().Has(tax)) return otherwise;
    m_tax = tax;
    return ofTax;
}

std::int16_t BalancingSlides::After(std::int16_t pane) {
    switch (pane) {
    case ComparePane: return FederalDifferencesPane;
    case FederalDifferencesPane: return GoToTax(0, TaxDifferencesPane, afterDifferences);
    case TaxDifferencesPane: return GoToTax(m_tax + 1, pane, afterDifferences);
    case afterDifferences: return m_showSlides ? FederalPaymentsPane : DifferencesFoundPane;
    case FederalPaymentsPane: return GoToTax(0, TaxPaymentsPane, afterPayments);
    case TaxPaymentsPane: return GoToTax(m_tax + 1, pane, afterPayments);
    case afterPayments: return FederalDuePane;
    case FederalDuePane: return GoToTax(0, TaxDuePane, afterDues);
    case TaxDuePane: return GoToTax(m_tax + 1, pane, PaymentsDuePane);
    case PaymentsDuePane: return afterDues;
    case afterDues: return m_showSlides ? QuartersMatchPane : DifferencesFoundPane;
    default: return unknownPane;
    }
}

std::int16_t BalancingSlides::Before(std::int16_t pane) {
    const std::int32_t lastTax = m_data.GetTaxes().GetCount() - 1;
    switch (pane) {
    case QuartersMatchPane: return afterDues;
    case afterDues: return PaymentsDuePane;
    case PaymentsDuePane: return GoToTax(lastTax, TaxDuePane, FederalDuePane);
    case TaxDuePane: return GoToTax(m_tax - 1, pane, FederalDuePane);
    case FederalDuePane: return afterPayments;
    case afterPayments: return GoToTax(lastTax, TaxPaymentsPane, FederalPaymentsPane);
    case TaxPaymentsPane: return GoToTax(m_tax - 1, pane, FederalPaymentsPane);
    case FederalPaymentsPane:
    case DifferencesFoundPane: return afterDifferences;
    case afterDifferences: return GoToTax(lastTax, TaxDifferencesPane, FederalDifferencesPane);
    case TaxDifferencesPane: return GoToTax(m_tax - 1, pane, FederalDifferencesPane);
    case FederalDifferencesPane: return ComparePane;
    default: return unknownPane;
    }
}

std::int16_t BalancingSlides::Walk(std::int16_t pane, std::int16_t (BalancingSlides::*step)(std::int16_t)) {
    do {
        const std::int16_t neighbour = (this->*step)(pane);
        if (neighbour == unknownPane) {
            ReportUnknownPane();
            return pane;
        }
        pane = neighbour;
    } while (!ShouldBeDisplayed(pane));
    if (pane == FederalDifferencesPane || pane == TaxDifferencesPane) m_showSlides = false;
    return pane;
}

std::int16_t BalancingSlides::GetNextBalancingResultSlide(std::int16_t pane) {
    if (pane == ComparePane) m_showSlides = true;
    return Walk(pane, &BalancingSlides::After);
}

std::int16_t BalancingSlides::GetPrevBalancingResultSlide(std::int16_t pane) {
    return Walk(pane, &BalancingSlides::Before);
}

void BalancingSlides::SetUpSlide(FormMgrTag* form, std::int16_t pane) const {
    switch (pane) {
    case FederalDifferencesPane:
        return ShowDifferences(
            form, m_data, federal,
            {{FederalLine::IncomeTax, IncomeTaxLabel, Text4, Text13, Difference1},
             {FederalLine::SocialSecurityWages, SocialSecurityWagesLabel, Text5, Text14, Difference2},
             {FederalLine::SocialSecurityTips, SocialSecurityTipsLabel, Text21, Text22, Difference3},
             {FederalLine::MedicareWages, MedicareWagesLabel, Text9, Text16, Difference4},
             {FederalLine::AdvanceCredit, AdvanceCreditLabel, Text11, Text18, Difference5}});
    case TaxDifferencesPane:
        return ShowDifferences(form, m_data, m_tax,
                               {{TaxLine::WageBase, WageBaseLabel, Text5, Text14, Difference1},
                                {TaxLine::EmployeePaid, TaxLabel, Text7, Text15, Difference2}});
    case FederalPaymentsPane:
        return ShowDifferences(
            form, m_data, federal, {{FederalLine::Payments, PaymentsLabel, Text19, Text20, Difference1}});
    case TaxPaymentsPane:
        return ShowDifferences(form, m_data, m_tax, {{TaxLine::Payments, PaymentsLabel, Text21, Text22, Difference1}});
    case FederalDuePane: return ShowFederalDue(form, m_data);
    case TaxDuePane: return ShowTaxDue(form, m_data, m_tax);
    case PaymentsDuePane: return ShowTotalDue(form, m_data.GetTotalDue());
    default: return;
    }
}
