#include "host/wagecalc/employee.h"

#include "host/companysettings/dynamicprefs.h"
#include "host/hostbase/query.h"
#include "host/journalengine/store.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "tests/wagecalc/company.h"

#include <unistd.h>

#include <algorithm>
#include <string>

namespace {
constexpr VxEnumerations::StateType ohio = 36, indiana = 16;

class EmployeeTest : public WageTest {
protected:
    // Returns the names of the employees that a query on one column finds.
    template <class Value>
    static std::string Find(ColumnId column, SelectOp op, const Value& value) {
        DQEWrapper query;
        query.SetTrans(RowKind::Employees);
        query.SetTrans(RowKind::EmployeePayrollInfo);
        query.SetSelect(Col::Name);
        query.SetStatement(column, op, value);
        if (!query.DoQuery().Succeeded()) return "failed";
        std::string names;
        for (bool row = query.First(); row; row = query.Next()) names += query.GetText(0).str() + ";";
        return names;
    }

    // Stored with StoreTrans, as the program does.
    static std::uint32_t AddPaycheck(std::int32_t employee, DateType32 date, TimeType sick = {}, bool isVoid = false) {
        TransTag trans;
        trans.SetTotTargets(0);
        TransRecord& head = trans.GetMaster()->Fields();
        head.view = TVIEW_PAYCHECK;
        head.date = date;
        head.sickAccrued = sick;
        head.isVoid = isVoid;
        trans.GetTarget(0)->SetName(CName(employee));
        return StoreTrans(trans);
    }
};
} // namespace

TEST_F(EmployeeTest, KeepsEveryKindOfField) {
    const CCPayItem salary = AddItem("Salary", SalaryItem), dental = AddItem("Dental", DeductionItem),
                    city = AddItem("City Tax", OtherTaxItem);
    CPayrollEmployee employee(ann);
    EXPECT_EQ(employee.GetStateTaxVersion(), -1);
    employee.SetHireDate(CreateDate(3, 1, 2020));
    employee.SetFedExtra(BalFromCents(2550));
    employee.SetSickLimit({3600 * 40, 0});
    employee.SetFederalMisc2(std::string(50, 'x'));
    employee.EarningsInsert(0);
    employee.SetEarningsPayItem(0, salary);
    employee.SetEarningsAmount(0, BalFromCents(5'200'000));
    employee.CustomItemsInsert(0);
    employee.SetCustomItemsPayItem(0, dental);
    employee.SetCustomItemsLimit(0, refBalEmptyDollar);
    employee.LocalItemsInsert(0);
    employee.SetLocalItemsPayItem(0, city);
    employee.SetLocalItemsLocalMisc3(0, "12. Marion");
    DirDepAcctTag account{.kind = 1, .amount = BalFromCents(10'000)};
    std::copy_n("012345678901", 10, account.routingNumber); // fills its field
    employee.SetDirDepAcct(0, account);
    employee.SetHrJobTitle("Baker");
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));

    const CPayrollEmployee stored(ann);
    EXPECT_EQ(stored.GetHireDate(), CreateDate(3, 1, 2020));
    EXPECT_EQ(stored.GetFedExtra(), BalFromCents(2550));
    EXPECT_EQ(stored.GetSickLimit(), (TimeType{3600 * 40, 0}));
    EXPECT_EQ(stored.GetFederalMisc2().GetLength(), 40u);
    EXPECT_EQ(stored.GetEarningsPayItem(0), salary);
    EXPECT_EQ(stored.GetEarningsAmount(0), BalFromCents(5'200'000));
    EXPECT_TRUE(stored.GetCustomItemsLimit(0).IsEmpty());
    EXPECT_EQ(stored.GetLocalItemsLocalMisc3(0), "12. Marion");
    EXPECT_EQ(stored.GetNumDirDep(), 1);
    EXPECT_EQ(stored.GetDirDepRoutingNum(0), "0123456789");
    EXPECT_EQ(stored.GetHrJobTitle(), "Baker");
    EXPECT_TRUE(stored.PayItemInUse(dental));
    EXPECT_FALSE(stored.PayItemInUse(AddItem("Bonus", BonusItem)));
    EXPECT_FALSE(stored.PayItemInUse(CCPayItem()));
}

TEST_F(EmployeeTest, ListsIgnoreIndexesOutOfRange) {
    CPayrollEmployee employee(ann);
    employee.SetEarningsAmount(0, BalFromCents(1));
    employee.EarningsRemove(-1);
    employee.SetDirDepAcct(CPayrollEmployee::GetMaxDirDep(), {});
    EXPECT_EQ(employee.GetNumEarnings(), 0);
    EXPECT_EQ(employee.GetNumDirDep(), 0);
    EXPECT_FALSE(employee.GetEarningsPayItem(3).IsValid());
    EXPECT_EQ(employee.GetDirDepAccntNum(2), "");
    EXPECT_FALSE(employee.NeedsToBeWritten());
}

TEST_F(EmployeeTest, TwoObjectsOfOneEmployeeKeepEachOthersChanges) {
    CPayrollEmployee mine(ann), theirs(ann);
    mine.SetHrJobTitle("Baker");
    mine.SetPayPeriod(52);
    std::copy_n("Bob", 4, static_cast<char*>(theirs.GetHrData()) + 36); // emergency name 1
    theirs.SetHrJobTitle("Manager");                                    // mine replaces it as a whole
    theirs.SetStateWorked(ohio);
    ASSERT_TRUE(theirs.WriteToDisk(WriteChanged));
    ASSERT_TRUE(mine.AcquireWriteLock());
    ASSERT_TRUE(mine.WriteToDisk(WriteChanged));

    const CPayrollEmployee stored(ann);
    EXPECT_EQ(stored.GetHrJobTitle(), "Baker");
    EXPECT_EQ(stored.GetHrEmergencyName1(), "Bob");
    EXPECT_EQ(stored.GetPayPeriod(), 52);
    EXPECT_EQ(stored.GetStateWorked(), ohio);
}

TEST_F(EmployeeTest, QueriesAndListsFindSavedEmployees) {
    const std::int32_t bob = AddEmployee("Bob Example");
    CPayrollEmployee employee(bob);
    employee.SetPayrollServiceID();
    EXPECT_EQ(employee.GetPayrollServiceID(), 1);
    employee.SetToSend(1);
    employee.SetBirthDate(CreateDate(5, 17, 1980));
    employee.SetIsHidden(true);
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
    CName vendor(CName::newRecord);
    vendor.SetName("Vendor");
    vendor.SetType(VendorName);
    ASSERT_TRUE(vendor.Save());

    EXPECT_EQ(Find(Col::Employee, SelectOp::AtLeast, 0), "Ann Example;Bob Example;");
    EXPECT_EQ(Find(Col::Employee, SelectOp::Equal, ann), "Ann Example;");
    EXPECT_EQ(Find(Col::ServiceId, SelectOp::Equal, 1), "Bob Example;");
    EXPECT_EQ(Find(Col::ServiceId, SelectOp::Is, "NULL"), "Ann Example;");
    EXPECT_EQ(Find(Col::BirthDate, SelectOp::Is, "NULL"), "Ann Example;");
    EXPECT_EQ(Find(Col::BirthDate, SelectOp::Less, CreateDate(1, 1, 2000)), "Bob Example;");
    EXPECT_EQ(Find(Col::ToSend, SelectOp::Equal, 0), "Ann Example;");
    EXPECT_EQ(Find(Col::IsInactive, SelectOp::Equal, true), "Bob Example;");

    EdListViewIter employees(GetNameListPtr(), EmployeeView, ShowInactive);
    EXPECT_EQ(employees.GetTotal(), 2);
    std::string names;
    for (employees.First(employee); employee.IsValid(); employees.Next(employee)) names += employee.GetName().str();
    EXPECT_EQ(names, "Ann ExampleBob Example");
    EXPECT_FALSE(CPayrollEmployee(vendor).IsValid());
}

TEST_F(EmployeeTest, TaxStatesDependOnTheSubjectToFlags) {
    CPayrollEmployee employee(ann);
    employee.SetStateLived(indiana);
    employee.SetSUIState(ohio);
    employee.SetSDIState(ohio);
    EXPECT_EQ(employee.GetSWHState(), indiana);
    EXPECT_EQ(employee.GetSUIState(), ohio);
    employee.SetSubjectToSWH(0);
    employee.SetSubjectToSUI(0);
    EXPECT_EQ(employee.GetSWHState(), 0);
    EXPECT_EQ(employee.GetSUIState(), 0);
    EXPECT_EQ(employee.GetSDIState(), ohio);
    EXPECT_TRUE(employee.GetSubjectToFWH());
    employee.SetFedFilingStatus(noFederalWithholding);
    EXPECT_FALSE(employee.GetSubjectToFWH());
    EXPECT_FALSE(VXPEmpHasBeenReleased(employee));
    employee.SetReleaseDate(CreateDate(1, 31, 2024));
    EXPECT_TRUE(VXPEmpHasBeenReleased(employee));
}

TEST_F(EmployeeTest, AnAddressRewritesItsPrintedLines) {
    CPayrollEmployee employee(ann);
    employee.UpdateAddress("1 Main Street", "", "Springfield", ohio, "45501");
    EXPECT_EQ(employee.GetAddr(1), "1 Main Street");
    EXPECT_EQ(employee.GetAddr(2), "Springfield, OH 45501");
    employee.UpdateAddress("", "", "Dayton", ohio, "45402");
    EXPECT_EQ(employee.GetAddr(1), "Dayton, OH 45402");
    EXPECT_EQ(employee.GetAddr(2), "");
    EXPECT_EQ(employee.GetCity(), "Dayton");
}

TEST_F(EmployeeTest, PayPeriodBeginIsComputedFromItsEnd) {
    struct Case {
        std::int16_t periods;
        DateType32 end, begin;
    };
    const Case cases[] = {
        {365, CreateDate(3, 1, 2024), CreateDate(3, 1, 2024)},
        {52, CreateDate(3, 3, 2024), CreateDate(2, 26, 2024)},
        {26, CreateDate(3, 3, 2024), CreateDate(2, 19, 2024)},
        {24, CreateDate(2, 15, 2024), CreateDate(2, 1, 2024)},
        {24, CreateDate(2, 29, 2024), CreateDate(2, 16, 2024)},
        {24, CreateDate(3, 10, 2024), CreateDate(2, 26, 2024)},
        {24, CreateDate(3, 25, 2024), CreateDate(3, 11, 2024)},
        {12, CreateDate(2, 29, 2024), CreateDate(2, 1, 2024)},
        {12, CreateDate(3, 25, 2024), CreateDate(2, 26, 2024)},
        {12, CreateDate(3, 30, 2024), CreateDate(3, 1, 2024)},
        {4, CreateDate(3, 31, 2024), CreateDate(1, 1, 2024)},
        {1, CreateDate(12, 31, 2024), CreateDate(1, 1, 2024)},
        {12, NullDate, NullDate},
    };
    CPayrollEmployee employee(ann);
    for (const Case& c : cases) {
        employee.SetPayPeriod(c.periods);
        DateType32 begin, end;
        employee.CalcPayPeriodBegin(c.end, begin, end);
        EXPECT_EQ(begin, c.begin) << c.periods << " " << DateToString(c.end, FourDigitYear).str();
        EXPECT_EQ(end, c.end);
    }
}

TEST_F(EmployeeTest, ComplianceSettingsAreReplacedByDomainStateAndName) {
    CPayrollEmployee employee(ann), other(AddEmployee("Bob Example"));
    EXPECT_TRUE(employee.SaveComplianceItemSetting("tax", "IN", {"county", "12", 3, "County"}, false).Succeeded());
    EXPECT_TRUE(employee.SaveComplianceItemSetting("tax", "OH", {"school", "7", 3, ""}, false).Succeeded());
    EXPECT_TRUE(employee.SaveComplianceItemSetting("tax", "IN", {"county", "15", 4, "County"}, false).Succeeded());
    EXPECT_TRUE(employee.SaveComplianceItemSetting("leave", "IN", {"county", "1", 1, ""}, false).Succeeded());
    EXPECT_TRUE(other.SaveComplianceItemSetting("tax", "IN", {"county", "99", 1, ""}, false).Succeeded());
    Refuse(StoreOperation::Write, {.table = "compliance_setting"});
    EXPECT_FALSE(employee.SaveComplianceItemSetting("tax", "OH", {"school", "8", 3, ""}, false).Succeeded());

    std::vector<VXComplianceItemSettingGroup> groups(1);
    employee.GetDomainComplianceSettingData("tax", groups);
    ASSERT_EQ(groups.size(), 3u);
    EXPECT_EQ(groups[1].state, "IN");
    ASSERT_EQ(groups[1].settings.size(), 1u);
    EXPECT_EQ(groups[1].settings[0].value, "15");
    EXPECT_EQ(groups[1].settings[0].rulesVersion, 4);
    EXPECT_EQ(groups[2].settings[0].value, "7");
}

TEST_F(EmployeeTest, NewEmployeesStartFromTheTemplate) {
    EmpTemplate defaults;
    defaults.payPeriod = 52;
    defaults.subjectToFUTA = 0;
    PrefGetPrefHandle()->CopyToEmpTemplate(defaults);
    CPayrollEmployee employee(CPayrollEmployee::newRecord);
    employee.SetSubjectToFUTA(1);
    employee.FillFromEmpTemplate();
    EXPECT_EQ(employee.GetPayPeriod(), 52);
    EXPECT_EQ(employee.GetSubjectToFUTA(), 0);
    EXPECT_EQ(employee.GetSubjectToMCARE(), 1);
    EXPECT_EQ(employee.GetTimeCardState(), UsesNoTimeCards);
}

TEST_F(EmployeeTest, PaychecksUpdateLastCheckAndTotals) {
    const DateType32 today = GetSystemDate(), lastYear = SameDayLastYear(today);
    CPayrollEmployee employee(ann);
    EXPECT_FALSE(employee.HasPayChecks());
    const std::uint32_t late = AddPaycheck(ann, today, {3600, 0});
    ASSERT_NE(late, 0u);
    AddPaycheck(ann, BeginningOfYear(today), {1800, 0});
    AddPaycheck(ann, today, {7200, 0}, true);
    AddPaycheck(ann, lastYear, {9999, 0});
    const std::uint32_t last = AddPaycheck(ann, today, {});

    employee.SetRecNum(ann);
    EXPECT_EQ(employee.GetLastCheckDate(), today);
    EXPECT_EQ(employee.GetLastCheckMaster(), last);
    EXPECT_TRUE(employee.HasPayChecksThisYear());
    EXPECT_TRUE(employee.HasPayChecksInAPeriod(lastYear, lastYear));
    EXPECT_FALSE(employee.HasPayChecksInAPeriod(LowDate, DateSub(lastYear, 1)));
    EXPECT_EQ(employee.CalculateSickAccruedYtd(true), (TimeType{5400, 0}));
    EXPECT_FALSE(CPayrollEmployee(AddEmployee("Bob Example")).HasPayChecks());
    EXPECT_EQ(GetPDynPrefs()->GetTotTrans(), 5);
    EXPECT_EQ(GetPDynPrefs()->GetTotTargets(), 5);
}

TEST_F(EmployeeTest, LastPaycheckFollowsEditsDeletesAndMerges) {
    const DateType32 march(3, 14, 2025), april(4, 14, 2025), may(5, 14, 2025);
    const std::int32_t bob = AddEmployee("Bob Example");
    const std::uint32_t first = AddPaycheck(ann, april, {}, true), second = AddPaycheck(ann, may);
    const auto last = [](std::int32_t record) {
        const CPayrollEmployee employee(record);
        return std::pair<DateType32, std::uint32_t>(employee.GetLastCheckDate(), employee.GetLastCheckMaster());
    };
    const auto change = [&](auto edit) {
        TransTag trans;
        ASSERT_TRUE(TransTag::ReadTrans(second, &trans));
        edit(*trans.GetTarget(0));
        ASSERT_EQ(StoreTrans(trans), second);
    };
    change([&](TargType& own) { own.Head().isDraft = true; });
    EXPECT_EQ(last(ann), std::pair(april, first));
    change([&](TargType& own) { own.Head().isDraft = false; });
    EXPECT_EQ(last(ann), std::pair(may, second));
    change([&](TargType& own) { own.SetDate(march); });
    EXPECT_EQ(last(ann), std::pair(april, first));
    ASSERT_TRUE(RemoveTrans(NON_EXCLUSIVE, first));
    EXPECT_EQ(last(ann), std::pair(march, second));
    change([&](TargType& own) { own.SetName(CName(bob)); });
    EXPECT_EQ(last(ann), std::pair(DateType32(), 0u));
    EXPECT_EQ(last(bob), std::pair(march, second));
    const ListLockHolder names(EdListLockList(GetNameListPtr()));
    ASSERT_EQ(EdListDoMerge(CName(bob), CName(ann)), 0);
    EXPECT_EQ(last(ann), std::pair(march, second));
}

TEST_F(EmployeeTest, SendMarkSurvivesAnotherUsersSendAndARollback) {
    CPayrollEmployee mine(ann);
    mine.SetToSend(1);
    ASSERT_TRUE(mine.Save());
    CPayrollEmployee send(ann);
    send.SetToSend(0);
    ASSERT_TRUE(send.Save());
    mine.SetToSend(1);
    mine.SetHrJobTitle("Baker");
    {
        const RollbackOnExit aborted;
        ASSERT_TRUE(mine.Save());
    }
    ASSERT_TRUE(mine.AcquireWriteLock() && mine.Save());
    EXPECT_EQ(CPayrollEmployee(ann).GetToSend(), 1);
    EXPECT_EQ(CPayrollEmployee(ann).GetHrJobTitle(), "Baker");
}

TEST_F(EmployeeTest, ColumnsAddedToAnOlderFileGetTheirDefaults) {
    const std::string path = testing::TempDir() + "older-" + std::to_string(getpid()) + ".company";
    CompanyFile::Create(path);
    const std::int32_t bob = AddEmployee("Bob Example");
    RunSql("ALTER TABLE employee DROP COLUMN SubjectToSUI");
    RunSql("ALTER TABLE employee DROP COLUMN StateTaxVersion");
    CompanyFile::Active()->SetProperty("schema", "older");
    CompanyFile::Open(path);
    EXPECT_EQ(CPayrollEmployee(bob).GetSubjectToSUI(), 1);
    EXPECT_EQ(CPayrollEmployee(bob).GetStateTaxVersion(), -1);
    CompanyFile::Close();
    for (const char* ending : {"", ".lock"}) unlink((path + ending).c_str());
}

TEST_F(EmployeeTest, MandatoryFieldsByNumber) {
    CPayrollEmployee employee(ann);
    const std::int16_t taxIdAndMail[] = {CPayrollEmployee::TaxIdField, CPayrollEmployee::EmailField, 0},
                       unknown[] = {7, 0};
    EXPECT_FALSE(employee.CheckForMandatoryFields(taxIdAndMail));
    EXPECT_TRUE(employee.CheckForMandatoryFields(unknown));
    employee.SetTaxID("123-45-6789");
    employee.SetEmail("ann@example.com");
    EXPECT_TRUE(employee.CheckForMandatoryFields(taxIdAndMail));
    EXPECT_EQ(employee.GetXMLMaskedEmployeeSSN(), "XXX-XX-6789");
}
