#include "host/wagecalc/w2totals.h"

#include "host/hostbase/select.h"
#include "host/ledgerentries/payitem.h"
#include "host/small/statereset.h"
#include "host/wagecalc/employee.h"

#include <map>
#include <vector>

namespace {

struct Sums {
    BalType amount, wageBase, tips;

    void Add(const Sums& more) {
        amount = BalAdd(amount, more.amount);
        wageBase = BalAdd(wageBase, more.wageBase);
        tips = BalAdd(tips, more.tips);
    }
};
using SumsByItem = std::map<std::int32_t, Sums>;

struct W2Data {
    std::map<std::int32_t, SumsByItem> byEmployee; // everybody's, so that one query serves all
    SumsByItem collected;
    std::map<std::int32_t, BalType> totals; // by code
    std::vector<W2TaxLine> taxLines;
};

W2Data& Data() {
    static W2Data data;
    return data;
}

const StateReset stateReset(DestroyW2Data);

} // namespace

bool SetupW2(DateType32 begin, DateType32 end) {
    enum Column : std::int32_t { Employee, Item, Amount, AmountState, WageBase, Tips };
    DestroyW2Data();
    DQEWrapper lines =
        DQE::Select({RowKind::PaycheckLines, RowKind::AdjustmentLines},
                    {Col::Employee, Col::PayItem, Col::Amount, Col::AmountState, Col::WageBase, Col::TipsWageBase});
    lines.SetStatement(Col::PayItem, SelectOp::NotEqual, 0);
    lines.SetStatement(Col::CompanyPaidHalf, SelectOp::NotEqual, MajorHalf);
    lines.SetStatement(Col::IsVoid, SelectOp::Equal, 0);
    lines.SetStatement(Col::EffectiveDate, SelectOp::AtLeast, begin);
    lines.SetStatement(Col::EffectiveDate, SelectOp::AtMost, end);
    if (!lines.DoQuery().Succeeded()) return false;
    for (bool row = lines.First(); row; row = lines.Next()) {
        Data().byEmployee[lines.GetInt(Employee)][lines.GetInt(Item)].Add(
            {lines.GetBalType(Amount, AmountState), lines.GetBalType(WageBase, DQE::NoStateColumn),
             lines.GetBalType(Tips, DQE::NoStateColumn)});
    }
    return true;
}

void CollectW2TrackingAmount(const CPayrollEmployee& employee) {
    for (const auto& [item, sums] : Data().byEmployee[employee.GetRecNum()]) Data().collected[item].Add(sums);
}

void AdjustW2TrackingInfo() {
    W2Data& data = Data();
    data.totals.clear();
    data.taxLines.clear();
    for (const auto& [number, sums] : data.collected) {
        const CCPayItem item(number);
        BalAddPtr(&data.totals[item.GetW2Tracking()], &sums.amount);
        BalAddPtr(&data.totals[w2WageBaseOf + item.GetW2Tracking()], &sums.wageBase);
        BalAddPtr(&data.totals[w2TipsOf + item.GetW2Tracking()], &sums.tips);
        if (item.IsTax() && item.GetPayItemType() != FederalTaxItem)
            data.taxLines.push_back({number, sums.amount, sums.wageBase});
    }
}

BalType GetW2Total(std::int32_t code) { return BalFromCents(BalToCents(Data().totals[code])); }

std::span<const W2TaxLine> GetW2TaxLines() { return Data().taxLines; }

void DestroyW2Data() { Data() = {}; }
