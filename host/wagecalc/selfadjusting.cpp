#include "host/wagecalc/selfadjusting.h"

#include "host/entryeditor/paylines.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "host/wagecalc/taxtable.h"
#include "host/wagecalc/yeartodate.h"

#include <algorithm>
#include <set>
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

// The last account gets the rest of the pay, so it takes the change; the others give way only when it has nothing left.
// Returns false if the pay does not cover the change.
bool ChangeNetPay(CPaycheck& paycheck, std::int64_t check, std::int64_t change) {
    std::vector<CCalcPayItem*> deposits = LinesOf(paycheck, {CPaycheck::depositLines});
    for (; change != 0 && !deposits.empty(); deposits.pop_back()) {
        CCalcPayItem& deposit = *deposits.back();
        const std::int64_t before = -BalToCents(deposit.amount), now = std::max<std::int64_t>(0, before + change);
        if (deposit.rate == BalFromCents(before)) deposit.rate = BalFromCents(now);
        deposit.amount = BalFromCents(-now);
        change -= now - before;
    }
    return change >= 0 || check + change >= 0;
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
    const std::int64_t check = BalToCents(paycheck.GetNetAmount());
    auto stored = ReadQuarterToDate(paycheck.GetPayee(), paycheck.GetDate());
    std::int64_t change = 0;
    std::set<std::int32_t> done;
    for (CCalcPayItem* line : LinesOf(paycheck, {CPaycheck::taxLines, CPaycheck::otherLines})) {
        if (!IsRead(*line)) return TaxRecalculation::NotRead;
        if (!line->IsSelfAdjustingTax()) continue;
        const TaxLaw& law = *table->DescribeLaw(line->GetTaxLaw());
        if (law.kind == TaxLaw::TaxedByAmount) continue;
        const BalType rate = RateOf(*line, law, paycheck.GetDate());
        if (!rate.HasValue() || (rate.IsNonZero() && !rate.IsPercentage())) return TaxRecalculation::NoRate;
        if (done.insert(line->GetRecNum()).second) {
            change += Recalculate(*line, paycheck.GetIncomeSubjectToTax(*line), rate, law, stored[line->GetRecNum()]);
        } else { // the first line of a tax has all of it
            change += Recalculate(*line, BalFromCents(0), rate, law, {});
        }
    }
    if (reads.Failed()) return TaxRecalculation::NotRead;
    return ChangeNetPay(paycheck, check, change) ? TaxRecalculation::Done : TaxRecalculation::ExceedsPay;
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
