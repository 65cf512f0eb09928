#include "mapping/pscpempdownload.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/companysettings/prefs.h"
#include "host/hostbase/query.h"
#include "host/hostbase/states.h"
#include "host/hostshell/application.h"
#include "host/ledgerentries/customfields.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"
#include "host/wagecalc/employee.h"
#include "mapping/namedictionaries.h"
#include "mapping/predownload.h"
#include "mapping/pscpemp.h"
#include "mapping/pscutil.h"
#include "mapping/recordids.h"
#include "tests/fixture/fixture.h"
#include "tests/mapping/failedreads.h"
#include "tests/mapping/infile.h"

#include <cstring>
#include <functional>
#include <vector>

namespace {

using infile::Rows;
using sent::Elements;
using testing::ContainerEq;
using Mod = OEEmployeeMod;

// Returns all that a download of employees can write, as text.
std::string Everything() {
    std::string text = std::to_string(GetPPayrollDynPrefs()->GetLocalNextEmployeeID());
    for (const char* table : {"name", "employee", "employee_hr", "sales_rep", "compliance_setting"}) {
        Statement rows(std::string("SELECT * FROM ") + table);
        while (rows.Step())
            for (int i = 0; i < rows.Columns(); ++i) text.append(rows.Text(i)).append("|");
    }
    return text;
}

std::int64_t Count(const char* table) {
    Statement count(std::string("SELECT count(*) FROM ") + table);
    count.Step();
    return count.Int(0);
}

// Returns the stored employee without what identifies the record in its file.
Elements Content(const CPayrollEmployee& employee) {
    Elements elements = infile::Employee(Rows(static_cast<std::uint32_t>(employee.GetRecNum())));
    for (const char* name : {"VXUNIQUEID", "CREATETIMESTAMP", "MODTIMESTAMP"}) elements.erase(name);
    return elements;
}

void Replace(Elements& elements, const std::string& name, const std::string& text) {
    elements.erase(name);
    elements.emplace(name, text);
}

void AddField(Mod& change, const std::string& name, const char* value) {
    auto* const field = new OECustomField;
    field->SetFieldName(name);
    field->SetFieldValue(value);
    change.AppendCustomField(field);
    change.SetHasCustomField(true);
}

void AddSetting(Mod& change, const char* name, const char* value) {
    if (!change.GetEmployeeCompliance()) change.SetEmployeeCompliance(new OEEmployeeCompliance);
    auto* const setting = new OEEmployeeComplianceSetting;
    setting->SetDomain("Tax");
    setting->SetState("NY");
    setting->SetName(name);
    setting->SetValue(value);
    setting->SetRulesVersion("7");
    change.GetEmployeeCompliance()->AppendEmployeeComplianceSetting(setting);
}

std::vector<std::string> Settings(const CPayrollEmployee& employee) {
    std::vector<VXComplianceItemSettingGroup> groups;
    employee.GetDomainComplianceSettingData("Tax", groups);
    std::vector<std::string> texts;
    for (const auto& group : groups)
        for (const auto& one : group.settings)
            texts.push_back(group.state.str() + ' ' + one.name.str() + '=' + one.value.str() + ' ' +
                            std::to_string(one.rulesVersion));
    return texts;
}

// The bakery's employees have the IDs 1 to 8, and its payroll items their record numbers.
class EmployeeDownload : public BakeryTest {
public:
    static constexpr std::int16_t officer = 1, baker = 2, last = 8;

    EmployeeDownload() {
        RunSql("UPDATE employee SET PayrollServiceID = (SELECT count(*) FROM employee e WHERE e.rec <= employee.rec)");
        EdListViewIter items(GetPayItemListPtr(), AllRecordsView, ShowInactive);
        CCPayItem item;
        for (items.First(item); item.IsValid(); items.Next(item)) {
            item.SetPayrollServiceID(static_cast<std::int16_t>(item.GetRecNum()));
            EXPECT_TRUE(item.Save());
        }
        EXPECT_TRUE(GetPPayrollDynPrefs()->SetLocalNextEmployeeID(last + 1));
    }

    static CPayrollEmployee Stored(std::int32_t id) {
        CPayrollEmployee employee;
        VXWendraEmpIDToEmp(employee, id);
        return employee;
    }
    static std::unique_ptr<Mod> Whole(std::int32_t id) { return VXEmployeeToOfxEmployeeMod(Stored(id), false, true); }
    static std::unique_ptr<Mod> Empty(std::int32_t id) {
        auto change = std::make_unique<Mod>();
        change->SetEmployeeID(std::to_string(id));
        return change;
    }
    // The baker's data under another ID and name.
    static std::unique_ptr<Mod> Newcomer(std::int32_t id) {
        auto change = Whole(baker);
        change->SetEmployeeID(std::to_string(id));
        change->GetAddrInfo()->SetLast("Newman");
        return change;
    }
    bool Download(const std::unique_ptr<Mod>& change, bool hoursOnly = false) {
        const auto employee = OfxEmployeeModToVXPayrollEmployee(change.get(), nullptr, nullptr, created, hoursOnly);
        EXPECT_FALSE(employee ? employee->HoldsWriteLock() : created);
        return employee != nullptr;
    }
    void TakeJobTitles() { WriteFile("VXData.ini", "[JobTitleMandateInitiative]\nEmployeeJobTitleInOFXEnabled=1\n"); }

    bool created = false;
};

// Gives the fields distinct values, so that swapped fields are detected.
void Vary(CPayrollEmployee& e) {
    e.SetSalutation("Dr."), e.SetMi("Q"), e.SetLast("Zorn "), e.SetName("Tomas Q Zorn "), e.SetInitials("XYZ");
    e.SetTel2("2"), e.SetBillPayAccount("B-3"), e.SetHrJobTitle("Confectioner"), e.SetEmployeeType(StatutoryEmployee);
    e.UpdateAddress("Street 4", "Floor 5", "Dover", 9, "19901");
    e.SetStateLived(10), e.SetStateWorked(11), e.SetSUIState(12), e.SetSDIState(13);
    e.SetFedFilingStatus(5), e.SetFedAllowances(6), e.SetFedMultipleJobs(1), e.SetFedW4Year(W4SecondForm);
    e.SetFedDependentAmount(BalFromCents(101)), e.SetFedOtherIncomeAmount(BalFromCents(-102));
    e.SetFedDeductionAmount(BalFromCents(5'000'000'000'00)), e.SetFedExtra(refBalEmptyDollar);
    e.SetFederalMisc1("f1"), e.SetFederalMisc2("f2"), e.SetFederalMisc3("f3");
    e.SetStateMisc1("s1"), e.SetStateMisc2("s2"), e.SetStateMisc3("s3");
    e.SetStateFilingStatus(7), e.SetStateAllowances(8), e.SetStateExtra(BalFromCents(103)), e.SetStateTaxVersion(9);
    e.SetSubjectToFUTA(0), e.SetSubjectToAEIC(1), e.SetEnforceStandardTaxation(1), e.SetIsDeceased(1);
    e.SetPayPeriod(PaidMonthly), e.SetTimeCardEmployee(1), e.SetHasPensionPlan(1);
    e.SetSickAccrued({3601, 0}), e.SetSickAccrualType(3), e.SetSickHrsRate({1800, 0}), e.SetSickLimit({7200, 0});
    e.SetVacationAccrued({-5400, 0}), e.SetVacAccrualType(2), e.SetVacationHrsRate({900, 0}), e.SetClearVacation(1);
    e.SetCustomItemsLimit(0, QntyCreate(true, 5, 50000, true));
    e.SetLocalItemsTaxVersion(0, 14), e.SetLocalItemsLocalMisc1(0, "l1"), e.SetLocalItemsLocalMisc3(0, "l3");
    CClass ovens(CClass::newRecord);
    ASSERT_TRUE(ovens.SaveQualifiedName("Ovens", 0));
    GetOfxNameDictionaries().classes.Add("Ovens", ovens.GetRecNum());
    e.SetClass(ovens);
    ASSERT_TRUE(e.Save());
}

TEST_F(EmployeeDownload, UploadedEmployeesComeBackAsTheyWereAndOnlyOnce) {
    TakeJobTitles();
    CPayrollEmployee varied = Stored(baker);
    Vary(varied);
    CPayrollEmployee exempt = Stored(last);
    exempt.SetSubjectToSWH(0), exempt.SetSubjectToSUI(0);
    ASSERT_TRUE(exempt.Save());
    ASSERT_TRUE(GetPPayrollDynPrefs()->SetLocalNextEmployeeID(1));
    for (std::int16_t id = 1; id <= last; ++id) {
        const Elements before = Content(Stored(id));
        const auto change = Whole(id);
        ASSERT_TRUE(Stored(id).DeleteElement());
        for (const bool first : {true, false}) {
            ASSERT_TRUE(Download(change)) << id;
            EXPECT_EQ(created, first);
            EXPECT_THAT(Content(Stored(id)), ContainerEq(before));
        }
        EXPECT_FALSE(Stored(id).GetToSend());
        EXPECT_EQ(GetPPayrollDynPrefs()->GetLocalNextEmployeeID(), id + 1);
    }
    EXPECT_EQ(Stored(baker).GetTimeCardState(), UsesTimeCards);
    EXPECT_EQ(Stored(officer).GetTimeCardState(), UsesNoTimeCards);
    EXPECT_EQ(Stored(baker).GetLocalItemsLocality(0), varied.GetLocalItemsPayItem(0).GetLocality());
    ASSERT_TRUE(Download(Whole(officer)));
    EXPECT_EQ(GetPPayrollDynPrefs()->GetLocalNextEmployeeID(), last + 1); // never lowered
}

TEST_F(EmployeeDownload, APartialModificationLeavesTheRestAlone) {
    Elements expected = Content(Stored(officer));
    const auto change = Empty(officer);
    change->SetEmployeeName("Not Used");
    change->SetJobTitle("Ignored without the switch");
    auto* const address = new OEAddrInfo;
    change->SetAddrInfo(address);
    address->SetLast("Marsh");
    address->SetCity("Albany");
    address->SetEmail(ofx::EmptyText);
    address->SetPrintAsName(ofx::NoValue);
    CName vendor(CName::newRecord); // the last name alone is not the employee's name, so it may be taken
    ASSERT_TRUE(vendor.SaveQualifiedName("Marsh", VendorName));
    OEPayrollUpdateData data;
    EXPECT_TRUE(CPreDownloadDataManager().ProcessOfxEmployeeMod(change.get(), &data));
    ASSERT_TRUE(Download(change));
    Replace(expected, "ADDRINFO.LAST", "Marsh");
    Replace(expected, "EMPNAME", "Rosa Marsh");
    Replace(expected, "ADDRINFO.CITY", "Albany");
    Replace(expected, "ADDRINFO.EMAIL", ofx::NoValue);
    EXPECT_THAT(Content(Stored(officer)), ContainerEq(expected));
    EXPECT_EQ(Stored(officer).GetAddr(2), "Albany, NY 10013");
}

TEST_F(EmployeeDownload, ANewEmployeeStartsFromTheDefaultsAndMayHaveOnlyAFullName) {
    const auto change = Empty(40);
    change->SetEmployeeName("Quill, Ada B");
    ASSERT_TRUE(Download(change));
    const CPayrollEmployee employee = Stored(40);
    EXPECT_EQ(employee.GetName(), "Ada B Quill");
    EXPECT_EQ(employee.GetLast(), "Quill");
    EXPECT_EQ(employee.GetInitials(), "ABQ");
    EmpTemplate defaults;
    PrefGetPrefHandle()->CopyFromEmpTemplate(defaults);
    EXPECT_NE(defaults.payPeriod, 0);
    EXPECT_EQ(employee.GetPayPeriod(), defaults.payPeriod);
    change->SetEmployeeName(ofx::NoValue); // must not block every later download
    ASSERT_TRUE(Download(change));
    EXPECT_EQ(Stored(40).GetName(), "Ada B Quill");
    EXPECT_EQ(Stored(40).GetLast(), "Quill");
}

TEST_F(EmployeeDownload, AnEmployeeListedWithoutFirstAndLastNameIsRecovered) {
    const auto change = Empty(40);
    change->SetEmployeeName("Night Crew");
    auto* const address = new OEAddrInfo;
    change->SetAddrInfo(address);
    address->SetFirst(ofx::NoValue);
    address->SetMi(ofx::NoValue);
    address->SetLast(ofx::NoValue);
    OEPayrollUpdateData data;
    EXPECT_TRUE(CPreDownloadDataManager().ProcessOfxEmployeeMod(change.get(), &data));
    ASSERT_TRUE(Download(change));
    EXPECT_EQ(Stored(40).GetName(), "Night Crew");
    EXPECT_EQ(Stored(40).GetLast(), "");
}

TEST_F(EmployeeDownload, TaxesAndPayReplaceWhatWasThere) {
    CPayrollEmployee before = Stored(baker);
    Vary(before);
    before.SetSubjectToSWH(0);
    ASSERT_TRUE(before.Save());
    const auto change = Empty(baker);
    auto* const taxes = new OEEmployeeTaxInfo;
    change->SetEmployeeTaxInfo(taxes);
    taxes->SetOfficer(true);
    auto* const state = new OEEmployeeSit;
    taxes->SetEmployeeSit(state);
    state->SetState("NJ"), state->SetStateFilingStatus(1), state->SetAllowances(70000);
    state->SetExtraWithhold(VXBalTypeToOfxPayrollAmount(BalFromCents(5)));
    state->AppendTaxTableMiscData("only");
    auto* const pay = new OEPayroll;
    change->SetPayroll(pay);
    pay->SetPayPeriod(99), pay->SetUseTime(false), pay->SetClass("The user chose none for this name");
    ASSERT_TRUE(Download(change));
    const CPayrollEmployee now = Stored(baker);
    EXPECT_EQ(now.GetEmployeeType(), OfficerEmployee);
    EXPECT_EQ(now.GetFedFilingStatus(), noFederalWithholding);
    EXPECT_EQ(now.GetFedAllowances(), 6);
    EXPECT_EQ(now.GetStateAllowances(), 32767);
    EXPECT_EQ(now.GetSWHState(), GetStateTypeFromString("NJ"));
    EXPECT_EQ(now.GetStateMisc1().str() + now.GetStateMisc2().str() + now.GetStateMisc3().str(), "only");
    EXPECT_EQ(now.GetStateTaxVersion(), 9);
    EXPECT_FALSE(now.GetSubjectToSUI() || now.GetSubjectToSDI());
    EXPECT_EQ(now.GetNumLocalItems() + now.GetNumEarnings() + now.GetNumCustomItems(), 0);
    EXPECT_EQ(now.GetClass(), before.GetClass());
    EXPECT_EQ(now.GetPayPeriod(), PaidQuarterly);
    EXPECT_TRUE(log.Has("PS_ERROR: Cannot convert OFX to VX pay period.\n"));
}

// The service has one code for "single" and all statuses that it does not know.
TEST_F(EmployeeDownload, AFilingStatusThatWasSentAsSingleIsKept) {
    constexpr std::int32_t married = 1, jointly = 2, headOfHousehold = 3, widowed = 4, lastUnknown = 10;
    const auto change = Whole(baker);
    OEEmployeeFit& tax = *change->GetEmployeeTaxInfo()->GetEmployeeFit();
    const struct {
        std::int32_t stored;
        std::uint16_t received;
        std::int32_t expected;
    } cases[] = {{jointly, 0, jointly}, {widowed, 0, widowed},        {lastUnknown, 0, lastUnknown},
                 {married, 0, 0},       {headOfHousehold, 0, 0},      {noFederalWithholding, 0, 0},
                 {jointly, 1, married}, {jointly, 2, headOfHousehold}};
    for (const auto& [stored, received, expected] : cases) {
        CPayrollEmployee employee = Stored(baker);
        employee.SetFedFilingStatus(stored);
        ASSERT_TRUE(employee.Save());
        tax.SetFederalFilingStatus(received);
        ASSERT_TRUE(Download(change));
        EXPECT_EQ(Stored(baker).GetFedFilingStatus(), expected) << stored << " and " << received;
    }

    EmpTemplate defaults;
    PrefGetPrefHandle()->CopyFromEmpTemplate(defaults);
    defaults.fedFilingStatus = jointly;
    PrefGetPrefHandle()->CopyToEmpTemplate(defaults);
    tax.SetFederalFilingStatus(0);
    change->SetEmployeeID("40");
    change->GetAddrInfo()->SetLast("Newman");
    ASSERT_TRUE(Download(change));
    EXPECT_EQ(Stored(40).GetFedFilingStatus(), 0) << "of a new employee, the file knows nothing better";
}

TEST_F(EmployeeDownload, HoursAloneAreAppliedToEmployeesWhoExistAndHavePay) {
    Elements expected = Content(Stored(baker));
    const auto change = Whole(baker);
    change->GetAddrInfo()->SetCity("Albany");
    change->GetSick()->SetHoursCurrentBalance(VXBalTypeToOfxPayrollAmount(TimeType2BalType({5400, 0})));
    AddSetting(*change, "A", "1");
    ASSERT_TRUE(Download(change, true));
    Replace(expected, "SICK.HOURS", "1.5");
    EXPECT_THAT(Content(Stored(baker)), ContainerEq(expected));
    EXPECT_THAT(Settings(Stored(baker)), testing::IsEmpty());

    change->SetEmployeeType(OwnerWithoutPayData);
    change->GetSick()->SetHoursCurrentBalance(VXBalTypeToOfxPayrollAmount(TimeType2BalType({3600, 0})));
    change->GetPayroll()->SetPayPeriod(0);
    ASSERT_TRUE(Download(change) && Download(change, true));
    EXPECT_EQ(Stored(baker).GetSickAccrued().seconds, 5400);
    EXPECT_EQ(Stored(baker).GetPayPeriod(), PaidBiweekly);
    EXPECT_FALSE(Download(Newcomer(40), true));
    EXPECT_FALSE(Stored(40).IsValid());
}

TEST_F(EmployeeDownload, ASalesRepIsCreatedOnce) {
    const auto change = Newcomer(40);
    change->SetEmployeeType(4);
    ASSERT_TRUE(Download(change) && Download(change));
    EXPECT_EQ(Stored(40).GetEmployeeType(), RegularEmployee);
    EXPECT_EQ(Stored(40).GetNumEarnings(), 0);
    ASSERT_EQ(Count("sales_rep"), 1);
    EXPECT_EQ(CSalesRep(1).GetAssociatedName(), Stored(40));
    EXPECT_EQ(CSalesRep(1).GetName(), "TB");
}

TEST_F(EmployeeDownload, BadModificationsChangeNothing) {
    const auto bank = [](Mod& m) {
        return m.GetEmployeeDirectDepositInfo()->GetDirectDepositAccount(0)->GetBankAccountTo();
    };
    const std::vector<std::function<void(Mod&)>> faults = {
        [](Mod& m) { m.SetEmployeeID("0"); },
        [](Mod& m) { m.SetEmployeeID("-2"); },
        [](Mod& m) { m.SetEmployeeID("32767"); },
        [](Mod& m) { m.SetEmployeeID("65538"); }, // 2 in 16 bits
        [](Mod& m) { m.SetEmployeeID(ofx::NoValue); },
        [](Mod& m) { m.GetPayroll()->GetWage(1)->SetPayrollItemID("999"); },
        [](Mod& m) { m.GetPayroll()->AppendWage(new OEWage); },
        [](Mod& m) { m.GetPayroll()->GetPayrollAdjustment(0)->SetPayrollItemID("65537"); },
        [](Mod& m) { m.SetPayroll(new OEPayroll); },
        [](Mod& m) { m.GetEmployeeTaxInfo()->SetEmployeeFit(new OEEmployeeFit); },
        [](Mod& m) { m.GetEmployeeTaxInfo()->SetEmployeeSit(new OEEmployeeSit); },
        [](Mod& m) { m.GetEmployeeTaxInfo()->SetEmployeeSui(new OEEmployeeSui); },
        [](Mod& m) { m.GetEmployeeTaxInfo()->SetEmployeeSdi(new OEEmployeeSdi); },
        [](Mod& m) { m.GetEmployeeTaxInfo()->GetEmployeeOtherTax(0)->SetPayrollItemID("0"); },
        [](Mod& m) { m.SetEmployeeTaxInfo(new OEEmployeeTaxInfo), m.GetEmployeeTaxInfo()->SetSubjectToFit(true); },
        [&](Mod& m) { bank(m)->SetBankID("12345678901"); },
        [&](Mod& m) { bank(m)->SetAccountID(std::string(28, '7')); },
        [](Mod& m) {
            for (std::int16_t i = 0; i < CPayrollEmployee::maxDirDep; ++i)
                m.GetEmployeeDirectDepositInfo()->AppendDirectDepositAccount(new OEDirectDepositAccount);
        },
    };
    const std::string before = Everything();
    for (std::size_t i = 0; i < faults.size(); ++i) {
        for (const std::int32_t id : {std::int32_t{baker}, 40}) {
            const auto change = Newcomer(id);
            faults[i](*change);
            EXPECT_FALSE(Download(change)) << "fault " << i << ", ID " << id;
            ASSERT_TRUE(Everything() == before) << "fault " << i << ", ID " << id;
        }
    }
    EXPECT_FALSE(Download(std::make_unique<Mod>()));
    EXPECT_TRUE(Download(Newcomer(32766)));
}

TEST_F(EmployeeDownload, OverlongTextsAreCut) {
    TakeJobTitles();
    std::string text;
    for (std::int32_t i = 0; i < 3000; ++i) text += "é";
    const auto change = Newcomer(40);
    change->GetAddrInfo()->SetFirst(text), change->GetAddrInfo()->SetAddr1(text), change->SetJobTitle(text);
    change->GetEmployeeDirectDepositInfo()->GetDirectDepositAccount(0)->SetAccountName(text);
    AddField(*change, text, "x");
    AddField(*change, std::string(100, '\x80'), "not text");
    ASSERT_TRUE(Download(change) && Download(change));
    const auto characters = [&](std::size_t count) { return text.substr(0, 2 * count); };
    EXPECT_EQ(Stored(40).GetName().str(), characters(25) + " Newman");
    EXPECT_EQ(Stored(40).GetStreet1().str(), characters(41));
    EXPECT_EQ(Stored(40).GetHrJobTitle().str(), characters(20));
    EXPECT_EQ(Stored(40).GetDirDepBankName(0).str(), characters(16));
    EXPECT_EQ(CCustomFieldDefs().GetNameCustomDictLabel(0).str(), characters(15));
    EXPECT_LT(CCustomFieldDefs().CustomDictIndexInUse(1, CCustomFieldDefs::EmployeeFields), 0);
}

TEST_F(EmployeeDownload, FailedLocksAndWritesLeaveNothingBehind) {
    TakeJobTitles();
    struct Case {
        StoreOperation operation;
        const char* table;
        std::int32_t id;
    };
    constexpr auto write = StoreOperation::Write;
    const Case cases[] = {{StoreOperation::Lock, "", baker}, {StoreOperation::Begin, "", baker},
                          {StoreOperation::End, "", 40},     {write, "name", baker},
                          {write, "employee", baker},        {write, "employee_hr", 40},
                          {write, "sales_rep", 40},          {write, "payroll_preferences", 40}};
    const std::string before = Everything();
    for (const Case& one : cases) {
        const auto change = Newcomer(one.id);
        change->SetEmployeeType(4), change->SetJobTitle("Seller"), change->SetEmployeeGender(0);
        AddSetting(*change, "A", "1");
        Refuse(one.operation, {.table = one.table}, -1);
        EXPECT_FALSE(Download(change)) << &one - cases;
        ClearRefusals();
        ASSERT_TRUE(Everything() == before) << &one - cases;
    }
}

TEST_F(EmployeeDownload, AFailedReadIsNotAnAbsentRecord) {
    TakeJobTitles();
    CPayrollEmployee employee = Stored(baker);
    Vary(employee);
    const auto change = Newcomer(baker);
    AddField(*change, "Locker", "12");
    FailQuery(QueryFailure::Fails);
    EXPECT_FALSE(Download(change));
    ExpectEachFailedReadToFail("", [&] { return Download(change); });
    EXPECT_EQ(Count("employee"), last);
    EXPECT_EQ(Stored(baker).GetLast(), "Newman");
}

TEST_F(EmployeeDownload, CustomFieldsShareOrAddDefinitions) {
    CustomNameFields table{};
    for (CustomNameField& field : table.fields) field.forVendors = 1;
    std::strcpy(table.fields[3].label, "Route");
    table.fields[7].forVendors = 0;
    ASSERT_TRUE(SaveCustomNameFields(&table));
    const auto change = Empty(baker);
    AddField(*change, ofx::NoValue, "no name");
    AddField(*change, "route", "south");
    AddField(*change, "Locker", "no room");
    AddField(*change, "Route", "north");

    GetApplicationState().multiUser = true;
    EXPECT_FALSE(Download(change));
    EXPECT_TRUE(Download(Whole(baker)));
    GetApplicationState().multiUser = false;
    Refuse(StoreOperation::Write, {.table = "custom_name_fields"});
    EXPECT_FALSE(Download(change));
    EXPECT_THAT(Stored(baker).Fields().customValues, testing::IsEmpty());

    ASSERT_TRUE(Download(change) && Download(change));
    EXPECT_EQ(Stored(baker).Fields().customValues.size(), 2u);
    EXPECT_EQ(Stored(baker).GetCustomFieldValue(3), "north");
    EXPECT_EQ(Stored(baker).GetCustomFieldValue(7), "south");
    EXPECT_EQ(Whole(baker)->GetNumCustomField(), 2u);
    ASSERT_TRUE(GetCustomNameFields(&table));
    EXPECT_TRUE(table.fields[3].forVendors);
    EXPECT_TRUE(log.Has("PS_ERROR: could not recover employee custom field: Locker\n"));
}

TEST_F(EmployeeDownload, ComplianceSettingsAreSavedOneByOne) {
    const auto change = Newcomer(40);
    AddSetting(*change, "A", "1");
    AddSetting(*change, "Blank", ofx::EmptyText);
    change->GetEmployeeCompliance()->AppendEmployeeComplianceSetting(new OEEmployeeComplianceSetting);
    AddSetting(*change, "B", "2");
    Refuse(StoreOperation::Write, {.table = "compliance_setting"});
    ASSERT_TRUE(Download(change));
    EXPECT_TRUE(log.Has("PS_ERROR: Failed to save downloaded employee compliance data.\n"));
    EXPECT_THAT(Settings(Stored(40)), testing::ElementsAre("NY B=2 7"));
    ASSERT_TRUE(Download(change));
    EXPECT_THAT(Settings(Stored(40)), testing::UnorderedElementsAre("NY A=1 7", "NY B=2 7"));
}

} // namespace
