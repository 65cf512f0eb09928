// Corrects the wage bases and the incomes subject to tax that an employee's tax lines record.
#include "wizards/empamounts.h"

#include "host/wageassets/resources.h"
#include "resources/texts/service.h"
#include "wizards/expectation.h"
#include "wizards/itemtests.h"

std::int32_t CVfyEmpAmts::CreateWageBaseTransForPeriods(DateType32 first, DateType32 last, std::int32_t memoEntry,
                                                        const CCPayItem* onlyItem) {
    if (m_items.empty()) return 0;
    const std::string memo = ResourceText(textlist::Service.Entry(memoEntry)).str();
    std::int32_t recorded = 0;
    for (const CVfyPeriod& period : m_items.begin()->second.periods) { // all items have the same periods
        if (period.first < first || last < period.first) continue;
        const DateType32 date = CVfyAdjustment::DateFor(period.first, period.last);
        recorded += onlyItem ? CreateSingleWageBaseTrans(*onlyItem, period.first, period.last, date, memo)
                             : CreateWageBaseTrans(period.first, period.last, date, memo);
    }
    return recorded;
}

bool CVfyEmpAmts::CreateWageBaseTrans(DateType32 first, DateType32 last, DateType32 date, const std::string& memo) {
    return CorrectWageBases(nullptr, first, last, date, memo);
}

bool CVfyEmpAmts::CreateSingleWageBaseTrans(const CCPayItem& item, DateType32 first, DateType32 last, DateType32 date,
                                            const std::string& memo) {
    return CorrectWageBases(&item, first, last, date, memo);
}

bool CVfyEmpAmts::CorrectWageBases(const CCPayItem* onlyItem, DateType32 first, DateType32 last, DateType32 date,
                                   const std::string& memo) {
    if (!HasLinesIn(first, last)) return false;
    const RecordSet single = onlyItem ? RecordSet{onlyItem->GetRecNum()} : RecordSet();
    CVfyExpectation expectation(
        *this, first, last, CVfyAdjustment::Kind::WageBases,
        onlyItem ? "CVfyEmpAmts::CreateSingleWageBaseTrans" : "CVfyEmpAmts::CreateWageBaseTrans",
        onlyItem ? &single : nullptr);
    CVfyAdjustment adjustment{.kind = CVfyAdjustment::Kind::WageBases, .date = date, .memo = memo};
    for (const auto& [index, record] : m_items) {
        const CCPayItem& item = *record.item;
        if (onlyItem ? !single.contains(item.GetRecNum()) : !PassesFilter(item.GetRecNum())) continue;
        if (!IsWageBaseTaxItem(item) && !IsWapfmlCheckupItem(item)) continue;
        const std::optional<CVfyTaxAmounts> expected = Expect(expectation, record, /*toBook=*/true);
        if (!expected) continue;
        const CVfyPeriod recorded = record.Total(first, last);
        const CVfyTaxAmounts change{.wageBase = BalSubtract(expected->wageBase, recorded.wageBase),
                                    .income = BalSubtract(expected->income, recorded.income)};
        if (change.wageBase.IsNonZero() || change.income.IsNonZero()) adjustment.lines.push_back({&item, change});
    }
    expectation.LogUnusedLaws();
    if (adjustment.lines.empty() || !FinishLiabAdjust(adjustment)) return false;
    if (m_correct && !onlyItem) adjustment.WriteToLog(m_employee);
    return true;
}
