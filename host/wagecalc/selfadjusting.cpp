#include "host/wagecalc/selfadjusting.h"

#include "host/entryeditor/paylines.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"
#include "host/wagecalc/yeartodate.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

namespace {

std::vector<CCalcPayItem*> LinesOf(CCalcPayrollTransaction& paycheck, std::initializer_list<std::int32_t> kinds) {
    std::vector<CCalcPayItem*> lines;
    for (const std::int32_t kind : kinds) {
        for (std::int32_t i = 0; CCalcPayItem* line = paycheck.GetPayLine(kind, i); ++i) lines.push_back(line);
    }
    return lines;
}

// The rates of disability and unemployment insurance are the company's own, so they are kept on its payroll items.
BalType RateOf(const CCPayItem& tax, const TaxLaw& law, DateType32 date) {
    const BalType own = BalAbs(tax.GetTaxRate(date));
    const std::int16_t type = tax.GetPayItemType();
    if (law.quarterlySelfAdjusting || law.rateFromItem || type == StateUnemploymentItem) return own;
    return type == StateDisabilityItem && own.HasValue() ? own : law.rate.value_or(BalType());
}

// Whether the employee's pay is taxed, whoever pays the tax.
bool IsTaxed(const CPayrollEmployee& employee, const CCPayItem& tax) {
    switch (tax.GetSpecial()) {
    case FederalWithholding: return employee.GetSubjectToFWH() != 0;
    case SocialSecurityEmployee:
    case SocialSecurityCompany: return employee.GetSubjectToSSEC() != 0;
    case MedicareEmployee:
    case MedicareCompany: return employee.GetSubjectToMCARE() != 0;
    case FederalUnemployment: return employee.GetSubjectToFUTA() != 0;
    default: break;
    }
    switch (tax.GetPayItemType()) {
    case StateWithholdingItem: return employee.GetSubjectToSWH() != 0;
    case StateUnemploymentItem: return employee.GetSubjectToSUI() != 0;
    case StateDisabilityItem: return employee.GetSubjectToSDI() != 0;
    case OtherTaxItem: // without a law of its own, it is not among the taxes that are chosen for each employee
        return tax.GetTaxLaw() == 0 || tax.GetTaxLaw() == otherLocalTax || employee.PayItemInUse(tax);
    default: return true;
    }
}

// Tax forms show these wages also for somebody who is exempt from withholding.
bool IsIncomeTax(const CCPayItem& tax) {
    return tax.GetSpecial() == FederalWithholding || tax.GetPayItemType() == StateWithholdingItem;
}

// Returns by how many cents the net pay grows.
std::int64_t Recalculate(CCalcPayItem& line, BalType income, BalType rate, const TaxLaw& law,
                         const QuarterToDateTotals& stored) {
    const bool withheld = !line.IsCompanyPaidTax();
    const std::int64_t sign = withheld ? -1 : 1, copied = BalToCents(line.amount);
    RunningTax running{stored.earlierIncome, {stored.income, stored.wageBase, sign * stored.amount}};
    const TaxedPay pay = running.Add(BalToCents(income), rate, law.LimitInCents());
    line.amount = BalFromCents(sign * pay.tax);
    line.wageBase = BalFromCents(pay.wageBase);
    line.taxableWages = income;
    if (line.tipsWageBase.IsNonZero()) line.tipsWageBase = std::min(line.tipsWageBase, line.wageBase);
    return withheld ? BalToCents(line.amount) - copied : 0;
}

// Divides the pay between bank accounts: to each its sum or its share, or the rest if it has neither.
class PayDivision {
public:
    explicit PayDivision(std::int64_t pay) : m_pay(pay), m_left(pay) {}

    std::int64_t PartOf(BalType amount) {
        const std::int64_t part = std::clamp<std::int64_t>(
            !amount.IsNonZero()     ? m_left
            : amount.IsPercentage() ? NextShare(amount)
                                    : BalToCents(amount),
            0, m_left);
        m_left -= part;
        return part;
    }
    std::int64_t Left() const { return m_left; }

private:
    // Rounds the sum of the shares, so that nothing is left of the pay when they make 100%.
    std::int64_t NextShare(BalType share) {
        m_shares = BalAdd(m_shares, share);
        const std::int64_t before = std::exchange(m_shared, BalToCents(BalMultiply(BalFromCents(m_pay), m_shares)));
        return m_shared - before;
    }

    std::int64_t m_pay, m_left, m_shared = 0;
    BalType m_shares;
};

// Replaces the deposits of a copied paycheck by those to the employee's present accounts. What they leave is paid by
// check. Returns false if a line cannot be added.
bool Deposit(CPaycheck& paycheck, const CPayrollEmployee& employee, std::int64_t pay) {
    if (paycheck.GetNumPayLines(CPaycheck::depositLines) == 0) return true;
    const CCalcPayItem earlier = *paycheck.GetPayLine(CPaycheck::depositLines, 0);
    paycheck.RemovePayLines(CPaycheck::depositLines);
    PayDivision division(pay);
    for (std::int16_t i = 0; i < employee.GetNumDirDep(); ++i) {
        const BalType amount = employee.GetDirDepAcct(i).amount;
        const std::int64_t part = division.PartOf(amount);
        if (part == 0) continue;
        CCalcPayItem* const line = paycheck.NewPayLine(CPaycheck::depositLines);
        if (!line) return false;
        *line = earlier;
        line->amount = BalFromCents(-part);
        line->rate = amount.IsNonZero() ? amount : BalFromCents(part);
        line->ddAccountName = employee.GetDirDepBankName(i).str();
        line->ddRoutingNumber = employee.GetDirDepRoutingNum(i).str();
        line->ddAccountNumber = employee.GetDirDepAccntNum(i).str();
        line->ddAccountKind = employee.GetDirDepAccntType(i);
    }
    paycheck.SetToBePrinted(division.Left() != 0);
    return true;
}

} // namespace

TaxedPay RunningTax::Add(std::int64_t income, BalType rate, std::optional<std::int64_t> limit) {
    const TaxedPay before = quarter;
    quarter.income += income;
    quarter.wageBase =
        limit ? std::min(quarter.income, std::max<std::int64_t>(0, *limit - earlierIncome)) : quarter.income;
    quarter.tax = BalToCents(BalMultiply(BalFromCents(std::max<std::int64_t>(0, quarter.wageBase)), rate));
    return {income, quarter.wageBase - before.wageBase, quarter.tax - before.tax};
}

TaxRecalculation RecalculateTaxes(CPaycheck& paycheck) {
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    if (!table) return TaxRecalculation::NoTaxTable;
    const ReadWatch reads;
    std::int64_t pay = BalToCents(paycheck.GetNetAmount());
    for (const CCalcPayItem* deposit : LinesOf(paycheck, {CPaycheck::depositLines})) pay -= BalToCents(deposit->amount);
    auto stored = ReadQuarterToDate(paycheck.GetPayee(), paycheck.GetDate());
    const CPayrollEmployee employee(paycheck.GetPayee());
    std::set<std::int32_t> done;
    for (CCalcPayItem* line : LinesOf(paycheck, {CPaycheck::taxLines, CPaycheck::otherLines})) {
        if (!IsRead(*line)) return TaxRecalculation::NotRead;
        if (!line->IsTax()) continue;
        const bool isFirst = done.insert(line->GetRecNum()).second; // it has all of the tax
        const BalType income = isFirst ? paycheck.GetIncomeSubjectToTax(*line) : BalFromCents(0);
        if (!IsTaxed(employee, *line)) {
            pay += Recalculate(*line, IsIncomeTax(*line) ? income : BalFromCents(0), BalFromCents(0), {}, {});
            continue;
        }
        const TaxLaw* const law = table->DescribeLaw(line->GetTaxLaw());
        if (!line->IsSelfAdjustingTax()) {
            // It stays as it was copied, unless it is zero since the employee was exempt.
            const bool hasRate = law && law->rate && law->rate->IsPercentage();
            if (isFirst && hasRate && !line->amount.IsNonZero()) pay += Recalculate(*line, income, *law->rate, {}, {});
            continue;
        }
        if (law->kind == TaxLaw::TaxedByAmount) continue;
        const BalType rate = RateOf(*line, *law, paycheck.GetDate());
        if (!rate.HasValue() || (rate.IsNonZero() && !rate.IsPercentage())) return TaxRecalculation::NoRate;
        pay += Recalculate(*line, income, rate, *law, isFirst ? stored[line->GetRecNum()] : QuarterToDateTotals());
    }
    if (reads.Failed()) return TaxRecalculation::NotRead;
    if (pay < 0) return TaxRecalculation::ExceedsPay;
    return Deposit(paycheck, employee, pay) && !reads.Failed() ? TaxRecalculation::Done : TaxRecalculation::NotRead;
}

TaxRecalculation CalculateWageBases(CBeginBal& balance) {
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    if (!table) return TaxRecalculation::NoTaxTable;
    const ReadWatch reads;
    auto stored = ReadQuarterToDate(balance.GetPayee(), balance.GetDate());
    for (CCalcPayItem* line : LinesOf(balance, {CBeginBal::taxLines, CBeginBal::otherLines})) {
        if (!line->IsTax()) continue;
        const TaxLaw* const law = table->DescribeLaw(line->GetTaxLaw());
        const QuarterToDateTotals& before = stored[line->GetRecNum()];
        RunningTax running{before.earlierIncome, {before.income, before.wageBase, 0}};
        line->taxableWages = balance.GetIncomeSubjectToTax(*line);
        const TaxedPay pay =
            running.Add(BalToCents(line->taxableWages), BalType(), law ? law->LimitInCents() : std::nullopt);
        line->wageBase = BalFromCents(pay.wageBase);
    }
    return reads.Failed() ? TaxRecalculation::NotRead : TaxRecalculation::Done;
}
