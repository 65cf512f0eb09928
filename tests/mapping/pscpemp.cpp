#include "include/mapping/pscpemp.h"

#include "host/hostbase/errors.h"
#include "host/hostbase/states.h"
#include "host/ledgerentries/customfields.h"
#include "host/ofxmodel/testhooks.h"
#include "host/wagecalc/employee.h"
#include "include/exchange/payrolllevelhandler.h"
#include "include/mapping/fieldwriter.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/sent.h"

#include <cstring>
#include <vector>

namespace {

using Levels = CPayrollLevelHandler;
using sent::Elements;
using testing::ContainerEq;

// An employee as the rows of the company file have it.
struct Rows {
    explicit Rows(std::uint32_t record) : record(record) {
        EXPECT_TRUE(NameRecord::Table().Load(record, name));
        EXPECT_TRUE(EmployeeRecord::Table().Load(record, pay));
        HrData::Table().Load(record, hr);
    }
    std::uint32_t record;
    NameRecord name;
    EmployeeRecord pay;
    HrData hr;
};

std::string ItemID(std::uint32_t record) {
    PayItemRecord item;
    EXPECT_TRUE(PayItemRecord::Table().Load(record, item));
    return std::to_string(item.serviceId);
}

std::string State(VxEnumerations::StateType state) { return sent::Text(GetStateStringInfo(state).c_str()); }

void AddAddress(const Rows& rows, Elements& to) {
    const NameRecord& name = rows.name;
    to.insert({{"ADDRINFO", ""},
               {"ADDRINFO.TITLE", sent::Text(name.salutation)},
               {"ADDRINFO.FIRST", sent::Text(name.first)},
               {"ADDRINFO.MI", sent::Text(name.middle)},
               {"ADDRINFO.LAST", sent::Text(name.last)},
               {"ADDRINFO.INITIALS", sent::Text(name.initials)},
               {"ADDRINFO.PRINTASNAME", sent::Text(name.printAs)},
               {"ADDRINFO.EMAIL", sent::Text(name.email)},
               {"ADDRINFO.ADDR1", sent::Text(name.street1)},
               {"ADDRINFO.ADDR2", sent::Text(name.street2)},
               {"ADDRINFO.CITY", sent::Text(name.city)},
               {"ADDRINFO.STATE", State(name.state)},
               {"ADDRINFO.POSTALCODE", sent::Text(name.zip)},
               {"ADDRINFO.STATELIVED", State(rows.pay.StateLived)},
               {"ADDRINFO.STATEWORKED", State(rows.pay.StateWorked)},
               {"ADDRINFO.PHONE", sent::Text(name.phone1)},
               {"ADDRINFO.ALTPHONE", sent::Text(name.phone2)}});
}

void AddPay(const EmployeeRecord& pay, Elements& to) {
    const std::map<std::int32_t, const char*> periods{{365, "0"}, {52, "1"}, {26, "2"}, {24, "3"},
                                                      {12, "4"},  {4, "5"},  {1, "6"}};
    std::string payClass = "^@~*";
    if (NameRecord name; pay.Class) payClass = CClass(static_cast<std::int32_t>(pay.Class)).GetName().c_str();
    to.insert({{"PAYROLL", ""},
               {"PAYROLL.PAYPERIOD", periods.at(pay.PayPeriod)},
               {"PAYROLL.USETIME", sent::Flag(pay.TimeCardEmployee)},
               {"PAYROLL.PENSIONPLANOVERRIDE", sent::Flag(pay.HasPensionPlan)},
               {"PAYROLL.CLASS", payClass}});
    for (std::size_t i = 0; i < pay.earnings.size(); ++i) {
        const std::string wage = "PAYROLL.WAGE#" + std::to_string(i);
        to.insert({{wage, ""},
                   {wage + ".PITEMID", ItemID(pay.earnings[i].payItem)},
                   {wage + ".RATE", sent::Amount(pay.earnings[i].amount)}});
    }
    for (std::size_t i = 0; i < pay.customItems.size(); ++i) {
        const std::string item = "PAYROLL.PAYROLLADJ#" + std::to_string(i);
        to.insert({{item, ""},
                   {item + ".PITEMID", ItemID(pay.customItems[i].payItem)},
                   {item + ".AMT", sent::Amount(pay.customItems[i].amount)},
                   {item + ".LIMIT", sent::Amount(pay.customItems[i].limit)}});
    }
}

void AddTaxes(const EmployeeRecord& pay, Elements& to) {
    const std::string tax = "EMPTAXINFO.";
    to.insert({{"EMPTAXINFO", ""},
               {tax + "SUBJTOFIT", sent::Flag(pay.FedFilingStatus != 11)},
               {tax + "SUBJTOSOCSEC", sent::Flag(pay.SubjectToSSEC)},
               {tax + "SUBJTOFUTA", sent::Flag(pay.SubjectToFUTA)},
               {tax + "SUBJTOMEDICARE", sent::Flag(pay.SubjectToMCARE)},
               {tax + "QUALIFIESFORAEIC", sent::Flag(pay.SubjectToAEIC)},
               {tax + "ENFORCESUBJTO", sent::Flag(pay.EnforceStandardTaxation)},
               {tax + "DECEASED", sent::Flag(pay.IsDeceased)}});
    if (pay.FedFilingStatus != 11) {
        const std::string fit = tax + "EMPFIT";
        const std::map<std::int32_t, const char*> statuses{{0, "0"}, {1, "1"}, {3, "2"}, {5, "3"}};
        to.insert({{fit, ""},
                   {fit + ".FEDFILINGSTATUS", statuses.at(pay.FedFilingStatus)},
                   {fit + ".ALLOWANCES", std::to_string(pay.FedAllowances)},
                   {fit + ".DEPENDENTCLAIMAMT", sent::Amount(pay.FedDependentAmount)},
                   {fit + ".OTHERINCOME", sent::Amount(pay.FedOtherIncomeAmount)},
                   {fit + ".DEDUCTIONAMT", sent::Amount(pay.FedDeductionAmount)},
                   {fit + ".MULTIPLEJOBS", sent::Flag(pay.FedMultipleJobs)},
                   {fit + ".FEDW4FILINGYEAR", pay.FedW4Year == 2 ? "2" : "1"},
                   {fit + ".EXTRAWITHHOLD", sent::Amount(pay.FedExtra)},
                   {fit + ".TAXTABLEMISCDATA", sent::Text(pay.FederalMisc1)},
                   {fit + ".TAXTABLEMISCDATA", sent::Text(pay.FederalMisc2)},
                   {fit + ".TAXTABLEMISCDATA", sent::Text(pay.FederalMisc3)}});
    }
    if (pay.SubjectToSWH && pay.StateLived) {
        const std::string sit = tax + "EMPSIT";
        to.insert({{sit, ""},
                   {sit + ".STATEFILINGSTATUS", std::to_string(pay.StateFilingStatus)},
                   {sit + ".ALLOWANCES", std::to_string(pay.StateAllowances)},
                   {sit + ".EXTRAWITHHOLD", sent::Amount(pay.StateExtra)},
                   {sit + ".STATE", State(pay.StateLived)},
                   {sit + ".TAXLAWVERSION", std::to_string(pay.StateTaxVersion)},
                   {sit + ".TAXTABLEMISCDATA", sent::Text(pay.StateMisc1)},
                   {sit + ".TAXTABLEMISCDATA", sent::Text(pay.StateMisc2)},
                   {sit + ".TAXTABLEMISCDATA", sent::Text(pay.StateMisc3)}});
    }
    if (pay.SubjectToSUI && pay.suiState) to.insert({{tax + "EMPSUI", ""}, {tax + "EMPSUI.STATE", State(pay.suiState)}});
    if (pay.SubjectToSDI && pay.sdiState) to.insert({{tax + "EMPSDI", ""}, {tax + "EMPSDI.STATE", State(pay.sdiState)}});
    for (std::size_t i = 0; i < pay.localItems.size(); ++i) {
        const EmployeeRecord::LocalItem& item = pay.localItems[i];
        const std::string other = tax + "EMPOTHERTAX#" + std::to_string(i);
        to.insert({{other, ""},
                   {other + ".PITEMID", ItemID(item.payItem)},
                   {other + ".W2NAME", sent::Text(item.w2LocalName)},
                   {other + ".TAXLAWVERSION", std::to_string(item.taxVersion)},
                   {other + ".TAXTABLEMISCDATA", sent::Text(item.misc1)},
                   {other + ".TAXTABLEMISCDATA", sent::Text(item.misc2)},
                   {other + ".TAXTABLEMISCDATA", sent::Text(item.misc3)}});
    }
}

void AddHours(const std::string& name, TimeType balance, std::int16_t accrual, TimeType rate, TimeType limit,
              std::uint8_t clear, Elements& to) {
    to.insert({{name, ""},
               {name + ".HOURS", sent::Hours(balance)},
               {name + ".ACCRUALPERIOD", std::to_string(accrual ? accrual - 1 : 0)},
               {name + ".HOURSPERPERIOD", sent::Hours(rate)},
               {name + ".MAXHOURS", sent::Hours(limit)},
               {name + ".NEWYEARRESET", sent::Flag(clear)}});
}

void AddDeposit(const EmployeeRecord& pay, Elements& to) {
    to.insert({{"EMPDIRDEPINFO", ""}, {"EMPDIRDEPINFO.USEDIRDEP", sent::Flag(!pay.dirDepAccts.empty())}});
    for (std::size_t i = 0; i < pay.dirDepAccts.size(); ++i) {
        const DirDepAcctTag& account = pay.dirDepAccts[i];
        const std::string name = "EMPDIRDEPINFO.DIRDEPACCT#" + std::to_string(i);
        const std::string routing(account.routingNumber, strnlen(account.routingNumber, 10));
        to.insert({{name, ""},
                   {name + ".ACCTNAME", sent::Text(account.name)},
                   {name + ".AMT", sent::Amount(account.amount)},
                   {name + ".BANKACCTTO", ""},
                   {name + ".BANKACCTTO.BANKID", sent::Text(routing)},
                   {name + ".BANKACCTTO.ACCTID", sent::Text(account.accountNumber)},
                   {name + ".BANKACCTTO.ACCTTYPE", std::to_string(account.kind)}});
    }
}

void AddIdentity(const Rows& rows, Elements& to) {
    const auto stamp = [](std::int64_t seconds) { return std::to_string(seconds & 0xFFFFFFFF); };
    char unique[40];
    std::snprintf(unique, sizeof unique, "%X-%d", rows.record, static_cast<std::int32_t>(rows.name.created));
    to.insert({{"EMPID", std::to_string(rows.pay.PayrollServiceID)},
               {"VXUNIQUEID", unique},
               {"CREATETIMESTAMP", stamp(rows.name.created)},
               {"MODTIMESTAMP", stamp(rows.name.modified)}});
}

Elements Expected(const Rows& rows) {
    const EmployeeRecord& pay = rows.pay;
    Elements to{{"SSN", sent::Text(rows.name.taxId)},
                {"EMPTYPE", std::to_string(pay.EmployeeType)},
                {"EMPSEASONALTYPE", std::to_string(pay.HrIsSeasonal)},
                {"EMPGENDER", std::to_string(pay.EmployeeGender)},
                {"HASCUSTOMFIELD", "N"},
                {"DTHIRE", sent::Day(pay.HireDate)},
                {"DTRELEASE", sent::Day(pay.ReleaseDate)},
                {"DTBIRTH", sent::Day(pay.BirthDate)},
                {"JOBTITLE", sent::Text(rows.hr.bytes.data() + 228)},
                {"INACTIVE", sent::Flag(rows.name.hidden)},
                {"EMPNAME", sent::Text(rows.name.name)},
                {"BILLPAYACCT", sent::Text(rows.name.billPayAccount)},
                {"EMPCOMPLIANCE", ""}};
    AddIdentity(rows, to);
    AddAddress(rows, to);
    if (pay.EmployeeType == 3) return to;
    AddPay(pay, to);
    AddTaxes(pay, to);
    AddHours("SICK", pay.SickAccrued, pay.SickAccrualType, pay.SickHrsRate, pay.SickLimit, pay.ClearSick, to);
    AddHours("VACATION", pay.VacationAccrued, pay.VacAccrualType, pay.VacationHrsRate, pay.VacationLimit,
             pay.ClearVacation, to);
    AddDeposit(pay, to);
    return to;
}

std::vector<std::uint32_t> Employees() {
    std::vector<std::uint32_t> records;
    NameRecord name;
    for (std::uint32_t at = 0; (at = NameRecord::Table().LoadNext(at, name, "type = 2")) != 0;) records.push_back(at);
    return records;
}

CPayrollEmployee Employee(std::uint32_t record) { return CPayrollEmployee(static_cast<std::int32_t>(record)); }

void ExpectEmployeesSent() {
    const std::vector<std::uint32_t> records = Employees();
    ASSERT_GE(records.size(), 5u);
    for (const std::uint32_t record : records) {
        const Elements expected = Expected(Rows(record));
        EXPECT_THAT(sent::Of(VXEmployeeToOfxEmployee(Employee(record))), ContainerEq(expected));
        EXPECT_THAT(sent::Of(VXEmployeeToOfxEmployeeMod(Employee(record), false, true)), ContainerEq(expected));
    }
}

class BakeryEmployees : public BakeryTest {};
class GarageEmployees : public GarageTest {};

TEST_F(BakeryEmployees, TravelAsTheFileHasThem) { ExpectEmployeesSent(); }
TEST_F(GarageEmployees, TravelAsTheFileHasThem) { ExpectEmployeesSent(); }

// Every field has a value of its own, so that none can stand for another.
void FillEverything(std::uint32_t record) {
    const Rows before(record);
    Rows now = before;
    NameRecord& name = now.name;
    name.salutation = "Dr.";
    name.first = "Ana";
    name.middle = "Q";
    name.last = " Zorn ";
    name.initials = "AQZ";
    name.printAs = "Ana & Sons <x>";
    name.taxId = "987-65-4320";
    name.email = "ana@example.com";
    name.phone1 = "1";
    name.phone2 = "2";
    name.billPayAccount = "B-3";
    name.street1 = "Street 4";
    name.street2 = "Floor 5";
    name.city = "Dover";
    name.zip = "19901";
    name.state = 9;
    EmployeeRecord& pay = now.pay;
    pay.EmployeeType = 2;
    pay.StateLived = 10;
    pay.StateWorked = 11;
    pay.suiState = 12;
    pay.sdiState = 13;
    pay.FedFilingStatus = 5;
    pay.FedAllowances = 6;
    pay.FedDependentAmount = BalFromCents(101);
    pay.FedOtherIncomeAmount = BalFromCents(-102);
    pay.FedDeductionAmount = BalFromCents(5'000'000'000'00);
    pay.FedExtra = refBalEmptyDollar;
    pay.FedMultipleJobs = 1;
    pay.FedW4Year = 2;
    pay.FederalMisc1 = "f1", pay.FederalMisc3 = "f3";
    pay.StateMisc1 = "s1", pay.StateMisc2 = "s2", pay.StateMisc3 = "s3";
    pay.StateFilingStatus = 7;
    pay.StateAllowances = 8;
    pay.StateExtra = BalFromCents(103);
    pay.StateTaxVersion = 9;
    pay.SubjectToFUTA = 0;
    pay.SubjectToAEIC = 1;
    pay.EnforceStandardTaxation = 1;
    pay.IsDeceased = 1;
    pay.PayPeriod = 12;
    pay.TimeCardEmployee = 1;
    pay.HasPensionPlan = 1;
    pay.ReleaseDate = DateType32(12, 31, 2023);
    pay.SickAccrued = {3601, 0}, pay.SickAccrualType = 3, pay.SickHrsRate = {1800, 0}, pay.SickLimit = {7200, 0};
    pay.VacationAccrued = {-5400, 0}, pay.VacAccrualType = 2, pay.VacationHrsRate = {900, 0}, pay.ClearVacation = 1;
    pay.customItems.at(0).limit = QntyCreate(true, 5, 50000, true);
    pay.localItems.at(0).taxVersion = 14;
    pay.localItems.at(0).misc1 = "l1", pay.localItems.at(0).misc3 = "l3";
    std::strcpy(now.hr.bytes.data() + 228, "Confectioner");
    ASSERT_TRUE(NameRecord::Table().Update(record, before.name, now.name));
    ASSERT_TRUE(EmployeeRecord::Table().Update(record, before.pay, now.pay));
    ASSERT_NE(HrData::Table().Insert(now.hr, record), 0u);
}

void Replace(Elements& elements, const std::string& name, const std::string& text) {
    elements.erase(name);
    elements.emplace(name, text);
}

TEST_F(BakeryEmployees, EveryFieldHasItsPlace) {
    const std::uint32_t record = Employees().at(1);
    FillEverything(record);
    Elements expected = Expected(Rows(record));
    Replace(expected, "ADDRINFO.LAST", "[~ Zorn [~"); // blanks at the ends would be lost
    EXPECT_EQ(expected.find("EMPTAXINFO.EMPFIT.DEDUCTIONAMT")->second, "5000000000.00");
    EXPECT_EQ(expected.find("SICK.HOURS")->second, "1.00028");
    EXPECT_THAT(sent::Of(VXEmployeeToOfxEmployee(Employee(record))), ContainerEq(expected));
}

TEST_F(BakeryEmployees, OwnersWithoutPayTravelWithoutPayData) {
    const std::uint32_t record = Employees().at(0);
    Rows rows(record);
    EmployeeRecord owner = rows.pay;
    owner.EmployeeType = 3;
    ASSERT_TRUE(EmployeeRecord::Table().Update(record, rows.pay, owner));
    const Elements elements = sent::Of(VXEmployeeToOfxEmployee(Employee(record)));
    EXPECT_THAT(elements, ContainerEq(Expected(Rows(record))));
    EXPECT_FALSE(elements.contains("PAYROLL"));
}

TEST_F(BakeryEmployees, BalancesTravelAlone) {
    const std::uint32_t record = Employees().at(1);
    const Rows rows(record);
    Elements expected{{"SICK", ""},     {"SICK.HOURS", sent::Hours(rows.pay.SickAccrued)},
                      {"VACATION", ""}, {"VACATION.HOURS", sent::Hours(rows.pay.VacationAccrued)}};
    AddIdentity(rows, expected);
    EXPECT_THAT(sent::Of(VXEmployeeToOfxEmployeeMod(Employee(record), true, false)), ContainerEq(expected));
    AddAddress(rows, expected);
    expected.emplace("SSN", rows.name.taxId);
    EXPECT_THAT(sent::Of(VXEmployeeToOfxEmployeeMod(Employee(record), true, true)), ContainerEq(expected));
}

TEST_F(BakeryEmployees, CustomFieldsEndAtTheFirstWithoutLabel) {
    CustomNameFields fields{};
    fields.changed = 1;
    const auto define = [&](std::int32_t at, const char* label, bool forEmployees) {
        std::strcpy(fields.fields[at].label, label);
        fields.fields[at].forEmployees = forEmployees;
    };
    define(0, "Locker", true);
    define(1, "Route", false);
    define(3, "Shoe size", true);
    define(5, "", true);
    define(6, "Never", true);
    ASSERT_TRUE(SaveCustomNameFields(&fields));
    CPayrollEmployee employee = Employee(Employees().at(0));
    employee.SetCustomFieldValue(3, "41");
    employee.SetCustomFieldValue(1, "North");
    const auto result = VXEmployeeToOfxEmployee(employee);
    ASSERT_EQ(result->GetNumCustomField(), 2u);
    EXPECT_EQ(result->GetCustomField(0)->GetFieldName(), "Locker");
    EXPECT_EQ(result->GetCustomField(0)->GetFieldValue(), "^@~*");
    EXPECT_EQ(result->GetCustomField(1)->GetFieldName(), "Shoe size");
    EXPECT_EQ(result->GetCustomField(1)->GetFieldValue(), "41");
    EXPECT_TRUE(result->GetHasCustomField());
}

TEST_F(BakeryEmployees, UnknownCodesTravelAsTheirDefaultsAndAreReported) {
    CPayrollEmployee employee = Employee(Employees().at(0));
    employee.SetPayPeriod(13);
    employee.SetEmployeeGender(7);
    employee.SetHrIsSeasonal(9);
    employee.SetFedFilingStatus(2);
    TakeReportedErrors();
    desk.AnswerText("Error 1801");
    const auto result = VXEmployeeToOfxEmployee(employee);
    EXPECT_EQ(result->GetPayroll()->GetPayPeriod(), 4);
    EXPECT_EQ(result->GetEmployeeGender(), 0);
    EXPECT_EQ(result->GetEmployeeSeasonalType(), 0);
    EXPECT_EQ(result->GetEmployeeTaxInfo()->GetEmployeeFit()->GetFederalFilingStatus(), 0);
    EXPECT_TRUE(log.Has("PS_ERROR: Cannot convert VX pay period to OFX\n"));
    EXPECT_TRUE(log.Has("PS_ERROR: Cannot convert VX employee gender to OFX\n"));
    EXPECT_TRUE(log.Has("PS_ERROR: Cannot convert VX Seasonal type to OFX\n"));
    const std::vector<ReportedError> errors = TakeReportedErrors();
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_EQ(errors[0].error, 1801);
    EXPECT_EQ(errors[0].detail, 10000);
}

TEST_F(BakeryEmployees, TheSeasonalKindCanBeSwitchedOff) {
    const auto sends = [] {
        return VXEmployeeToOfxEmployee(Employee(Employees().at(0)))->ValidateTag(OE_ID_HALVPS_EMPSEASONALTYPE);
    };
    EXPECT_TRUE(sends());
    WriteFile("Components/Payroll/PAYSTAT.DAT", "[SeasonalIndicator]\nEnableSeasonalTag=0\n");
    EXPECT_FALSE(sends());
}

// Whatever cannot be made: no half employee is sent, and nothing is left behind.
TEST_F(BakeryEmployees, AreSentWholeOrNotAtAll) {
    const CPayrollEmployee employee = Employee(Employees().at(0));
    const std::int32_t objects = OETestHooks::LiveObjects();
    for (const char* creator : {"NewEmployee", "NewPayroll", "NewWage", "NewPayrollAdjustment", "NewEmployeeTaxInfo",
                                "NewEmployeeFit", "NewEmployeeSit", "NewEmployeeSui", "NewEmployeeSdi",
                                "NewEmployeeOtherTax", "NewSick", "NewVacation", "NewEmployeeDirectDepositInfo",
                                "NewDirectDepositAccount", "NewBankAccount"}) {
        OETestHooks::Get().refused = {{creator, 1}};
        log.checks.clear();
        EXPECT_EQ(VXEmployeeToOfxEmployee(employee), nullptr) << creator;
        ASSERT_FALSE(log.checks.empty()) << creator;
        EXPECT_NE(log.checks[0].find("pOfxFactory->" + std::string(creator) + "()) !=0))"), std::string::npos);
        EXPECT_EQ(OETestHooks::LiveObjects(), objects) << creator;
        OETestHooks::Reset();
    }
    OETestHooks::Get().noFactory = true;
    log.checks.clear();
    EXPECT_EQ(VXEmployeeToOfxEmployeeMod(employee, false, true), nullptr);
    EXPECT_THAT(log.checks, testing::ElementsAre("((pOfxFactory = OEDataObj::GetFactory())!=0)"));
}

} // namespace
