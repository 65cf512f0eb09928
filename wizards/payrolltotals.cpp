#include "wizards/payrolltotals.h"

#include "host/corekit/check.h"
#include "host/ledgerentries/taxability.h"
#include "host/wagecalc/taxtable.h"
#include "wizards/dollarsum.h"
#include "wizards/payiteminfo.h"

#include <memory>
#include <new>

namespace {

// Widens a range of pay periods. Adjustments have zero dates, which leave it as it is.
void UpdatePayPeriodDateRange(DateType32& begin, DateType32& end, DateType32 otherBegin, DateType32 otherEnd) {
    if (!otherBegin.IsZero() && (begin.IsZero() || otherBegin < begin)) begin = otherBegin;
    if (otherEnd > end) end = otherEnd;
}

} // namespace

std::int32_t PayrollTotalsBase::CompareTo(const PayrollTotalsBase* another) const {
    return another ? m_end.Compare(another->m_end) : 1;
}

bool PayrollTotalsBase::Match(const PayrollTotalsBase* another) const { return another && MatchDate(another->m_end); }

bool PayItemTotalsBase::Match(const PayrollTotalsBase* another) const {
    if (!PayrollTotalsBase::Match(another)) return false;
    const auto* other = dynamic_cast<const PayItemTotalsBase*>(another);
    return other && m_item->Match(*other->m_item);
}

// --- GeneralTotals

GeneralTotals::GeneralTotals(DateType32 begin, DateType32 end, PayItemTypeType type, W2TrackingTypeType tracking,
                             bool adjustGross, bool employeePaid, double amount, double taxableWagesAndTips,
                             double tips, double totalWagesAndTips, DateType32 payPeriodBegin, DateType32 payPeriodEnd)
    : PayrollTotalsBase(begin, end), m_payPeriodBegin(payPeriodBegin), m_payPeriodEnd(payPeriodEnd) {
    AddFederalTax(tracking, amount, taxableWagesAndTips, tips, totalWagesAndTips);
    AddPay(type, adjustGross, employeePaid, amount);
    // A contribution is read from its liability line, which has the negated amount.
    m_trackingTotals[tracking] += type == ContributionItem ? -amount : amount;
}

void GeneralTotals::AddFederalTax(W2TrackingTypeType tracking, double amount, double taxable, double tips,
                                  double total) {
    switch (tracking) {
    case earnedIncomeCreditTracking: m_amounts[EIC] += amount; break;
    case federalTaxTracking:
        m_amounts[FedTaxLiab] += amount;
        m_amounts[FedWages] += taxable;
        break;
    case socialSecurityEmployeeTracking:
        m_amounts[SocSecLiab] += amount;
        m_amounts[SocSecWithheld] += amount;
        m_amounts[SocSecWages] += taxable;
        m_amounts[SocSecTips] += tips;
        break;
    case medicareEmployeeTracking:
        m_amounts[MedicareLiab] += amount;
        m_amounts[MedicareWithheld] += amount;
        m_amounts[MedicareWages] += taxable;
        break;
    case socialSecurityCompanyTracking:
        m_amounts[SocSecLiab] += amount;
        m_amounts[SocSecWagesCompany] += taxable;
        break;
    case medicareCompanyTracking: m_amounts[MedicareLiab] += amount; break;
    case futaTracking:
        m_amounts[FUTALiab] += amount;
        m_amounts[TaxableFUTAWages] += taxable;
        m_amounts[TotalFUTAWages] += total;
        break;
    default: break;
    }
}

void GeneralTotals::AddPay(PayItemTypeType type, bool adjustGross, bool employeePaid, double amount) {
    const bool earned = type == SalaryItem || type == HourlyItem || type == CommissionItem || type == BonusItem;
    if (earned || (type == AdditionItem && adjustGross)) m_amounts[GrossPay] += amount;
    if (earned || type == AdditionItem || type == DeductionItem || employeePaid) m_amounts[NetPay] += amount;
}

void GeneralTotals::Add(const PayrollTotalsBase* another) {
    const auto* other = dynamic_cast<const GeneralTotals*>(another);
    if (!Log::Check(other != nullptr, "pAnother")) return;
    for (std::size_t i = 0; i < m_amounts.size(); ++i) AddDollars(m_amounts[i], other->m_amounts[i]);
    for (const auto& [tracking, total] : other->m_trackingTotals) AddDollars(m_trackingTotals[tracking], total);
    UpdatePayPeriodDateRange(m_payPeriodBegin, m_payPeriodEnd, other->m_payPeriodBegin, other->m_payPeriodEnd);
}

double GeneralTotals::GetW2TrackingTotal(W2TrackingTypeType tracking) const {
    const auto found = m_trackingTotals.find(tracking);
    return found == m_trackingTotals.end() ? 0 : found->second;
}

// --- TaxItemTotals

TaxItemTotals::TaxItemTotals(PayrollItemInfo& item, DateType32 begin, DateType32 end, double amount,
                             double taxableWagesAndTips, double totalWagesAndTips, double tips, BalType rate,
                             double hours, DateType32 rateDate, DateType32 payPeriodBegin, DateType32 payPeriodEnd)
    : PayItemTotalsBase(item, begin, end),
      m_totalWagesAndTips(totalWagesAndTips),
      m_taxableWagesAndTips(taxableWagesAndTips),
      m_tips(tips),
      m_amount(amount),
      m_hours(hours),
      m_payPeriodBegin(payPeriodBegin),
      m_payPeriodEnd(payPeriodEnd) {
    UpdateTaxRate(rate, rateDate);
}

void TaxItemTotals::Add(const PayrollTotalsBase* another) {
    const auto* other = dynamic_cast<const TaxItemTotals*>(another);
    if (!Log::Check(other != nullptr, "pAnother")) return;
    AddDollars(m_totalWagesAndTips, other->m_totalWagesAndTips);
    AddDollars(m_taxableWagesAndTips, other->m_taxableWagesAndTips);
    AddDollars(m_tips, other->m_tips);
    AddDollars(m_amount, other->m_amount);
    m_hours += other->m_hours;
    m_hoursTotals.total += other->m_hoursTotals.total;
    m_hoursTotals.regular += other->m_hoursTotals.regular;
    m_hoursTotals.overtime += other->m_hoursTotals.overtime;
    m_hoursTotals.sick += other->m_hoursTotals.sick;
    m_hoursTotals.vacation += other->m_hoursTotals.vacation;
    UpdatePayPeriodDateRange(m_payPeriodBegin, m_payPeriodEnd, other->m_payPeriodBegin, other->m_payPeriodEnd);
    UpdateTaxRate(other->m_rate, other->m_rateDate);
}

std::int32_t TaxItemTotals::CompareTo(const PayrollTotalsBase* another) const {
    const auto* other = dynamic_cast<const TaxItemTotals*>(another);
    if (!other) return 1;
    if (const std::int32_t byPeriod = PayrollTotalsBase::CompareTo(other)) return byPeriod;
    return Order(GetPayItemInfo().GetTaxTableLawID(), other->GetPayItemInfo().GetTaxTableLawID());
}

void TaxItemTotals::UpdateTaxRate(BalType rate, DateType32 date) {
    if (!rate.IsNonZero() || (m_rate.HasValue() && date <= m_rateDate)) return;
    m_rate = BalAbs(rate);
    m_rateDate = date;
}

BalType TaxItemTotals::GetRate() const {
    const PayrollItemInfo& item = GetPayItemInfo();
    const CTaxTable* table = CTaxTable::GetTaxTable();
    const TaxLaw* law = table ? table->DescribeLaw(item.GetTaxTableLawID()) : nullptr;
    const bool rateOfLines = law && (law->kind == TaxLaw::TaxedByRate || law->kind == TaxLaw::TaxedByAmount);
    if (rateOfLines && !item.IsQSATax() && m_rate.HasValue()) return m_rate;
    return item.GetTaxRateAsOfDate(GetPeriodEndDate());
}

// --- TaxPaymentTotals

void TaxPaymentTotals::Add(const PayrollTotalsBase* another) {
    const auto* other = dynamic_cast<const TaxPaymentTotals*>(another);
    if (Log::Check(other != nullptr, "pAnother")) AddDollars(m_amount, other->m_amount);
}

std::int32_t TaxPaymentTotals::CompareTo(const PayrollTotalsBase* another) const {
    const auto* other = dynamic_cast<const TaxPaymentTotals*>(another);
    if (!other) return 1;
    if (const std::int32_t byPeriod = PayrollTotalsBase::CompareTo(other)) return byPeriod;
    if (const std::int32_t byDate = m_txDate.Compare(other->m_txDate)) return byDate;
    return Order(GetPayItemInfo().GetTaxTableLawID(), other->GetPayItemInfo().GetTaxTableLawID());
}

bool TaxPaymentTotals::Match(const PayrollTotalsBase* another) const {
    const auto* other = dynamic_cast<const TaxPaymentTotals*>(another);
    return other && MatchTxDate(other->m_txDate) && PayItemTotalsBase::Match(other);
}

// --- PayrollTotalsList

PayrollTotalsList::PayrollTotalsList()
    : m_records([](const PayrollTotalsBase* a, const PayrollTotalsBase* b) { return a->CompareTo(b); }) {}

PayrollTotalsList::~PayrollTotalsList() { Clear(); }

void PayrollTotalsList::Add(PayrollTotalsBase* record) {
    std::unique_ptr<PayrollTotalsBase> owned(record);
    if (!Log::Check(record != nullptr, "pBucket!=NULL")) return;
    for (PayrollTotalsBase* listed : m_records) {
        if (listed->Match(record)) return listed->Add(record);
    }
    m_records.Add(record);
    static_cast<void>(owned.release());
}

void PayrollTotalsList::Clear() {
    for (const PayrollTotalsBase* record : m_records) delete record;
    m_records.Clear();
}

PayrollTotalsList::Iterator* PayrollTotalsList::MakeIterator() { return new (std::nothrow) Iterator(m_records); }
