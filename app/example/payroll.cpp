// Paychecks of the example companies, worked out to the cent, and the payments that settle what they left owing.
#include "app/example/payroll.h"

#include "app/example/example.h"
#include "app/host/paydates.h"
#include "host/companysettings/prefs.h"
#include "host/entryeditor/paylines.h"
#include "host/hostbase/clocktime.h"
#include "host/journalengine/store.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/calcpayitem.h"
#include "host/storehost/error.h"
#include "host/wagecalc/selfadjusting.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>

namespace example {
namespace {

struct Line {
    std::int32_t item = 0;
    std::int64_t cents = 0;   // as the paycheck shows it: taxes and deductions are positive here
    std::int64_t taxable = 0; // of a tax: what is taxed after the limit
    std::int64_t income = 0;  // of a tax: all that is subject to it
    std::int32_t minutes = 0;
    std::int64_t rate = 0;
};

struct TaxPlan {
    std::int32_t Items::*item;
    std::int64_t millionths;
    bool employeePaid;
    bool selfAdjusting;
    std::optional<std::int64_t> limit = std::nullopt; // of the year's wages
};

// The rates and limits of the shipped tax table. They are repeated here because the examples are also made without one.
constexpr TaxPlan taxes[] = {
    {&Items::federalWithholding, 112'000, true, false},
    {&Items::socialSecurity, 62'000, true, true, 168'600'00},
    {&Items::medicare, 14'500, true, true},
    {&Items::stateWithholding, 48'000, true, false},
    {&Items::stateDisability, 5'000, true, true},
    {&Items::cityTax, 31'000, true, false},
    {&Items::socialSecurityCompany, 62'000, false, true, 168'600'00},
    {&Items::medicareCompany, 14'500, false, true},
    {&Items::unemployment, 6'000, false, true, 7'000'00},
    {&Items::stateUnemployment, 41'000, false, true, 12'500'00},
    {&Items::otherLocalTax, 3'400, false, false},
};

constexpr std::int64_t retirementMillionths = 50'000, matchMillionths = 25'000; // of the owner's gross pay

// What one person was paid so far in the year of their last pay.
struct Year {
    DateType32 lastPaid;
    std::map<std::int32_t, std::int64_t> amounts; // by item
    std::map<std::int32_t, RunningTax> taxes;     // by item

    void MoveTo(DateType32 date) {
        if (date.GetYear() != lastPaid.GetYear()) {
            *this = {};
        } else if (DateToQuarter(date) != DateToQuarter(lastPaid)) {
            for (auto& [item, tax] : taxes) tax = {tax.earlierIncome + tax.quarter.income, {}};
        }
        lastPaid = date;
    }
};

BalType RateOf(const TaxPlan& tax) {
    constexpr std::int64_t inOnePerCent = 10'000;
    return QntyCreate(
        true, tax.millionths / inOnePerCent, static_cast<std::uint32_t>(tax.millionths % inOnePerCent * 10), true);
}

std::int64_t Share(std::int64_t cents, std::int64_t millionths) { return (cents * millionths + 500'000) / 1'000'000; }

std::vector<Line> Earnings(const Items& items, const Person& person, std::int32_t number, DateType32 date) {
    const auto hours = [&](std::int32_t item, std::int32_t count, std::int64_t rate) {
        return Line{.item = item, .cents = rate * count, .minutes = count * 60, .rate = rate};
    };
    switch (person.job) {
    case Job::Owner:
        return {{.item = items.salary, .cents = person.rate, .minutes = 80 * 60, .rate = person.rate * PaidBiweekly}};
    case Job::Seller: {
        std::vector<Line> lines{
            {.item = items.salary, .cents = person.rate, .minutes = 80 * 60, .rate = person.rate * PaidBiweekly},
            {.item = items.commission, .cents = 150'00 + number % 7 * 21'35}};
        if (date.GetMonth() == 12) lines.push_back({.item = items.bonus, .cents = 250'00});
        return lines;
    }
    case Job::Baker:
        if (number % 3 == 1) return {hours(items.hourly, 72, person.rate), hours(items.hourlySick, 8, person.rate)};
        return {hours(items.hourly, 80, person.rate), hours(items.overtime, 1 + number % 5, person.rate * 3 / 2)};
    case Job::Clerk:
        return {hours(items.hourly, 76, person.rate), {.item = items.tips, .cents = 63'10 + number % 4 * 8'05}};
    case Job::Left:
        if (number % 4 == 2)
            return {hours(items.hourly, 40, person.rate), hours(items.hourlyVacation, 40, person.rate)};
        return {hours(items.hourly, 80, person.rate)};
    case Job::Apprentice: return {hours(items.hourly, 40, person.rate)};
    case Job::Driver: return {hours(items.hourly, 64 + number % 3 * 8, person.rate)};
    case Job::Helper: return {hours(items.hourly, 24, person.rate)};
    }
    return {};
}

class Payroll {
public:
    Payroll(const Company& company, const std::vector<DateType32>& dates)
        : m_company(company), m_dates(dates), m_years(company.people.size()) {}

    void Pay(std::size_t person, std::int32_t number, DateType32 date);
    void PayAgencies(DateType32 until);
    void OpeningBalance(std::size_t person, DateType32 date);
    void PayIn(DateType32 date, std::int64_t cents);
    void Correction(TViewType view, LiabAdjustTypeType type, const Person& person, DateType32 date, std::int64_t cents);
    void Owe(std::int32_t item, DateType32 date, std::int64_t cents) { m_owed[DateToMonth(date)][item] += cents; }

private:
    CCalcPayItem& Item(std::int32_t record);
    void Add(TransTag& trans, const Person& person, const Line& line, BalType amount, std::int64_t before = 0);
    void AddToYear(TransTag& trans, std::size_t person, const Line& line, std::int64_t cents);
    std::int64_t AddTaxes(TransTag& trans, std::size_t person, std::int64_t gross, DateType32 date);
    void Finish(TransTag& trans, const Person* person, std::int32_t account);
    void Start(TransTag& trans, TViewType view, DateType32 date);
    void Deposit(TransTag& trans, const Person& person, std::int64_t net);

    const Company& m_company;
    const std::vector<DateType32>& m_dates;
    std::map<std::int32_t, CCalcPayItem> m_items;
    std::map<std::int32_t, std::map<std::int32_t, std::int64_t>> m_owed; // month, item
    std::vector<Year> m_years;                                           // by person
    std::int32_t m_check = 1001;
};

CCalcPayItem& Payroll::Item(std::int32_t record) {
    const auto found = m_items.find(record);
    if (found != m_items.end()) return found->second;
    CCalcPayItem item;
    item.SetPayItem(CCPayItem(record));
    return m_items.emplace(record, item).first->second;
}

void Payroll::Start(TransTag& trans, TViewType view, DateType32 date) {
    trans.Clear();
    trans.SetTotTargets(0);
    TransRecord& head = trans.GetMaster()->Fields();
    head.view = view;
    head.date = date;
}

void Payroll::Add(TransTag& trans, const Person& person, const Line& line, BalType amount, std::int64_t before) {
    CCalcPayItem& item = Item(line.item);
    item.amount = amount;
    item.wageBase = item.taxableWages = item.tipsWageBase = item.rate = BalType();
    item.hours = TimeType();
    item.ytdBefore = BalFromCents(before);
    if (item.IsTax()) {
        item.wageBase = BalFromCents(line.taxable);
        item.taxableWages = BalFromCents(line.income);
    }
    if (line.rate != 0) item.rate = BalFromCents(line.rate);
    if (line.minutes != 0) item.hours = TimeType{line.minutes * 60, 0};
    const std::int32_t first = trans.GetNumTargets() + 1;
    AddItemTargets(trans, item);
    for (std::int32_t i = first; i <= trans.GetNumTargets(); ++i) {
        LineRecord& added = trans.GetTarget(i)->Fields();
        added.name = static_cast<std::uint32_t>(person.record);
        added.payClass = static_cast<std::uint32_t>(m_company.department);
    }
}

void Payroll::AddToYear(TransTag& trans, std::size_t person, const Line& line, std::int64_t cents) {
    std::int64_t& year = m_years[person].amounts[line.item];
    Add(trans, m_company.people[person], line, BalFromCents(cents), year);
    year += cents;
}

// Returns what is withheld.
std::int64_t Payroll::AddTaxes(TransTag& trans, std::size_t person, std::int64_t gross, DateType32 date) {
    std::int64_t withheld = 0;
    for (const TaxPlan& plan : taxes) {
        const std::int32_t item = m_company.items.*plan.item;
        const TaxedPay pay = plan.selfAdjusting ? m_years[person].taxes[item].Add(gross, RateOf(plan), plan.limit)
                                                : TaxedPay{gross, gross, Share(gross, plan.millionths)};
        AddToYear(trans, person, {.item = item, .taxable = pay.wageBase, .income = gross},
                  plan.employeePaid ? -pay.tax : pay.tax);
        if (plan.employeePaid) withheld += pay.tax;
        Owe(item, date, pay.tax);
    }
    return withheld;
}

void Payroll::Finish(TransTag& trans, const Person* person, std::int32_t account) {
    LineRecord& own = trans.GetTarget(0)->Fields();
    if (person) own.name = static_cast<std::uint32_t>(person->record);
    own.account = static_cast<std::uint32_t>(account);
    own.payClass = static_cast<std::uint32_t>(m_company.department);
    own.amount = BalancingAmount(trans);
    if (StoreTrans(trans) == 0) throw StoreError(StoreError::Kind::Failed, "A transaction could not be written.");
}

// A fixed sum of the owner's pay goes to savings, and all other pay to checking.
void Payroll::Deposit(TransTag& trans, const Person& person, std::int64_t net) {
    const std::int64_t fixed = person.job == Job::Owner ? ownersSavingsCents : 0;
    const auto position = static_cast<std::int32_t>(&person - m_company.people.data());
    const auto part = [&](const Bank& bank, std::int16_t kind, std::int64_t cents) {
        Add(trans, person, {.item = m_company.items.directDeposit, .cents = cents}, BalFromCents(-cents));
        LineRecord& line = trans.GetTarget(trans.GetNumTargets())->Fields();
        line.ddAccountName = bank.name;
        line.ddRoutingNumber = bank.routingNumber;
        line.ddAccountNumber = bank.AccountOf(position);
        line.ddAccountKind = kind;
        line.rate = BalFromCents(cents);
    };
    if (fixed != 0) part(savingsBank, DepositToSavings, fixed);
    part(checkingBank, DepositToChecking, net - fixed);
}

void Payroll::Pay(std::size_t index, std::int32_t number, DateType32 date) {
    const Person& person = m_company.people[index];
    const Items& items = m_company.items;
    TransTag trans;
    Start(trans, TVIEW_PAYCHECK, date);
    TransRecord& head = trans.GetMaster()->Fields();
    // The upload of the history selects paychecks by their time of creation.
    if (date < GetSystemDate()) head.timeStamp = DateToDateAndTime(date, 12, 0, 0);
    // The periods follow each other without a gap, also where a holiday has moved the pay date.
    const std::int32_t periodsBack = (DateMinusDate(m_dates.back(), date) + payPeriodDays / 2) / payPeriodDays;
    head.payPeriodEnd = DateSub(m_dates.back(), periodsBack * payPeriodDays + host::daysToPayDate);
    head.payPeriodBegin = DateSub(head.payPeriodEnd, payPeriodDays - 1);
    if (!person.directDeposit) head.document = std::to_string(m_check++);

    std::int64_t gross = 0, net = 0;
    m_years[index].MoveTo(date);
    const auto add = [&](const Line& line, std::int64_t cents) { AddToYear(trans, index, line, cents); };
    for (const Line& line : Earnings(items, person, number, date)) {
        add(line, line.cents);
        gross += line.cents;
    }
    net = gross;
    const auto pay = [&](std::int32_t item, std::int64_t cents) { // an amount other than wages
        add({.item = item, .cents = cents}, cents);
        net += cents;
    };
    if (person.job == Job::Driver) pay(items.mileage, 31'20 + number % 5 * 4'15);
    if (person.job == Job::Owner || person.job == Job::Baker) {
        pay(items.health, -healthPremiumCents);
        Owe(items.health, date, healthPremiumCents);
    }
    if (person.job == Job::Owner) {
        const std::int64_t saved = Share(gross, retirementMillionths), matched = Share(gross, matchMillionths);
        pay(items.retirement, -saved);
        add({.item = items.retirementMatch}, matched);
        Owe(items.retirement, date, saved);
        Owe(items.retirementMatch, date, matched);
    }
    net -= AddTaxes(trans, index, gross, date);
    if (person.directDeposit) Deposit(trans, person, net);
    Finish(trans, &person, m_company.accounts.bank);
}

// One check for each agency and month that is over, written on the 15th of the next one.
void Payroll::PayAgencies(DateType32 until) {
    for (const auto& [month, items] : m_owed) {
        const DateType32 thru = MonthToDate(month, LastDayOfPeriod);
        const DateType32 date = DateAdd(thru, 15);
        if (until < date) continue;
        for (const std::int32_t agency : {m_company.treasury, m_company.state, m_company.insurer}) {
            TransTag trans;
            Start(trans, TVIEW_LIABCHECK, date);
            trans.GetMaster()->Fields().thruDate = thru;
            trans.GetMaster()->Fields().document = std::to_string(m_check++);
            for (const auto& [record, cents] : items) {
                CCalcPayItem& item = Item(record);
                if (item.GetTaxAuthority().GetRecNum() != agency || cents == 0) continue;
                TargType& line = trans.AddTarget();
                line.Fields().payItem = static_cast<std::uint32_t>(record);
                line.Fields().hasPayItem = 1;
                line.Fields().account = item.Fields().liabilityAccount;
                line.Fields().name = static_cast<std::uint32_t>(agency);
                line.Fields().amount = BalFromCents(cents);
            }
            if (trans.GetNumTargets() == 0) continue;
            Person payee{.record = agency};
            Finish(trans, &payee, m_company.accounts.bank);
        }
    }
}

void Payroll::OpeningBalance(std::size_t index, DateType32 date) {
    const Person& person = m_company.people[index];
    TransTag trans;
    Start(trans, TVIEW_BEGINBALCHECK, date);
    trans.GetMaster()->Fields().payPeriodBegin = DateSub(date, payPeriodDays - 1);
    trans.GetMaster()->Fields().payPeriodEnd = date;
    const std::int64_t gross = person.rate;
    m_years[index].MoveTo(date);
    AddToYear(trans, index, {.item = m_company.items.salary, .cents = gross, .rate = person.rate}, gross);
    AddTaxes(trans, index, gross, date);
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) trans.GetTarget(i)->Fields().isBeginBal = 1;
    Finish(trans, &person, m_company.accounts.equity);
}

// The owner's money, from which everybody is paid.
void Payroll::PayIn(DateType32 date, std::int64_t cents) {
    TransTag trans;
    Start(trans, TVIEW_DEPOSIT, date);
    TargType& from = trans.AddTarget();
    from.Fields().account = static_cast<std::uint32_t>(m_company.accounts.equity);
    from.Fields().amount = BalFromCents(-cents);
    Finish(trans, nullptr, m_company.accounts.bank);
}

void Payroll::Correction(TViewType view, LiabAdjustTypeType type, const Person& person, DateType32 date,
                         std::int64_t cents) {
    TransTag trans;
    Start(trans, view, date);
    trans.GetMaster()->Fields().thruDate = date;
    Add(trans, person, {.item = m_company.items.stateWithholding}, BalFromCents(cents));
    for (std::int32_t i = 0; i <= trans.GetNumTargets(); ++i) trans.GetTarget(i)->Fields().liabAdjustType = type;
    Finish(trans, &person, view == TVIEW_REFUNDCHECK ? m_company.accounts.bank : m_company.accounts.expenses);
}

void SettleWithAgencies(Payroll& payroll, const Company& company, DateType32 newest, History history) {
    constexpr std::int64_t cents = 12'40;
    const Person& owner = company.people.front();
    if (history == History::UpToToday) {
        const DateType32 adjusted = DateSub(newest, 2);
        payroll.Correction(TVIEW_LIABADJUST, LIABADJUST_ADJUST, owner, adjusted, -cents);
        payroll.Owe(company.items.stateWithholding, adjusted, cents);
        return payroll.PayAgencies(GetSystemDate());
    }
    const DateType32 today = DateSub(newest, daysInWeek);
    const DateType32 endOfLastMonth = MonthToDate(DateToMonth(std::min(today, GetSystemDate())) - 1, LastDayOfPeriod);
    payroll.PayAgencies(history == History::WithTaxesDue ? endOfLastMonth : today);
    payroll.Correction(TVIEW_LIABADJUST, LIABADJUST_ADJUST, owner, DateSub(today, 10), -cents);
    payroll.Correction(TVIEW_REFUNDCHECK, LIABADJUST_REFUND, owner, DateSub(today, 8), -cents);
}

} // namespace

void MakePayroll(const Company& company, const std::vector<DateType32>& dates, History history) {
    if (dates.empty() || company.people.empty()) return;
    BulkStore bulk;
    Payroll payroll(company, dates);
    std::int64_t funds = 0; // for one payroll
    for (const Person& person : company.people) funds += std::max<std::int64_t>(2'500'00, person.rate);
    payroll.PayIn(DateSub(dates.front(), 20), funds * std::ssize(dates));
    if (history != History::UpToToday) payroll.OpeningBalance(0, DateSub(dates.front(), payPeriodDays));
    for (std::size_t d = 0; d < dates.size(); ++d) {
        for (std::size_t i = 0; i < company.people.size(); ++i) {
            const Person& person = company.people[i];
            const bool gone = (!person.released.IsZero() && person.released < dates[d]) ||
                              (person.inactive && d > 0 && d >= dates.size() / 2);
            if (!gone) payroll.Pay(i, static_cast<std::int32_t>(d + i), dates[d]);
        }
    }
    SettleWithAgencies(payroll, company, dates.back(), history);
    if (!bulk.Finish()) throw StoreError(StoreError::Kind::Failed, "The employees' totals could not be written.");
}

} // namespace example
