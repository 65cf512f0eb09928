// The payroll items of the example companies: one or more of every type.
#include "app/example/items.h"

#include "app/example/store.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/payitem.h"
#include "host/ledgerentries/taxability.h"

namespace example {
namespace {

struct ItemPlan {
    std::int32_t Items::*place;
    const char* name;
    std::int16_t type;
    std::int16_t special;
    std::int16_t tracking; // on the year-end form
    bool employeePaid;
    std::int16_t locality;
    const char* state;
};

constexpr std::int16_t retirementTracking = 11, retirementMatchTracking = 65;
constexpr std::int32_t cashTipsDetailType = 41;

constexpr ItemPlan plans[] = {
    {&Items::salary, "Salary", SalaryItem, SpecialSalary, wagesTracking, false, 0, ""},
    {&Items::salarySick, "Salary Sick", SalaryItem, SalarySick, wagesTracking, false, 0, ""},
    {&Items::salaryVacation, "Salary Vacation", SalaryItem, SalaryVacation, wagesTracking, false, 0, ""},
    {&Items::hourly, "Hourly", HourlyItem, 0, wagesTracking, false, 0, ""},
    {&Items::overtime, "Hourly Overtime", HourlyItem, 0, wagesTracking, false, 0, ""},
    {&Items::hourlySick, "Hourly Sick", HourlyItem, HourlySick, wagesTracking, false, 0, ""},
    {&Items::hourlyVacation, "Hourly Vacation", HourlyItem, HourlyVacation, wagesTracking, false, 0, ""},
    {&Items::commission, "Cake Commission", CommissionItem, 0, wagesTracking, false, 0, ""},
    {&Items::bonus, "Holiday Bonus", BonusItem, 0, wagesTracking, false, 0, ""},
    {&Items::tips, "Counter Tips", AdditionItem, 0, wagesTracking, false, 0, ""},
    {&Items::mileage, "Mileage", AdditionItem, 0, noTracking, false, 0, ""},
    {&Items::health, "Health Insurance", DeductionItem, 0, noTracking, true, 0, ""},
    {&Items::retirement, "401(k)", DeductionItem, 0, retirementTracking, true, 0, ""},
    {&Items::retirementMatch, "401(k) Match", ContributionItem, 0, retirementMatchTracking, false, 0, ""},
    {&Items::federalWithholding, "Federal Withholding", FederalTaxItem, FederalWithholding, federalTaxTracking, true, 0,
     ""},
    {&Items::socialSecurity, "Social Security Employee", FederalTaxItem, SocialSecurityEmployee,
     socialSecurityEmployeeTracking, true, 0, ""},
    {&Items::socialSecurityCompany, "Social Security Company", FederalTaxItem, SocialSecurityCompany,
     socialSecurityCompanyTracking, false, 0, ""},
    {&Items::medicare, "Medicare Employee", FederalTaxItem, MedicareEmployee, medicareEmployeeTracking, true, 0, ""},
    {&Items::medicareCompany, "Medicare Company", FederalTaxItem, MedicareCompany, medicareCompanyTracking, false, 0,
     ""},
    {&Items::unemployment, "Federal Unemployment", FederalTaxItem, FederalUnemployment, futaTracking, false, 0, ""},
    {&Items::stateWithholding, "NY - Withholding", StateWithholdingItem, 0, stateIncomeTaxTracking, true, 0, "NY"},
    {&Items::stateDisability, "NY - Disability", StateDisabilityItem, 0, disabilityEmployeeTracking, true, 0, "NY"},
    {&Items::stateUnemployment, "NY - Unemployment Company", StateUnemploymentItem, 0, unemploymentCompanyTracking,
     false, 0, "NY"},
    {&Items::cityTax, "NY - City Resident", OtherTaxItem, 0, localTaxTracking, true, cityLocality, "NY"},
    {&Items::otherLocalTax, "NY - Commuter District", OtherTaxItem, 0, otherTaxCompanyTracking, false, otherLocalTax,
     "NY"},
    {&Items::directDeposit, "Direct Deposit", DirectDepositItem, DirectDeposit, noTracking, true, 0, ""},
};

BalType Percent(std::int64_t whole, std::uint32_t fraction) { return QntyCreate(true, whole, fraction, true); }

// What the employee pays is negative.
void SetRates(const Items& items) {
    const auto set = [](std::int32_t record, BalType amount, std::int64_t limit) {
        CCPayItem item(record);
        item.SetDefaultAmount(amount);
        if (limit > 0) item.SetLimit(BalFromCents(limit));
        Store(item, WriteChanged);
    };
    set(items.socialSecurity, -Percent(6, 20000), 168'600'00);
    set(items.socialSecurityCompany, Percent(6, 20000), 168'600'00);
    set(items.medicare, -Percent(1, 45000), 0);
    set(items.medicareCompany, Percent(1, 45000), 0);
    set(items.unemployment, Percent(0, 60000), 7'000'00);
    set(items.stateDisability, -Percent(0, 50000), 0);
    set(items.stateUnemployment, Percent(4, 10000), 12'500'00);
    set(items.otherLocalTax, Percent(0, 34000), 0);
    set(items.health, BalFromCents(-healthPremiumCents), 0);
    set(items.retirement, -Percent(5, 0), 0);
    set(items.retirementMatch, Percent(2, 50000), 0);
}

std::int32_t MakeItem(const ItemPlan& plan, const Accounts& accounts, const Company& company) {
    CCPayItem item;
    if (plan.special != 0) item.FindSpecialPayItem(plan.special); // a new company may have it already
    const bool stored = item.IsValid();
    if (!stored) item = CCPayItem(CCPayItem::newRecord);
    item.SetName(plan.name);
    item.SetPayItemType(plan.type);
    item.SetSpecial(plan.special);
    item.SetW2Tracking(plan.tracking);
    item.SetIsEmployeeRec(plan.employeePaid ? 1 : 0);
    item.SetLocality(plan.locality);
    item.SetState(GetStateTypeFromString(plan.state));
    const bool owed = plan.type >= DeductionItem && plan.type <= DirectDepositItem;
    const bool cost = plan.type <= AdditionItem || plan.type == BonusItem || !plan.employeePaid;
    if (owed) {
        item.SetLiabilityAccount(
            CAccnt(plan.type == DirectDepositItem ? accounts.depositLiabilities : accounts.liabilities));
        const std::int32_t agency =
            plan.type == FederalTaxItem ? company.treasury
            : plan.type >= StateWithholdingItem && plan.type <= OtherTaxItem
                ? company.state
                : company.insurer;
        if (plan.type != DirectDepositItem) item.SetTaxAuthority(CName(agency));
    }
    if (cost) item.SetExpenseAccount(CAccnt(accounts.expenses));
    if (plan.state[0] != '\0') item.SetStateID("12-34567 8");
    if (plan.place == &Items::overtime) item.SetOTMultiplier(QntyCreate(true, 1, 50000, false));
    if (plan.place == &Items::tips) item.EditFields().detailType = cashTipsDetailType;
    if (plan.type == AdditionItem) item.SetAdjustGross(1);
    if (plan.special == FederalUnemployment) item.SetFUTA_Credit(1);
    Store(item, stored ? WriteChanged : WriteNew);
    return item.GetRecNum();
}

} // namespace

Items MakeItems(const Accounts& accounts, const Company& company) {
    Items items{};
    for (const ItemPlan& plan : plans) items.*plan.place = MakeItem(plan, accounts, company);
    // Default taxability is set last, so that it covers all taxes.
    for (const ItemPlan& plan : plans) {
        if (plan.tracking == wagesTracking) CCPayItem(items.*plan.place).SetDefaultTaxability();
    }
    SetRates(items);
    return items;
}

} // namespace example
