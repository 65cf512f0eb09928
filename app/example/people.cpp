#include "app/example/people.h"

#include "app/example/store.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/states.h"
#include "host/wagecalc/employee.h"

#include <cstdio>
#include <cstring>

namespace example {
namespace {

struct PersonPlan {
    const char* first;
    const char* last;
    Job job;
    std::int64_t rate;
    bool directDeposit;
};

// Larger companies repeat these with other last names.
constexpr PersonPlan plans[] = {
    {"Rosa", "Albers", Job::Owner, 3'200'00, true}, {"Tomas", "Berg", Job::Baker, 24'50, true},
    {"Nadia", "Clemens", Job::Clerk, 17'25, false}, {"Emil", "Dorn", Job::Apprentice, 16'00, false},
    {"Vera", "Eklund", Job::Left, 21'00, true},     {"Oskar", "Falk", Job::Seller, 1'400'00, true},
    {"Lena", "Gruber", Job::Driver, 19'75, false},  {"Ivan", "Holt", Job::Helper, 16'50, true},
};

// The owner's pay in a company with a year of payroll. The 17th paycheck of a year passes the Social Security limit.
constexpr std::int64_t highSalary = 10'400'00;

DirDepAcctTag Account(const Bank& bank, std::int32_t number, std::int16_t kind, BalType amount) {
    DirDepAcctTag account;
    std::snprintf(account.name, sizeof account.name, "%s", bank.name);
    std::memcpy(account.routingNumber, bank.routingNumber, std::strlen(bank.routingNumber));
    std::snprintf(account.accountNumber, sizeof account.accountNumber, "%s", bank.AccountOf(number).c_str());
    account.kind = kind;
    account.amount = amount;
    return account;
}

void SetDeposit(CPayrollEmployee& employee, const PersonPlan& plan, std::int32_t number) {
    const bool two = plan.job == Job::Owner; // a fixed sum to savings, the rest to checking
    employee.SetUseDirDep(1);
    employee.SetNumDirDep(two ? 2 : 1);
    if (two) {
        employee.SetDirDepAcct(0, Account(savingsBank, number, DepositToSavings, BalFromCents(ownersSavingsCents)));
    }
    employee.SetDirDepAcct(two ? 1 : 0, Account(checkingBank, number, DepositToChecking, refBalEmptyDollar));
}

void SetPay(CPayrollEmployee& employee, const PersonPlan& plan, const Items& items) {
    const bool salary = plan.job == Job::Owner || plan.job == Job::Seller;
    const auto earn = [&](std::int32_t item, std::int64_t cents) {
        const std::int16_t at = employee.GetNumEarnings();
        employee.EarningsInsert(at);
        employee.SetEarningsPayItem(at, CCPayItem(item));
        employee.SetEarningsAmount(at, BalFromCents(cents));
    };
    earn(salary ? items.salary : items.hourly,
         plan.rate * (salary ? PaidBiweekly : 1)); // a year's salary, an hour's pay
    if (!salary) earn(items.overtime, plan.rate * 3 / 2);
    if (plan.job == Job::Owner || plan.job == Job::Baker) {
        employee.CustomItemsInsert(0);
        employee.SetCustomItemsPayItem(0, CCPayItem(items.health));
        employee.SetCustomItemsAmount(0, BalFromCents(-healthPremiumCents));
    }
    employee.LocalItemsInsert(0);
    employee.SetLocalItemsPayItem(0, CCPayItem(items.cityTax));
    employee.SetLocalItemsLocality(0, cityLocality);
    employee.SetLocalItemsW2LocalName(0, "NYC");
}

void SetTaxes(CPayrollEmployee& employee, const PersonPlan& plan) {
    constexpr std::int32_t single = 0, married = 1;
    const auto state = GetStateTypeFromString("NY");
    employee.SetStateLived(state);
    employee.SetStateWorked(state);
    employee.SetSUIState(state);
    employee.SetSDIState(state);
    employee.SetFedFilingStatus(plan.job == Job::Owner ? married : single);
    employee.SetFedAllowances(plan.job == Job::Clerk ? 2 : 1);
    employee.SetStateAllowances(1);
    employee.SetSubjectToSSEC(1);
    employee.SetSubjectToMCARE(1);
    employee.SetSubjectToFUTA(1);
}

CPayrollEmployee MakeEmployee(const PersonPlan& plan, std::int32_t number, DateType32 hired, const Items& items) {
    CPayrollEmployee employee(CPayrollEmployee::newRecord);
    char last[40], taxId[16], phone[24], street[40];
    const std::int32_t round = number / static_cast<std::int32_t>(std::size(plans));
    std::snprintf(last, sizeof last, round == 0 ? "%s" : "%s-%d", plan.last, round);
    std::snprintf(
        taxId, sizeof taxId, "%03d-%02d-%04d", 100 + number / 9000 % 500, 10 + number % 89, 1000 + number % 9000);
    std::snprintf(phone, sizeof phone, "(212) 555-%04d", 100 + number % 9000);
    std::snprintf(street, sizeof street, "%d Mill Street", 10 + number);
    employee.SetType(EmployeeName);
    employee.SetName(NameMerge(plan.first, "", last, false));
    employee.SetFirst(plan.first);
    employee.SetLast(last);
    employee.SplitNameFillInitials();
    employee.SetPrintAs(NameMerge(plan.first, "", last, false));
    employee.SetTaxID(taxId);
    employee.SetTel1(phone);
    employee.SetEmail((std::string(plan.first) + "@example.com").c_str());
    employee.UpdateAddress(street, "", "New York", GetStateTypeFromString("NY"), "10013");
    employee.SetEmployeeType(plan.job == Job::Owner ? OfficerEmployee : RegularEmployee);
    employee.SetEmployeeGender(static_cast<std::int16_t>(1 + number % 2));
    employee.SetHrIsSeasonal(plan.job == Job::Helper ? 1 : 2);
    employee.SetBirthDate(DateType32(1 + number % 12, 1 + number % 28, 1970 + number % 30));
    employee.SetHireDate(hired);
    employee.SetPayPeriod(PaidBiweekly);
    SetTaxes(employee, plan);
    SetPay(employee, plan, items);
    return employee;
}

} // namespace

std::vector<Person> MakePeople(const Size& size, bool directDeposit, DateType32 first, DateType32 newest,
                               const Items& items) {
    std::vector<Person> people;
    people.reserve(static_cast<std::size_t>(size.employees));
    for (std::int32_t i = 0; i < size.employees; ++i) {
        PersonPlan plan = plans[static_cast<std::size_t>(i) % std::size(plans)];
        if (plan.job == Job::Owner && size.payDates >= PaidBiweekly) plan.rate = highSalary;
        Person person{.job = plan.job, .rate = plan.rate, .directDeposit = directDeposit && plan.directDeposit};
        person.hired = DateSub(first, 400 + i % 90);
        CPayrollEmployee employee = MakeEmployee(plan, i, person.hired, items);
        if (person.directDeposit) SetDeposit(employee, plan, i);
        if (plan.job == Job::Left) {
            person.released = DateSub(newest, 40);
            employee.SetReleaseDate(person.released);
        }
        if (plan.job == Job::Apprentice) {
            person.inactive = true;
            employee.SetIsHidden(true);
        }
        Store(employee, WriteNew);
        person.record = employee.GetRecNum();
        people.push_back(person);
    }
    return people;
}

} // namespace example
