/*
 * Fills the tax table with five laws for two states and checks two lookups on it: whether a
 * payroll item is a required tax in a state, and which other taxes follow from a state of work and
 * a state of residence.
 */
#include "service/statetaxes.h"

#include "app/example/services.h"
#include "host/ledgerentries/payitem.h"
#include "host/wagecalc/taxtable.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

constexpr VxEnumerations::StateType indiana = 16, ohio = 36;

class StateTaxesTest : public BakeryTest {
public:
    StateTaxesTest() {
        TaxTableData data;
        data.laws = {
            {.law = 301, .name = "", .category = UnemploymentTax, .jurisdiction = ohio, .flags = TaxLaw::Required},
            {.law = 302, .name = "", .category = DisabilityTax, .jurisdiction = ohio},
            {.law = 401, .name = "", .category = OtherTax, .jurisdiction = ohio},
            {.law = 402, .name = "", .category = OtherTax, .jurisdiction = indiana},
            {.law = 403, .name = "", .category = OtherTax, .jurisdiction = indiana, .appliesToResident = true},
        };
        CTaxTable::Fill(data);
    }
};

TEST_F(StateTaxesTest, OnlyTheTaxServiceRequiresATax) {
    // The table marks law 301 as required from the start, yet the answer stays false until the
    // services are given.
    EXPECT_FALSE(IsRequiredTaxType(StateUnemploymentItem, ohio));
    example::GiveServices();
    EXPECT_TRUE(IsRequiredTaxType(StateUnemploymentItem, ohio));
    EXPECT_FALSE(IsRequiredTaxType(StateDisabilityItem, ohio));
    EXPECT_FALSE(IsRequiredTaxType(StateUnemploymentItem, indiana));
}

TEST_F(StateTaxesTest, LocalTaxesComeFromTheStatesOfWorkAndResidence) {
    // The -1 entries show how far the call writes: it ends its list with 0 and leaves the fourth
    // element alone.
    TaxBaseNestedTypesProvider::TaxLawID laws[4] = {-1, -1, -1, -1};
    GetApplicableOtherTaxesFromTaxTable(laws, ohio, indiana);
    EXPECT_THAT(laws, testing::ElementsAre(401, 403, 0, -1));
    GetApplicableOtherTaxesFromTaxTable(laws, indiana, indiana);
    EXPECT_THAT(laws, testing::ElementsAre(402, 403, 0, -1));
}

} // namespace
