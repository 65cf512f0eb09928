#include "tests/ledgerentries/fixture.h"

#include "host/ledgerentries/payitemsearch.h"
#include "host/ledgerentries/taxability.h"
#include "host/recordstore/listactions.h"
#include "host/recordstore/lists.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"

namespace {
class PayItems : public Ledger {
protected:
    ~PayItems() override { GetLedgerHooks() = m_before; }
    LedgerHooks m_before = GetLedgerHooks();
};

CCPayItem StateTax(const char* name, std::int16_t type, std::int32_t state, std::uint8_t employeePaid,
                   std::int16_t locality = 0) {
    CCPayItem item(CCPayItem::newRecord);
    item.SetName(name);
    item.SetPayItemType(type);
    item.SetState(state);
    item.SetIsEmployeeRec(employeePaid);
    item.SetLocality(locality);
    EXPECT_TRUE(item.Save());
    return item;
}
} // namespace

TEST_F(PayItems, AreFoundByStateLocalityAndSpecialKind) {
    const CCPayItem company = StateTax("AK SUI company", StateUnemploymentItem, 1, 0);
    const CCPayItem employee = StateTax("AK SUI employee", StateUnemploymentItem, 1, 1);
    const CCPayItem local = StateTax("City", OtherTaxItem, 0, 1, 45);
    MakeItem("Salary", SalaryItem, SpecialSalary);

    CCPayItem found;
    EXPECT_TRUE(found.FindStatePayItem(StateUnemploymentItem, 1, CCPayItem::CompanyPaid) == company);
    EXPECT_TRUE(found.FindStatePayItem(StateUnemploymentItem, 1, CCPayItem::EmployeePaid) == employee);
    EXPECT_TRUE(found.FindStatePayItem(StateUnemploymentItem, 1, CCPayItem::EitherPayer) == company);
    EXPECT_FALSE(found.FindStatePayItem(StateDisabilityItem, 1, CCPayItem::EitherPayer).IsValid());
    EXPECT_EQ(found.GetRecNum(), 0);
    found.SetLocality(45);
    EXPECT_TRUE(found.FindLocalityPayItem() == local);
    EXPECT_EQ(found.FindSpecialPayItem(SpecialSalary).GetName(), "Salary");
    EXPECT_EQ(found.FindSpecialPayItem(DirectDeposit).GetRecNum(), 0);
    EXPECT_FALSE(found.FindSpecialPayItem(0).IsValid()); // 0 marks the items that are not special
}

TEST_F(PayItems, TaxLawFollowsFromTheItem) {
    GetLedgerHooks().taxLaw = [](const CPayItem& tax) { return static_cast<std::int16_t>(1000 + tax.GetState()); };
    struct Case {
        std::int16_t type, special, locality;
        std::uint8_t credit;
        std::int16_t stored, law;
    };
    for (const Case& c : {
             Case{FederalTaxItem, SocialSecurityEmployee, 0, 0, 0, 61},
             {FederalTaxItem, SocialSecurityCompany, 0, 0, 0, 62},
             {FederalTaxItem, MedicareEmployee, 0, 0, 0, 63},
             {FederalTaxItem, MedicareCompany, 0, 0, 0, 64},
             {FederalTaxItem, FederalUnemployment, 0, 1, 0, 65},
             {FederalTaxItem, FederalUnemployment, 0, 0, 0, 66},
             {OtherTaxItem, 0, 177, 0, 0, 177},
             {StateWithholdingItem, 0, 0, 0, 0, 1003},
             {StateWithholdingItem, 0, 0, 0, -4, -4},
             {SalaryItem, SpecialSalary, 0, 0, 0, 0},
         }) {
        CCPayItem item(CCPayItem::newRecord);
        item.SetState(3);
        item.SetPayItemType(c.type);
        item.SetSpecial(c.special);
        item.SetLocality(c.locality);
        item.SetFUTA_Credit(c.credit);
        item.EditFields().taxLaw = c.stored;
        item.EditFields().detailType = 9;
        EXPECT_EQ(item.GetTaxLaw(), c.law);
        EXPECT_EQ(item.GetDetailType(), c.type == SalaryItem ? 9 : c.law);
        EXPECT_EQ(item.GetOnPayrollService(), c.type == SalaryItem ? 0 : 1);
    }
}

TEST_F(PayItems, AreClassifiedAsRegularOvertimeSickOrVacation) {
    struct Case {
        std::int16_t type, special;
        BalType multiplier;
        bool overtime, sick, vacation, regular;
    };
    const BalType half = QntyCreate(true, 1, 50000, false);
    for (const Case& c : {
             Case{SalaryItem, SpecialSalary, {}, false, false, false, true},
             {HourlyItem, 0, half, true, false, false, false},
             {HourlyItem, 0, QntyCreate(true, 1, 0, false), false, false, false, true},
             {SalaryItem, 0, half, false, false, false, true},
             {SalaryItem, SalarySick, {}, false, true, false, false},
             {HourlyItem, HourlyVacation, {}, false, false, true, false},
             {BonusItem, 0, {}, false, false, false, false},
         }) {
        CCPayItem item(CCPayItem::newRecord);
        item.SetPayItemType(c.type);
        item.SetSpecial(c.special);
        item.SetOTMultiplier(c.multiplier);
        EXPECT_EQ(PayItemIsOvertime(item), c.overtime);
        EXPECT_EQ(PayItemIsSick(item), c.sick);
        EXPECT_EQ(PayItemIsVacation(item), c.vacation);
        EXPECT_EQ(PayItemIsRegular(item), c.regular);
    }
    EXPECT_FALSE(CCPayItem::AnyOvertimeItemsExist());
    CCPayItem overtime = MakeItem("Overtime", HourlyItem);
    overtime.SetOTMultiplier(half);
    overtime.Save();
    EXPECT_TRUE(CCPayItem::AnyOvertimeItemsExist());
}

TEST_F(PayItems, GetNoUniqueNameWhileTheListCannotBeRead) {
    CCPayItem item(CCPayItem::newRecord);
    RunSql("ALTER TABLE pay_item RENAME TO lost");
    EXPECT_FALSE(item.SetUniqueName("Bonus"));
}

TEST_F(PayItems, ThatCannotBeReadAreNotCreatedAgain) {
    SetStartupDDItem();
    const std::int32_t count = EdListGetTot(GetPayItemListPtr(), AllRecordsView);
    Refuse(StoreOperation::Read, {.table = "pay_item"});
    EXPECT_FALSE(SetStartupDDItem());
    EXPECT_EQ(EdListGetTot(GetPayItemListPtr(), AllRecordsView), count);
}

TEST_F(PayItems, StartupItemsAreCreatedTogetherOrNotAtAll) {
    Refuse(StoreOperation::Write, {.table = "pay_item"}, 1, lockUnavailable, 2); // the third tax
    EXPECT_FALSE(SetStartupPayItem(0));
    EXPECT_EQ(EdListGetTot(GetPayItemListPtr(), AllRecordsView), 0);
    ASSERT_TRUE(SetStartupPayItem(0));
    EXPECT_TRUE(IsTaxabilitySetToDefault(&CCPayItem().FindSpecialPayItem(SpecialSalary)));
}

TEST_F(PayItems, AFailedReadDoesNotEmptyTheTaxCheckList) {
    ASSERT_TRUE(SetStartupPayItem(0));
    const CCPayItem salary = CCPayItem().FindSpecialPayItem(SpecialSalary);
    Refuse(StoreOperation::Read, {.table = "pay_item", .record = static_cast<std::uint32_t>(salary.GetRecNum())});
    CTaxabilityList list;
    list.LoadFor(salary);
    EXPECT_TRUE(list.GetAffectsTax(0));
}

TEST_F(PayItems, NoCompanyFileIsCreatedIfAnInitialRecordCannotBeStored) {
    static bool failOnce = false;
    failOnce = true;
    CompanyFile::OnCreate([] {
        if (std::exchange(failOnce, false)) AccountRecord::Table().Insert({}, 1); // a special account has that number
    });
    EXPECT_THROW(CompanyFile::Create(":memory:"), StoreError);
    EXPECT_EQ(CompanyFile::Active(), nullptr);
}

TEST_F(PayItems, NamesStayUnique) {
    const std::string whole(31, 'x');
    MakeItem("Bonus", BonusItem);
    MakeItem(whole.c_str(), BonusItem);
    CCPayItem item(CCPayItem::newRecord);
    EXPECT_EQ(item.ValidateName("Bonus").GetCode(), CCPayItem::nameTaken);
    EXPECT_TRUE(Util::Status::Failed(item.ValidateName("")));
    EXPECT_TRUE(item.ValidateName("Bonus 2").Succeeded());
    item.SetUniqueName("Bonus");
    EXPECT_EQ(item.GetName(), "Bonus 2");
    item.SetUniqueName(whole);
    EXPECT_EQ(item.GetName(), std::string(29, 'x') + " 2");
    bool needsWrite = false;
    item.SetName("  Bonus ");
    EXPECT_FALSE(item.TrimSpacesAndResolveNameConflicts(true, needsWrite));
    EXPECT_TRUE(needsWrite);
    EXPECT_EQ(item.GetName(), "Bonus 2");
    item.SetName("Dental: family"); // no parent and child
    ASSERT_TRUE(item.Save());
    EXPECT_TRUE(CCPayItem().StringToItem("Dental: family"));
}

TEST_F(PayItems, ATaxGetsTheAccountsAndTrackingItLacks) {
    CCPayItem company(CCPayItem::newRecord);
    company.SetPayItemType(StateUnemploymentItem);
    company.FixDiskRecord(1, 0, 0);
    EXPECT_TRUE(company.GetLiabilityAccount() == CAccnt::FindSpecial(PayrollLiabilities));
    EXPECT_TRUE(company.GetExpenseAccount() == CAccnt::FindSpecial(PayrollExpenses));
    EXPECT_EQ(company.GetW2Tracking(), unemploymentCompanyTracking);
    CCPayItem federal(CCPayItem::newRecord);
    federal.SetPayItemType(FederalTaxItem);
    federal.SetSpecial(FederalUnemployment);
    federal.FixDiskRecord(1, 0, 0);
    EXPECT_EQ(federal.GetW2Tracking(), futaTracking);
    CCPayItem employee(CCPayItem::newRecord);
    employee.SetW2Tracking(otherTracking);
    employee.SetPayItemType(StateWithholdingItem);
    employee.SetIsEmployeeRec(1);
    employee.SetLiabilityAccount(CAccnt::FindSpecial(OpeningBalances));
    employee.FixDiskRecord(0, 0, 0);
    EXPECT_TRUE(employee.GetLiabilityAccount() == CAccnt::FindSpecial(OpeningBalances));
    EXPECT_FALSE(employee.GetExpenseAccount().IsValid());
    EXPECT_EQ(employee.GetW2Tracking(), otherTracking);
}

TEST_F(PayItems, RatesAreReadBackInOrder) {
    CCPayItem item = MakeItem("Tax", StateUnemploymentItem);
    const BalType rates[4] = {BalFromCents(1), BalFromCents(2), BalFromCents(3), BalFromCents(4)};
    item.SetQuarterlyTaxRates(2021, rates);
    for (std::int32_t i = 1; i <= 5; ++i) item.AddHistoricalRate(BalFromCents(i), CreateDate(i, 1, 2020));
    ASSERT_TRUE(item.Save());
    const CCPayItem stored(item.GetRecNum());
    BalType found[4];
    stored.GetQuarterlyTaxRates(CreateDate(7, 1, 2021), found);
    EXPECT_EQ(BalToCents(found[3]), 4);
    stored.GetQuarterlyTaxRates(2020, found);
    EXPECT_EQ(BalToCents(found[0]), 4) << "the former rate in force on the quarter's last day";
    EXPECT_FALSE(found[1].HasValue()) << "the default amount";
    EXPECT_EQ(BalToCents(stored.GetTaxRate(CreateDate(1, 1, 2020))), 1);
    EXPECT_EQ(BalToCents(stored.GetTaxRate(CreateDate(1, 2, 2020))), 2);
    EXPECT_EQ(BalToCents(stored.GetHistoricalRate(4).rate), 5);
    EXPECT_EQ(stored.GetHistoricalRate(4).date, CreateDate(5, 1, 2020));
    EXPECT_TRUE(stored.GetHistoricalRate(5).date.IsZero());
}

TEST_F(PayItems, TaxListIsSharedByAllObjectsOfAnItem) {
    const CCPayItem fica = MakeItem("FICA", FederalTaxItem, SocialSecurityEmployee);
    const CCPayItem state = MakeItem("State", StateWithholdingItem);
    CCPayItem dental = MakeItem("Dental", DeductionItem);
    EXPECT_FALSE(dental.AffectsTaxes());

    PayItemTaxListHdrType taxes(dental);
    ASSERT_TRUE(taxes.Read(0));
    taxes.AddToList(state);
    taxes.AddToList(fica);
    taxes.AddToList(state);
    taxes.AddToList(CCPayItem());
    ASSERT_TRUE(taxes.Write());
    EXPECT_TRUE(dental.AffectsTaxes());
    dental.SetLimit(BalFromCents(500)); // saving a stale object must not undo the tax list
    ASSERT_TRUE(dental.Save());
    taxes.Delete();
    ASSERT_TRUE(taxes.Read(0));
    ASSERT_EQ(taxes.GetCount(), 2);
    EXPECT_TRUE(taxes.GetItem(0) == state);
    EXPECT_TRUE(taxes.GetItem(1) == fica);
    EXPECT_FALSE(taxes.GetItem(2).IsValid());

    CCalcPayItem line(dental.GetRecNum());
    EXPECT_TRUE(line.AddToGross(state));
    EXPECT_FALSE(line.AddToGross(CCPayItem()));
    EXPECT_TRUE(line.AffectsOnServiceTax());
    EXPECT_FALSE(IsTaxabilitySetToDefault(&line));
    Refuse(StoreOperation::Write, {.table = "pay_item"});
    taxes.Delete();
    EXPECT_FALSE(taxes.Write());
    Refuse(StoreOperation::Lock, {.lock = LockKind::ListElement});
    EXPECT_FALSE(taxes.Write());
    EXPECT_TRUE(dental.AffectsTax(fica.GetRecNum()));
}

TEST_F(PayItems, WagesAffectEveryTaxByDefault) {
    SetStartupPayItem(0);
    const std::int32_t count = EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).GetTotal();
    EXPECT_EQ(count, 14);
    for (std::int16_t special = 1; special <= 14; ++special) {
        EXPECT_TRUE(CCPayItem().FindSpecialPayItem(special).IsValid()) << special;
    }
    SetStartupPayItem(0);
    SetStartupDDItem();
    EXPECT_EQ(EdListViewIter(GetPayItemListPtr(), AllRecordsView, ShowInactive).GetTotal(), count);

    CCPayItem salary;
    salary.FindSpecialPayItem(SpecialSalary);
    EXPECT_TRUE(IsTaxabilitySetToDefault(&salary));
    CCPayItem state = StateTax("AK", StateWithholdingItem, 1, 1);
    Refuse(StoreOperation::Lock, {.lock = LockKind::ListElement}, 1, 3, 2); // another user has the third wage item
    EXPECT_FALSE(state.TaxSetDefaultItems());
    for (std::int32_t item = 1; item <= count; ++item) EXPECT_FALSE(CCPayItem(item).AffectsTax(state.GetRecNum()));
    EXPECT_TRUE(state.TaxSetDefaultItems());
    EXPECT_TRUE(salary.AffectsTax(state.GetRecNum()));
    EXPECT_TRUE(IsTaxabilitySetToDefault(&salary));
    Refuse(StoreOperation::Write, {.table = "pay_item"});
    EXPECT_FALSE(RewriteFUTA(0));
    EXPECT_TRUE(RewriteFUTA(0));
    EXPECT_EQ(CCPayItem().FindSpecialPayItem(FederalUnemployment).GetFUTA_Credit(), 0);
}

TEST_F(PayItems, ALineHoldsTheItemAndItsOwnValues) {
    CCalcPayItem line;
    EXPECT_FALSE(line.IsValid());
    line.amount = BalFromCents(100);
    line.SetPayItem(MakeItem("Salary", SalaryItem));
    EXPECT_TRUE(line.IsValid());
    EXPECT_EQ(BalToCents(line.amount), 100);
    line.SetRate(BalFromCents(700));
    EXPECT_EQ(BalToCents(line.amount), 700);
    line.SetPayItem(MakeItem("SUI", StateUnemploymentItem));
    line.SetRate(QntyCreate(true, 2, 50000, true)); // 2.5%
    EXPECT_EQ(BalToCents(line.amount), 700);
    BalType tax;
    EXPECT_EQ(line.CalculateSelfAdjustingTaxWithoutTaxTable({}, BalFromCents(1'000'00), {}, 1, tax), 0);
    EXPECT_EQ(BalToCents(tax), 25'00);
}

TEST_F(PayItems, MergeUpdatesReferences) {
    const CCPayItem wrong = MakeItem("City wrong", OtherTaxItem);
    const CCPayItem right = MakeItem("City", OtherTaxItem);
    EXPECT_EQ(wrong.CanMerge(right), 0);
    EXPECT_NE(wrong.CanMerge(wrong), 0);
    EXPECT_NE(wrong.CanMerge(CCPayItem()), 0);
    EXPECT_EQ(MakeItem("Company part", ContributionItem).CanMerge(right), 0); // the company pays both
    EXPECT_NE(MakeItem("Employee part", DeductionItem).CanMerge(right), 0);
    CCPayItem bonus = MakeItem("Bonus", BonusItem);
    bonus.EditFields().affectedTaxes = {{static_cast<std::uint32_t>(wrong.GetRecNum())}};
    MakeName("Vendor"); // so that the two merges replace different numbers
    const CName agency = MakeName("Agency"), other = MakeName("Other agency");
    bonus.SetTaxAuthority(agency);
    ASSERT_TRUE(bonus.Save());
    const ListLockHolder items(EdListLockList(GetPayItemListPtr())), names(EdListLockList(GetNameListPtr()));
    Refuse(StoreOperation::Lock, {.record = static_cast<std::uint32_t>(bonus.GetRecNum())});
    EXPECT_LT(EdListDoMerge(wrong, right), 0); // another user is editing the bonus
    EXPECT_EQ(EdListDoMerge(wrong, right), 0);
    EXPECT_EQ(EdListDoMerge(agency, other), 0);
    bonus.SetRecNum(bonus.GetRecNum());
    EXPECT_TRUE(bonus.AffectsTax(right.GetRecNum()));
    EXPECT_FALSE(bonus.AffectsTax(wrong.GetRecNum()));
    EXPECT_TRUE(bonus.GetTaxAuthority() == other);
}

TEST_F(PayItems, TaxCheckListIsStoredAndCorrectedForWages) {
    const CCPayItem fica = MakeItem("FICA", FederalTaxItem, SocialSecurityEmployee);
    const CCPayItem odd = MakeItem("5% tax", OtherTaxItem);
    const CCPayItem tips = MakeItem("Tips", AdditionItem);
    CNonGrossTaxabilityList list;
    list.LoadFor(tips);
    ASSERT_EQ(list.GetNumVisibleItems(), 2);
    EXPECT_FALSE(list.GetAffectsTax(0));
    list.SetAffectsTax(0, 1);
    ASSERT_TRUE(list.StoreFor(tips));
    list.LoadFor(tips);
    EXPECT_TRUE(list.GetAffectsTax(0));
    EXPECT_FALSE(list.GetAffectsTax(1));

    Util::TString changes = "Changed:";
    EXPECT_FALSE(list.Fix(3, changes));
    EXPECT_EQ(changes, "Changed:");
    EXPECT_TRUE(list.Fix(wagesTracking, changes));
    EXPECT_EQ(changes, "Changed:\n5% tax");
    EXPECT_FALSE(list.Fix(wagesTracking, changes));
    list.Initialize(3, false);
    EXPECT_TRUE(list.GetItem(1).affectsTax && list.GetItem(1).mayChange);
    list.Initialize(3, true);
    EXPECT_FALSE(list.GetAffectsTax(1));
    EXPECT_FALSE(list.GetItem(7).item.IsValid());
}
