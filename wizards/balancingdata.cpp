#include "wizards/balancingdata.h"

#include "foundation/psutils.h"
#include "host/corekit/log.h"
#include "host/hostbase/working.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"
#include "host/recordstore/records.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "host/wagecalc/w2totals.h"
#include "resources/texts/mainworking.h"
#include "resources/texts/timedloglines.h"
#include "service/preservicedata.h"
#include "wizards/balancingrecord.h"
#include "wizards/paneedits.h"
#include "wizards/totalsquery.h"

#include <algorithm>
#include <utility>

namespace {

// Without a rate of its own, an item is taxed by that of its law. The rate of an employee-paid item is negative.
BalType TaxOn(BalType wages, const CCPayItem& item, BalType rate) {
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    BalType ofLaw;
    if (!rate.HasValue() && table && table->GetRate(item.GetTaxLaw(), ofLaw)) return BalMultiply(wages, ofLaw);
    const BalType tax = BalMultiply(wages, rate);
    return item.GetIsEmployeeRec() ? -tax : tax;
}

DateType32 EndOfQuarter(DateType32 date) { return QuarterToDate(DateToQuarter(date), LastDayOfPeriod); }

BalType ExpectedFederalTotal(const BalancingData::Lines& entered) {
    constexpr std::pair<SpecialPayItem, std::int16_t> shares[] = {
        {MedicareEmployee, FederalLine::MedicareWages},
        {MedicareCompany, FederalLine::MedicareWages},
        {SocialSecurityEmployee, FederalLine::SocialSecurityWages},
        {SocialSecurityEmployee, FederalLine::SocialSecurityTips},
        {SocialSecurityCompany, FederalLine::SocialSecurityWages},
        {SocialSecurityCompany, FederalLine::SocialSecurityTips},
    };
    BalType total = BalSubtract(entered[FederalLine::IncomeTax], entered[FederalLine::AdvanceCredit]);
    CCPayItem item;
    for (const auto& [special, line] : shares) {
        item.FindSpecialPayItem(special);
        total = BalAdd(total, TaxOn(entered[line], item, item.GetDefaultAmount(GetSystemDate())));
    }
    return total;
}

bool IsPaidWithForm941(const CCPayItem& item) {
    constexpr std::array types{federalTaxTracking, socialSecurityEmployeeTracking, medicareEmployeeTracking,
                               socialSecurityCompanyTracking, medicareCompanyTracking};
    return std::ranges::count(types, item.GetW2Tracking()) != 0;
}

bool IsPaidToStateOrLocality(const CCPayItem& item) {
    constexpr std::array types{stateIncomeTaxTracking, disabilityEmployeeTracking, unemploymentEmployeeTracking,
                               disabilityCompanyTracking, unemploymentCompanyTracking};
    return item.IsLocalTax() || std::ranges::count(types, item.GetW2Tracking()) != 0;
}

// The host's W-2 sums of all employees, for one scope.
class W2Sums {
public:
    W2Sums() = default;
    ~W2Sums() { DestroyW2Data(); }
    W2Sums(const W2Sums&) = delete;
    W2Sums& operator=(const W2Sums&) = delete;

    bool Collect(DateType32 begin, DateType32 end) const {
        Records<CPayrollEmployee> employees(EmployeeView, ShowInactive);
        const WorkingDialog working(text::CollectingAmounts, employees.GetTotal(), WorkingStyle::Cancellable);
        if (!SetupW2(begin, end)) return false;
        for (const CPayrollEmployee& employee : employees) {
            CollectW2TrackingAmount(employee);
            if (!Percent(1)) return false;
        }
        AdjustW2TrackingInfo();
        return true;
    }
};

void Add(BalancingData::Due& sum, const BalancingData::Due& more) {
    sum.amount = BalAdd(sum.amount, more.amount);
    sum.overpaid |= more.overpaid;
}

} // namespace

// --- the tax list

OtherTaxesList::OtherTaxesList() {
    for (const CCPayItem& item : AllPayItems()) {
        if (!item.IsTax() || item.GetPayItemType() == FederalTaxItem || !item.GetOnPayrollService()) continue;
        const auto state = item.IsLocalTax() ? CCPayItem::GetLocalityState(item.GetLocality()) : item.GetState();
        m_taxes.push_back({item.GetRecNum(), state, item.GetIsEmployeeRec() != 0});
    }
}

std::optional<std::int32_t> OtherTaxesList::FindIndex(std::int32_t item) const {
    const auto found = std::ranges::find(m_taxes, item, &Tax::item);
    if (found == m_taxes.end()) return std::nullopt;
    return static_cast<std::int32_t>(found - m_taxes.begin());
}

std::int16_t OtherTaxesList::GetStatesToReconcile(VxEnumerations::StateType* states, std::int32_t maxStates) const {
    std::int16_t count = 0;
    for (const Tax& tax : m_taxes) {
        if (std::count(states, states + count, tax.state) != 0) continue;
        if (count >= maxStates) {
            Log::CheckFailed("stateCount <= maxStates");
            return 0;
        }
        states[count++] = tax.state;
    }
    return count;
}

// --- the amounts and their stored form

BalancingData::BalancingData(DateType32 start, bool gather, LineFilter accepts)
    : m_start(start), m_priorQuarters(static_cast<std::int32_t>(QuarterIndexOf(start))) {
    const ReadWatch reads;
    m_taxes = OtherTaxesList();
    m_listIsComplete = !reads.Failed();
    for (std::vector<Amounts>& period : m_periods) period.resize(static_cast<std::size_t>(m_taxes.GetCount()) + 1);
    m_loaded = Load(accepts) && !reads.Failed();
    if (gather) GetVXTxData();
}

const BalancingData::Amounts* BalancingData::Find(std::int32_t quarter, std::int32_t tax) const {
    if (quarter < 0 || quarter > yearToDate || (tax != federal && !m_taxes.Has(tax))) return nullptr;
    return &m_periods[static_cast<std::size_t>(quarter)][static_cast<std::size_t>(tax - federal)];
}

BalancingData::Amounts* BalancingData::Find(std::int32_t quarter, std::int32_t tax) {
    return const_cast<Amounts*>(std::as_const(*this).Find(quarter, tax));
}

bool BalancingData::Load(LineFilter accepts) {
    const std::optional<BalancingRecord> record = BalancingRecord::Read();
    if (!record) return Log::CheckFailed("BalancingRecord::Read()");
    if (record->year != m_start.GetYear()) return true;
    for (const auto& [quarter, item, line, amount] : record->entries) {
        const bool isInRange = quarter >= 0 && quarter < m_priorQuarters && line >= 0 && line < lineCount;
        if (item == BalancingRecord::endOfEntries || !isInRange) break;
        const auto number = static_cast<std::int32_t>(item);
        const std::optional<std::int32_t> tax = item == BalancingRecord::company ? federal : m_taxes.FindIndex(number);
        if (!tax || (*tax != federal && accepts && !accepts(number, line))) continue;
        Find(quarter, *tax)->entered[line] = amount;
    }
    return true;
}

bool BalancingData::Store() const {
    if (!m_loaded) return false;
    BalancingRecord record;
    record.year = static_cast<std::int16_t>(m_start.GetYear());
    for (std::int16_t quarter = 0; quarter < m_priorQuarters; ++quarter) {
        const auto add = [&](std::int32_t tax, std::uint32_t item, std::int16_t lines) {
            for (std::int16_t line = 0; line < lines; ++line)
                record.entries.push_back({quarter, item, line, Find(quarter, tax)->entered[line]});
        };
        for (std::int32_t tax = 0; tax < m_taxes.GetCount(); ++tax)
            add(tax, static_cast<std::uint32_t>(m_taxes[tax].item), TaxLine::Payments);
        add(federal, BalancingRecord::company, FederalLine::Payments);
    }
    BalancingRecord::Entry last = record.entries.empty() ? BalancingRecord::Entry() : record.entries.back();
    last.item = BalancingRecord::endOfEntries;
    record.entries.push_back(last);
    return record.Write();
}

void BalancingData::TakeEntriesOf(const BalancingData& other) {
    if (other.m_start.GetYear() != m_start.GetYear()) return;
    for (std::int32_t from = federal; from < other.m_taxes.GetCount(); ++from) {
        const std::optional<std::int32_t> tax = from == federal ? federal : m_taxes.FindIndex(other.m_taxes[from].item);
        for (std::int32_t quarter = 0; tax && quarter < std::min(m_priorQuarters, other.m_priorQuarters); ++quarter) {
            const Lines& typed = other.Find(quarter, from)->entered;
            for (std::size_t line = 0; line < typed.size(); ++line) {
                // Where `other` could not load the stored amounts, its blanks must not replace them.
                if (other.m_loaded || typed[line].IsNonZero()) Find(quarter, *tax)->entered[line] = typed[line];
            }
        }
    }
}

// --- entering

bool BalancingData::IsAskedFor(std::int32_t tax) const {
    if (!m_taxes.Has(tax)) return false;
    const CCPayItem item(m_taxes[tax].item);
    return !item.IsLocalTax() || item.GetLocality() != otherLocalTax || item.GetDefaultAmount().IsNonZero();
}

void BalancingData::Enter(std::int32_t quarter, std::int32_t tax, const Lines& entered) {
    if (Amounts* const amounts = Find(quarter, tax)) amounts->entered = entered;
    ComputeExpectedTotal(quarter, tax);
}

DateType32 BalancingData::FirstDayOf(std::int32_t quarter) const {
    const DateType32 newYear = FirstDateOfCalYear(m_start);
    return quarter == yearToDate ? newYear : QuarterToDate(DateToQuarter(newYear) + quarter, FirstDayOfPeriod);
}

void BalancingData::ComputeExpectedTotal(std::int32_t quarter, std::int32_t tax) {
    Amounts* const amounts = Find(quarter, tax);
    if (!amounts) return;
    Lines& entered = amounts->entered;
    if (tax == federal) {
        entered[FederalLine::Payments] = ExpectedFederalTotal(entered);
        return;
    }
    const CCPayItem item(m_taxes[tax].item);
    const BalType onWages = TaxOn(entered[TaxLine::WageBase], item, item.GetTaxRate(EndOfQuarter(FirstDayOf(quarter))));
    entered[TaxLine::Payments] = BalAdd(BalAdd(onWages, entered[TaxLine::EmployeePaid]), entered[TaxLine::CompanyPaid]);
}

// --- gathering

bool BalancingData::GetVXTxData() {
    PayrollDebugPrintWithTime(text::GatheringStarts.entry);
    const ReadWatch reads;
    const auto lastDayOf = [this](std::int32_t quarter) { return EndOfQuarter(FirstDayOf(quarter)); };
    bool gathered = m_listIsComplete;
    for (std::int32_t quarter = 0; gathered && quarter <= m_priorQuarters; ++quarter)
        gathered = GatherPeriod(quarter, lastDayOf(quarter), quarter != m_priorQuarters);
    gathered = gathered && GatherPeriod(yearToDate, lastDayOf(m_priorQuarters), false);
    m_pPreServiceDisburseAdviceData = PSGetPreServiceDisburseAdviceData(/*reload=*/true);
    if (!m_pPreServiceDisburseAdviceData) Log::CheckFailed("m_pPreServiceDisburseAdviceData");
    PayrollDebugPrintWithTime(text::GatheringEnded.entry);
    m_gatheringFailed = !gathered || reads.Failed();
    return !m_gatheringFailed;
}

// Nothing is filed yet for the current period, so its entered amounts are the computed ones.
bool BalancingData::GatherPeriod(std::int32_t quarter, DateType32 end, bool isPrior) {
    for (Amounts& amounts : m_periods[static_cast<std::size_t>(quarter)]) amounts.computed = {};
    if (!GatherWagesAndTaxes(quarter, end)) return false;
    for (std::int32_t tax = federal; !isPrior && tax < m_taxes.GetCount(); ++tax)
        Enter(quarter, tax, Find(quarter, tax)->computed);
    return GatherPayments(quarter, end);
}

bool BalancingData::GatherWagesAndTaxes(std::int32_t quarter, DateType32 end) {
    const W2Sums sums;
    if (!sums.Collect(FirstDayOf(quarter), end)) return false;
    Lines& computed = Find(quarter, federal)->computed;
    const BalType tips = GetW2Total(w2TipsOf + socialSecurityEmployeeTracking);
    computed[FederalLine::IncomeTax] = -GetW2Total(federalTaxTracking);
    computed[FederalLine::SocialSecurityWages] =
        BalSubtract(GetW2Total(w2WageBaseOf + socialSecurityEmployeeTracking), tips);
    computed[FederalLine::SocialSecurityTips] = tips;
    computed[FederalLine::MedicareWages] = GetW2Total(w2WageBaseOf + medicareEmployeeTracking);
    computed[FederalLine::AdvanceCredit] = GetW2Total(earnedIncomeCreditTracking);

    for (const W2TaxLine& line : GetW2TaxLines()) {
        const std::optional<std::int32_t> tax = m_taxes.FindIndex(line.item);
        if (!tax) continue;
        Lines& ofTax = Find(quarter, *tax)->computed;
        if (CCPayItem(line.item).IsSelfAdjustingTax()) ofTax[TaxLine::WageBase] = line.wageBase;
        else ofTax[m_taxes[*tax].employeePaid ? TaxLine::EmployeePaid : TaxLine::CompanyPaid] = -line.amount;
    }
    return true;
}

bool BalancingData::GatherPayments(std::int32_t quarter, DateType32 end) {
    enum Column : std::int32_t { Item, Amount, AmountState };
    DQEWrapper lines = totals::Select({RowKind::LiabilityPaymentLines}, {Col::PayItem, Col::Amount, Col::AmountState});
    lines.SetStatement(Col::PayItem, SelectOp::NotEqual, 0);
    totals::LimitToDates(lines, FirstDayOf(quarter), end);
    if (!lines.DoQuery().Succeeded()) return false;
    for (bool row = lines.First(); row; row = lines.Next()) {
        const CCPayItem item(lines.GetInt(Item));
        const BalType amount = lines.GetBalType(Amount, AmountState);
        if (IsPaidWithForm941(item)) {
            BalAddPtr(&Find(quarter, federal)->computed[FederalLine::Payments], &amount);
        } else if (const auto tax = m_taxes.FindIndex(item.GetRecNum()); tax && IsPaidToStateOrLocality(item)) {
            BalAddPtr(&Find(quarter, *tax)->computed[TaxLine::Payments], &amount);
        }
    }
    return true;
}

// --- comparing

BalancingData::Comparison BalancingData::Compare(std::int32_t tax, std::int16_t line) const {
    Comparison sums;
    for (std::int32_t quarter = 0; quarter < m_priorQuarters; ++quarter) {
        const Amounts* const amounts = Find(quarter, tax);
        if (!amounts) break;
        sums.entered = BalAdd(sums.entered, amounts->entered.at(line));
        sums.computed = BalAdd(sums.computed, amounts->computed.at(line));
    }
    return sums;
}

bool BalancingData::IsBalanced(std::int32_t tax) const {
    const std::int16_t last =
        tax == federal ? std::int16_t{FederalLine::AdvanceCredit} : std::int16_t{TaxLine::EmployeePaid};
    for (std::int16_t line = 0; line <= last; ++line) {
        if (Compare(tax, line).Differs()) return false;
    }
    return true;
}

// --- what is due

BalancingData::Due BalancingData::GetDue(const CCPayItem& item) const {
    const CPreServiceDisburseAdviceData* const data = m_pPreServiceDisburseAdviceData;
    if (!data) return {};
    const auto quarter = static_cast<std::size_t>(m_priorQuarters);
    const BalType balance =
        BalAdd(data->Accruals()[quarter].Of(item).amount, data->Payments()[quarter].Of(item).amount);
    const BalType owed = BalFromCents(BalToCents(-balance));
    // The advance credit reduces the federal taxes.
    if (!owed.IsNegative() || item.GetSpecial() == AdvanceEarnedIncomeCredit) return {owed, false};
    return {BalFromCents(0), BalAbs(owed) > BalType_ONE_DOLLAR};
}

BalancingData::Due BalancingData::GetFederalDue() const {
    Due sum;
    for (const CCPayItem& item : AllPayItems()) {
        if (item.GetPayItemType() == FederalTaxItem && item.GetSpecial() != FederalUnemployment) Add(sum, GetDue(item));
    }
    return sum;
}

BalancingData::Due BalancingData::GetFutaDue() const {
    return GetDue(CCPayItem().FindSpecialPayItem(FederalUnemployment));
}

BalancingData::Due BalancingData::GetTaxDue(std::int32_t tax) const {
    return m_taxes.Has(tax) ? GetDue(CCPayItem(m_taxes[tax].item)) : Due();
}

BalancingData::Due BalancingData::GetTotalDue() const {
    Due sum = GetFederalDue();
    Add(sum, GetFutaDue());
    for (std::int32_t tax = 0; tax < m_taxes.GetCount(); ++tax) Add(sum, GetTaxDue(tax));
    return sum;
}
