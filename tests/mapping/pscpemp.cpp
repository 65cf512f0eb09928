#include "mapping/pscpemp.h"

#include "exchange/payrolllevelhandler.h"
#include "host/hostbase/errors.h"
#include "host/ledgerentries/customfields.h"
#include "host/ofxmodel/testhooks.h"
#include "host/wagecalc/employee.h"
#include "mapping/fieldwriter.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/infile.h"
#include "tests/mapping/sent.h"

#include <cstring>
#include <vector>

namespace {

using Levels = CPayrollLevelHandler;
using infile::AddAddress;
using infile::AddIdentity;
using infile::Rows;
using sent::Elements;
using testing::ContainerEq;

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
        const Elements expected = infile::Employee(Rows(record));
        EXPECT_THAT(sent::Of(VXEmployeeToOfxEmployee(Employee(record))), ContainerEq(expected));
        EXPECT_THAT(sent::Of(VXEmployeeToOfxEmployeeMod(Employee(record), false, true)), ContainerEq(expected));
    }
}

class BakeryEmployees : public BakeryTest {};
class GarageEmployees : public GarageTest {};

TEST_F(BakeryEmployees, AreSentAsStored) { ExpectEmployeesSent(); }
TEST_F(GarageEmployees, AreSentAsStored) { ExpectEmployeesSent(); }

// Gives every field a distinct value, so that swapped fields are detected.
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

TEST_F(BakeryEmployees, EveryFieldIsMappedToItsElement) {
    const std::uint32_t record = Employees().at(1);
    FillEverything(record);
    Elements expected = infile::Employee(Rows(record));
    Replace(expected, "ADDRINFO.LAST", "[~ Zorn [~"); // blanks at the ends would be lost
    EXPECT_EQ(expected.find("EMPTAXINFO.EMPFIT.DEDUCTIONAMT")->second, "5000000000.00");
    EXPECT_EQ(expected.find("SICK.HOURS")->second, "1.00028");
    EXPECT_THAT(sent::Of(VXEmployeeToOfxEmployee(Employee(record))), ContainerEq(expected));
}

TEST_F(BakeryEmployees, OwnersWithoutPayAreSentWithoutPayData) {
    const std::uint32_t record = Employees().at(0);
    Rows rows(record);
    EmployeeRecord owner = rows.pay;
    owner.EmployeeType = 3;
    ASSERT_TRUE(EmployeeRecord::Table().Update(record, rows.pay, owner));
    const Elements elements = sent::Of(VXEmployeeToOfxEmployee(Employee(record)));
    EXPECT_THAT(elements, ContainerEq(infile::Employee(Rows(record))));
    EXPECT_FALSE(elements.contains("PAYROLL"));
}

TEST_F(BakeryEmployees, BalancesCanBeSentAlone) {
    const std::uint32_t record = Employees().at(1);
    const Rows rows(record);
    Elements expected{{"SICK", ""},
                      {"SICK.HOURS", sent::Hours(rows.pay.SickAccrued)},
                      {"VACATION", ""},
                      {"VACATION.HOURS", sent::Hours(rows.pay.VacationAccrued)}};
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

TEST_F(BakeryEmployees, UnknownCodesAreSentAsTheirDefaultsAndAreReported) {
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

// If any object cannot be created, no partial employee is sent and no object is leaked.
TEST_F(BakeryEmployees, AreSentWholeOrNotAtAll) {
    const CPayrollEmployee employee = Employee(Employees().at(0));
    const std::int32_t objects = OETestHooks::LiveObjects();
    for (const char* creator :
         {"NewEmployee", "NewPayroll", "NewWage", "NewPayrollAdjustment", "NewEmployeeTaxInfo", "NewEmployeeFit",
          "NewEmployeeSit", "NewEmployeeSui", "NewEmployeeSdi", "NewEmployeeOtherTax", "NewSick", "NewVacation",
          "NewEmployeeDirectDepositInfo", "NewDirectDepositAccount", "NewBankAccount", "NewAddrInfo",
          "NewEmployeeCompliance"}) {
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
