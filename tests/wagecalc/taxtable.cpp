#include "host/wagecalc/taxtable.h"

#include "tests/wagecalc/company.h"

namespace {
constexpr std::int32_t indiana = 16, ohio = 36;

BalType PerCent(std::int64_t whole, std::uint32_t hundredThousandths = 0) {
    return QntyCreate(true, whole, hundredThousandths, true);
}

class TaxTableTest : public WageTest {
public:
    TaxTableTest() {
        TaxTableData data;
        data.version = 22401;
        data.laws = {
            {.law = 61,
             .name = "Social Security",
             .payer = TaxLaw::EmployeePays,
             .rate = PerCent(6, 20000),
             .limit = BalFromCents(16'860'000)},
            {.law = 65, .name = "FUTA", .rate = PerCent(0, 60000), .limit = BalFromCents(700'000)},
            {.law = 59,
             .name = "County",
             .category = OtherTax,
             .jurisdiction = indiana,
             .locality = 12,
             .payer = TaxLaw::EmployeePays,
             .rateFromItem = true},
            {.law = 301,
             .name = "Ohio Unemployment",
             .category = UnemploymentTax,
             .jurisdiction = ohio,
             .flags = TaxLaw::Required,
             .quarterlySelfAdjusting = true},
            {.law = 302,
             .name = "Ohio Withholding",
             .category = StateWithholdingTax,
             .jurisdiction = ohio,
             .payer = TaxLaw::EmployeePays},
        };
        data.stateRules[DisabilityIsWithholdingState] = {ohio};
        data.validFrom = CreateDate(1, 1, 2024);
        data.validUntil = CreateDate(12, 31, 2024);
        data.graceUntil = CreateDate(1, 31, 2025);
        table = &CTaxTable::Fill(data);
    }

    CTaxTable* table;
};
} // namespace

TEST_F(TaxTableTest, StatusFollowsTheDate) {
    EXPECT_EQ(table->GetTaxTableStatus(CreateDate(12, 31, 2023)), CTaxTable::TooOld);
    EXPECT_EQ(table->GetTaxTableStatus(CreateDate(12, 31, 2024)), CTaxTable::Usable | CTaxTable::Current);
    EXPECT_EQ(table->GetTaxTableStatus(CreateDate(1, 31, 2025)), CTaxTable::Usable | CTaxTable::InGracePeriod);
    EXPECT_EQ(table->GetTaxTableStatus(CreateDate(2, 1, 2025)), 0);
}

TEST_F(TaxTableTest, LawsAreFoundByWhatTheyTax) {
    EXPECT_EQ(table->CountLaws(UnemploymentTax, ohio), 1);
    EXPECT_EQ(table->GetLaw(UnemploymentTax, ohio, 0)->law, 301);
    EXPECT_EQ(table->GetLaw(UnemploymentTax, ohio, 1), nullptr);
    EXPECT_FALSE(table->AcceptsLaw(999));
    EXPECT_TRUE(table->StateRule(DisabilityIsWithholdingState, ohio));
    EXPECT_FALSE(table->StateRule(UnemploymentIsWithholdingState, ohio));

    CCPayItem unemployment = AddItem("Ohio SUI", StateUnemploymentItem, 0);
    unemployment.SetState(ohio);
    EXPECT_EQ(unemployment.GetTaxLaw(), 301);
    EXPECT_TRUE(unemployment.IsQuarterlySelfAdjustingTax());
    unemployment.SetIsEmployeeRec(1);
    EXPECT_EQ(unemployment.GetTaxLaw(), 0);
    CCPayItem county = AddItem("County Tax", OtherTaxItem);
    county.SetLocality(12);
    EXPECT_EQ(county.GetTaxLaw(), 59);
    EXPECT_EQ(CCPayItem::GetLocalityState(12), indiana);

    BalType rate = BalFromCents(1);
    GetPayItemRateFromTable(FederalTaxItem, 0, 0, 0, FederalUnemployment, 1, rate, GetSystemDate());
    EXPECT_EQ(rate, PerCent(0, 60000));
    EXPECT_TRUE(VXPStateFieldNeeds(StateUnemploymentItem, ohio));
    EXPECT_FALSE(VXPStateFieldNeeds(StateUnemploymentItem, indiana));
}

TEST_F(TaxTableTest, AnEmptyRateIsAnErrorAndNotATaxOfZero) {
    TaxTableData data;
    data.laws = {{.law = SocialSecurityEmployeeLaw, .rate = refBalEmptyDollar}};
    CTaxTable::Fill(data);
    table->cc_setgiven(CTaxTable::Law, SocialSecurityEmployeeLaw);
    table->cc_setgiven(CTaxTable::Gross, 100'000);
    table->cc_calcfica();
    EXPECT_TRUE(table->cc_haserror());
}

TEST_F(TaxTableTest, TaxIsTheRateTimesTheWagesUnderTheLimit) {
    table->cc_setgiven(CTaxTable::Law, 61);
    table->cc_setgiven(CTaxTable::Gross, 1'000'000);
    table->cc_setgiven(CTaxTable::GrossBefore, 16'500'000);
    table->cc_calcfica();
    EXPECT_FALSE(table->cc_haserror());
    EXPECT_EQ(table->cc_getwages(), 360'000);
    EXPECT_EQ(table->cc_gettax(), 22'320);

    table->cc_setgiven(CTaxTable::Law, 59);
    table->cc_setgiven(CTaxTable::ItemRate, 1'250); // 1.25 %
    table->cc_calcytdtax();
    EXPECT_EQ(table->cc_gettax(), 12'500);

    table->cc_setgiven(CTaxTable::Law, 302);
    table->cc_calcsdi();
    EXPECT_TRUE(table->cc_haserror());
    table->cc_setgiven_lwhratebox("0.9");
    table->cc_calcsdi();
    EXPECT_EQ(table->cc_gettax(), 9'000);

    EXPECT_EQ(table->cc_calcwhtax(), 0);
    table->SetCalculation([](const TaxBaseProxy::Inputs& given) {
        return TaxBaseProxy::Result{0, given.at(CTaxTable::Gross) / 10};
    });
    EXPECT_EQ(table->cc_calcwhtax(), 100'000);
}

TEST_F(TaxTableTest, StatesOfEmployees) {
    CPayrollEmployee employee(ann);
    employee.SetStateLived(ohio);
    employee.SetStateWorked(indiana);
    ASSERT_TRUE(employee.WriteToDisk(WriteChanged));
    AddEmployee("Bob Example");
    VxEnumerations::StateType states[53];
    std::int16_t count = 0;
    FindAllStatesLivedOrWorked(states, count);
    ASSERT_EQ(count, 2);
    EXPECT_EQ(states[0], indiana);
    EXPECT_EQ(states[1], ohio);
}

TEST_F(TaxTableTest, MiscTextsAreChosenByTaxLaw) {
    CCPayItem county = AddItem("County Tax", OtherTaxItem);
    county.SetLocality(12);
    ASSERT_TRUE(county.WriteToDisk(WriteChanged));
    CPayrollEmployee employee(ann);
    employee.SetFederalMisc2("1");
    employee.SetStateMisc1("30 hours");
    employee.LocalItemsInsert(0);
    employee.SetLocalItemsPayItem(0, county);
    employee.SetLocalItemsLocalMisc3(0, "12. Marion");
    employee.SetLocalItemsW2LocalName(0, "MARION");
    const DateType32 today = GetSystemDate();
    EXPECT_EQ(employee.GetTaxTableUFN(61, 1, today), 1);
    EXPECT_EQ(employee.GetTaxTableUFN(302, 0, today), 30);
    EXPECT_EQ(employee.GetTaxTableUFN(59, 2, today), 12);
    EXPECT_EQ(employee.GetTaxTableUFN(59, 3, today), 0);

    char name[132];
    employee.GetLocalityName(county, name);
    EXPECT_STREQ(name, "MARION");
    employee.GetLocalityName(AddItem("Salary", SalaryItem), name);
    EXPECT_STREQ(name, "");
}

TEST_F(TaxTableTest, WithoutATableThereAreNoLaws) {
    CCPayItem county = AddItem("County Tax", OtherTaxItem);
    county.SetLocality(12);
    ASSERT_EQ(county.GetTaxLaw(), 59);
    CTaxTable::Remove();
    EXPECT_EQ(CTaxTable::GetTaxTable(), nullptr);
    EXPECT_EQ(county.GetTaxLaw(), 0);
    BalType rate = BalFromCents(1);
    GetPayItemRateFromTable(FederalTaxItem, 0, 0, 0, FederalUnemployment, 1, rate, GetSystemDate());
    EXPECT_EQ(rate, BalFromCents(1));
}
