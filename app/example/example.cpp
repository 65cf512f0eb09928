#include "app/example/example.h"

#include "app/example/items.h"
#include "app/example/names.h"
#include "app/example/payroll.h"
#include "app/example/people.h"
#include "app/example/services.h"
#include "app/example/store.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/companysettings/users.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/storefailures.h"
#include "host/storehost/transactionguards.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace example {
namespace {

struct Profile {
    const char* name;
    const char* legalName;
    const char* employerId;
    const char* street;
    const char* bank;
    std::span<const char* const> workersCompCodes;
    History history = History::WithPayrollAhead;
};

constexpr char routingNumber[] = "021000021", accountNumber[] = "200300400"; // of every company's bank account
constexpr const char* bakeryCodes[] = {"2003 Baking", "7380 Delivery", "8017 Shop", "8810 Office"};

constexpr Profile bakery{
    bakeryName, "Morning Mill Bakery Inc.", bakeryEin, "10 Mill Street", "First Mill Bank", bakeryCodes};
constexpr Profile garage{garageName, "Corner Garage LLC", garageEin, "4 Canal Street", "Harbor Savings", {}};
constexpr Profile bookshop{
    bookshopName, "Lantern Books LLC", bookshopEin, "27 Chapel Street", "Harbor Savings", {}, History::WithTaxesDue};
constexpr Profile florist{floristName, "Bluebell Flowers LLC", "13-3456712", "9 Garden Row", "First Mill Bank", {}};
constexpr Profile cafe{
    cafeName, "Juniper Cafe LLC", cafeEin, "31 Market Street", "Harbor Savings", {}, History::UpToToday};

std::int32_t MakeAccount(const char* name, std::int16_t type, const char* bank = "") {
    CAccnt account(CAccnt::newRecord);
    account.SetName(name);
    account.SetType(type);
    if (bank[0] != '\0') {
        account.EditFields().bankName = bank;
        account.EditFields().routingNumber = routingNumber;
        account.EditFields().number = accountNumber;
        account.EditFields().ePayKind = EPayAccountChecking;
    }
    Store(account, WriteNew);
    return account.GetRecNum();
}

std::int32_t MakeVendor(const char* name, const char* street, const char* city) {
    CName vendor(CName::newRecord);
    vendor.SetName(name);
    vendor.SetType(VendorName);
    vendor.EditFields().street1 = street;
    vendor.EditFields().city = city;
    vendor.EditFields().state = GetStateTypeFromString("NY");
    vendor.EditFields().zip = "12205";
    Store(vendor, WriteNew);
    return vendor.GetRecNum();
}

void MakeWorkersCompCode(const char* name) {
    CWorkersCompCode code(CWorkersCompCode::newRecord);
    code.SetName(name);
    Store(code, WriteNew);
}

void SetPreferences(const Profile& profile, const Accounts& accounts) {
    PrefsTag& prefs = *PrefGetPrefHandle();
    const auto state = GetStateTypeFromString("NY");
    prefs.SetPayrollSetting(PayrollOn);
    prefs.SetCompanyName(profile.name);
    prefs.SetLegalName(profile.legalName);
    prefs.SetEmpID(profile.employerId);
    prefs.SetLegalAddr1(profile.street);
    prefs.SetLegalCity("New York");
    prefs.SetLegalState(state);
    prefs.SetLegalZip("10013");
    prefs.SetMailAddr1(profile.street);
    prefs.SetMailCity("New York");
    prefs.SetMailState(state);
    prefs.SetMailZip("10013");
    prefs.SetStrtAddrEnabled(StreetSameAsMailing);
    prefs.SetAddr1(profile.street);
    prefs.SetCity("New York");
    prefs.SetState(state);
    prefs.SetZip("10013");
    prefs.SetAddressLines({profile.street, "New York, NY 10013"});
    prefs.SetPhoneNum("(212) 555-0100");
    prefs.SetUseClasses(1);
    prefs.SetWarnDupCheck(1);

    CPayrollDynPrefs& payroll = *GetPPayrollDynPrefs();
    CoPayAcct bank;
    std::strcpy(bank.bankName, profile.bank);
    std::memcpy(bank.routingNumber, routingNumber, std::strlen(routingNumber));
    std::strcpy(bank.accountNumber, accountNumber);
    AContact contact;
    std::strcpy(contact.text, "Rosa Albers");
    std::strcpy(contact.firstName, "Rosa");
    std::strcpy(contact.lastName, "Albers");
    std::strcpy(contact.title, "Owner");
    std::strcpy(contact.phone, "(212) 555-0100");
    std::strcpy(contact.eMail, "office@example.com");
    constexpr std::int16_t semiweekly = 2;
    const bool stored =
        PrefsWriteAll(PrefGroupCompany) && payroll.SetServiceBankAccount(bank) &&
        payroll.SetServiceLiabAccnt(CAccnt(accounts.bank), nullptr) && payroll.SetContact(contact) &&
        payroll.SetPrincipalName("Rosa Albers") && payroll.SetPrincipalFirstName("Rosa") &&
        payroll.SetPrincipalLastName("Albers") && payroll.SetPrincipalTitle("Owner") &&
        payroll.SetTaxPaymentFrequency(semiweekly) && GetPDynPrefs()->SetEmailAddress("office@example.com") &&
        GetPDynPrefs()->SetPsTaxFormContact("Rosa Albers") && GetPDynPrefs()->SetPsTaxFormPhone("(212) 555-0100");
    if (!stored) throw StoreError(StoreError::Kind::Failed, "The example company's preferences could not be stored.");
}

// Uses one host transaction, so the company is written completely or not at all.
void Fill(const Profile& profile, bool directDeposit, const Size& size, const std::vector<DateType32>& dates) {
    const FailureWatch writes;
    RollbackOnExit transaction;
    Company company;
    company.accounts = {
        .bank = MakeAccount("Checking", BankAccount, profile.bank),
        .expenses = CAccnt::FindSpecial(PayrollExpenses).GetRecNum(),
        .liabilities = CAccnt::FindSpecial(PayrollLiabilities).GetRecNum(),
        .depositLiabilities = CAccnt::FindSpecial(DirectDepositLiabilities).GetRecNum(),
        .equity = CAccnt::FindSpecial(OpeningBalances).GetRecNum(),
    };
    SetPreferences(profile, company.accounts);
    company.treasury = MakeVendor("Federal Treasury", "1 Revenue Plaza", "Albany");
    company.state = MakeVendor("State Tax Office", "8 Capitol Road", "Albany");
    company.insurer = MakeVendor("Old Oak Insurance", "70 Harbor Street", "Troy");
    MakeVendor("Flour & Grain Supply", "5 Dock Road", "Troy");
    CClass department(CClass::newRecord);
    department.SetName("Shop");
    Store(department, WriteNew);
    company.department = department.GetRecNum();
    for (const char* code : profile.workersCompCodes) MakeWorkersCompCode(code);

    const DateType32 newest = dates.empty() ? GetSystemDate() : dates.back();
    company.items = MakeItems(company.accounts, company);
    company.people = MakePeople(size, directDeposit, dates.empty() ? newest : dates.front(), newest, company.items);
    MakePayroll(company, dates, profile.history);
    if (writes.Failed() || !transaction.Commit())
        throw StoreError(StoreError::Kind::Failed, "The example company could not be written.");
}

void StartFile(const std::string& path) {
    CompanyFile::Create(path, "Rosa");
    StoreUser({.name = "Rosa", .owner = true, .admin = true});
}

void Make(const std::string& path, const Profile& profile, bool directDeposit, const Size& size) {
    StartFile(path);
    Fill(profile, directDeposit, size, PayDates(size));
}

// Every other Friday from the first one of last year's October, up to yesterday. A year's first is on January 7 or
// later.
std::vector<DateType32> PayDatesSinceOctober() {
    const DateType32 someFriday(1, 2, 1970);
    const DateType32 today = GetSystemDate();
    DateType32 friday(10, 1, today.GetYear() - 1);
    while (DateMinusDate(friday, someFriday) % daysInWeek != 0) friday = IncDate(friday);
    std::vector<DateType32> dates;
    for (;; friday = DateAdd(friday, payPeriodDays)) {
        DateType32 date = friday;
        while (!DateIsBusinessDay(date)) date = DateSub(date, 1);
        if (!(date < today)) return dates;
        dates.push_back(date);
    }
}

} // namespace

std::vector<DateType32> PayDates(const Size& size) {
    std::vector<DateType32> dates;
    const bool given = !size.newest.IsZero();
    DateType32 newest = given ? size.newest : DateAdd(GetSystemDate(), daysInWeek);
    while (!given && !DateIsBusinessDay(newest)) newest = IncDate(newest);
    for (std::int32_t i = size.payDates - 1; i >= 0; --i) {
        DateType32 date = DateSub(newest, payPeriodDays * i);
        while (!given && !DateIsBusinessDay(date)) date = DateSub(date, 1);
        dates.push_back(date);
    }
    return dates;
}

void MakeBakery(const std::string& path, const Size& size) { Make(path, bakery, true, size); }
void MakeGarage(const std::string& path, const Size& size) { Make(path, garage, false, size); }
void MakeBookshop(const std::string& path, const Size& size) { Make(path, bookshop, false, size); }
void MakeFlorist(const std::string& path, const Size& size) { Make(path, florist, true, size); }

void MakeCafe(const std::string& path) {
    const std::vector<DateType32> dates = PayDatesSinceOctober();
    StartFile(path);
    Fill(cafe, false, {.employees = 3, .payDates = static_cast<std::int32_t>(dates.size()), .newest = dates.back()},
         dates);
}

} // namespace example
