// The checkup's verification run: loads the lines of the year, then verifies period by period.
#include "wizards/paydiag.h"

#include "host/corekit/log.h"
#include "host/hostbase/working.h"
#include "host/storehost/failedreads.h"
#include "host/wageassets/resources.h"
#include "resources/texts/mainworking.h"
#include "resources/texts/service.h"
#include "service/psdates.h"
#include "wizards/applywizarddata.h"
#include "wizards/empamounts.h"
#include "wizards/signuphelpers.h"
#include "wizards/yearlines.h"

#include <algorithm>
#include <optional>

namespace {

void TrackStateOf(const CVfyLine& line, CVfyEmpAmts& amounts) {
    const CVfyPayItemAmts* const record = amounts.GetRecord(line.item);
    if (!record || !record->item->IsTax()) return;
    const CCPayItem& tax = *record->item;
    if (tax.GetPayItemType() == StateWithholdingItem) {
        amounts.TrackWithholdingState(tax.GetState(), line.date);
    } else if (tax.GetPayItemType() != FederalTaxItem) {
        amounts.TrackWorkedState(tax.GetState(), line.date);
    }
}

DateType32 EndOfQuarter(DateType32 date) { return QuarterToDate(DateToQuarter(date), LastDayOfPeriod); }

} // namespace

bool CWizPayDiag::VerifyEmpTrans(DateType32 asOf, bool includeCurrent, std::int32_t employee, bool showProgress) {
    if (m_applyData && m_applyData->earlySignUp == 1) { // the service starts with the next year
        m_problemMask = CheckupResult::Completed;
        return true;
    }
    const auto employees = static_cast<std::int32_t>(m_amounts.size());
    std::optional<WorkingDialog> working;
    if (showProgress) working.emplace(text::CheckingPayroll, employees * quartersAYear, WorkingStyle::Cancellable);
    m_problemMask = m_wageBaseAdjustments = 0;
    m_reviewed = false;
    if (m_correctionMode && !GetWageAndTaxAdjsHtmlLog().Start()) Log::Error("The adjustments log cannot be written.");

    const DateType32 yearStart = BeginningOfYear(GetToday()), yearEnd = EndOfYear(GetToday());
    if (!AddEmpAmounts(yearStart, yearEnd, employee)) return false;
    AskAboutUnclearTaxes();

    std::string description = ResourceText(text::CheckupDescription).str();
    const DateType32 day = std::clamp(asOf, yearStart, GetToday()); // a later one would leave out this quarter
    const DateType32 quarterStart = QuarterToDate(DateToQuarter(day), FirstDayOfPeriod);
    const bool goOn = quarterStart.GetMonth() == 1
                          ? Percent(employees)
                          : VerifyEmpPriorQtrAmounts(description, yearStart, quarterStart, m_problemMask);
    if (!goOn || !VerifyEmpRemainingQtrAmounts(description, includeCurrent, quarterStart, yearEnd, m_problemMask))
        return false;
    if (m_correctionMode) GetWageAndTaxAdjsHtmlLog().Finish();
    m_problemMask |= CheckupResult::Completed;
    return true;
}

bool CWizPayDiag::AddEmpAmounts(DateType32 from, DateType32 to, std::int32_t employee) {
    const std::optional<CVfyEmpAmts::PayItems> items = CVfyEmpAmts::ReadPayItems();
    const ReadWatch reads;
    const bool books = !DateSubjectToTaxService(GetToday()); // the service never receives adjustments
    for (CVfyEmpAmts& amounts : m_amounts) amounts.Init(items.value_or(CVfyEmpAmts::PayItems()), books);
    DQEWrapper lines = SelectYearLines(from, to, employee);
    if (!items || reads.Failed() || !lines.DoQuery().Succeeded()) return false;

    const auto forEachLine = [&](bool adjustments, auto use) {
        for (bool row = lines.First(); row; row = lines.Next()) {
            if (IsAdjustmentLine(lines) != adjustments) continue;
            if (CVfyEmpAmts* amounts = GetEmployeeAmountsByID(EmployeeOfLine(lines))) use(*amounts);
        }
    };
    // The periods must be final before any amount is added.
    forEachLine(false, [&](CVfyEmpAmts& amounts) { TrackStateOf(ReadYearLine(lines), amounts); });
    for (CVfyEmpAmts& amounts : m_amounts) {
        amounts.TrackCurrentStates();
        amounts.MarkPeriodsForRecalculation();
    }
    for (const bool adjustments : {false, true})
        forEachLine(adjustments, [&](CVfyEmpAmts& amounts) { amounts.AddAmounts(ReadYearLine(lines)); });
    return true;
}

void CWizPayDiag::AskAboutUnclearTaxes() {
    std::string employees;
    for (CVfyEmpAmts& amounts : m_amounts) {
        const std::string taxes = amounts.FindUnclearTaxes();
        if (!taxes.empty())
            employees += SignUp::Filled(text::UnclearTaxesLine, amounts.GetEmployee().GetName().str(), taxes);
    }
    if (!m_correctionMode || employees.empty() ||
        !SignUp::Ask(SignUp::Filled(text::SetupHeldAllYearQuestion, employees)))
        return;
    for (CVfyEmpAmts& amounts : m_amounts) amounts.ApplySetupToWholeYear();
}

// The earlier quarters are one period, unless each needs a result or an adjustment of its own.
bool CWizPayDiag::VerifyEmpPriorQtrAmounts(std::string& description, DateType32 yearStart, DateType32 quarterStart,
                                           std::int32_t& largest) {
    DateType32 first = yearStart;
    DateType32 last = m_correctionMode || m_perQuarterMode ? EndOfQuarter(yearStart) : DateSub(quarterStart, 1);
    while (last < GetToday()) {
        if (!VerifyPeriod(description, first, last, largest)) return false;
        first = IncDate(last);
        last = EndOfQuarter(first);
    }
    return true;
}

bool CWizPayDiag::VerifyEmpRemainingQtrAmounts(std::string& description, bool includeCurrent, DateType32 quarterStart,
                                               DateType32 yearEnd, std::int32_t& largest) {
    for (DateType32 first = quarterStart; first <= yearEnd; first = IncDate(EndOfQuarter(first))) {
        if ((includeCurrent || largest == 0) && !VerifyPeriod(description, first, EndOfQuarter(first), largest))
            return false;
    }
    return true;
}

// Returns false if the user cancelled.
bool CWizPayDiag::VerifyPeriod(std::string& description, DateType32 first, DateType32 last, std::int32_t& largest) {
    for (CVfyEmpAmts& amounts : m_amounts) {
        if (!Percent(1)) return false;
        m_wageBaseAdjustments += amounts.CreateWageBaseTransForPeriods(first, last, m_adjustmentMemo);
        std::int16_t problemType = 0;
        largest = std::max(largest, amounts.VerifyPeriodAmounts(description, first, last, problemType, m_startMode));
    }
    return true;
}

CWizPayDiag::LeftOver CWizPayDiag::GetLeftOver() const {
    LeftOver left;
    for (const CVfyEmpAmts& amounts : m_amounts) {
        const std::string name = amounts.GetEmployee().GetName().str();
        if (amounts.HasFailedCorrection()) left.notCorrected.push_back(name);
        if (amounts.HasUncheckedTax(CVfyUnchecked::NotComputed)) left.notChecked.push_back(name);
        if (amounts.HasUncheckedTax(CVfyUnchecked::SetupUnclear)) left.setupUnclear.push_back(name);
        if (amounts.HasUncheckedTax(CVfyUnchecked::RateUnclear)) left.rateUnclear.push_back(name);
    }
    return left;
}

std::vector<CWizPayDiag::WageBaseDifference> CWizPayDiag::GetUnbookedWageBases() const {
    std::vector<WageBaseDifference> differences;
    for (const CVfyEmpAmts& amounts : m_amounts) {
        for (const CVfyUnbooked& one : amounts.GetUnbooked()) {
            differences.push_back({amounts.GetEmployee().GetName().str(), one.date, one.item->GetName().str(),
                                   one.change.wageBase, one.change.income});
        }
    }
    return differences;
}
