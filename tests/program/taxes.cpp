// The taxes of the payrolls that the program writes.
#include "tests/fixture/taxsums.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

TEST_F(ProgramTest, TaxesStayRightWhenALatePayrollMovesIntoTheNewYearAndPayPassesTheLimits) {
    today = "2025-12-12";
    ASSERT_EQ(Run({"update"}).code, 0);
    today = "2026-01-05";
    const Outcome sent = Run({"send"});
    ASSERT_TRUE(sent.Has("They are recreated for 01/12/2026.")) << sent.text;
    for (std::int32_t payrolls = 0; payrolls < 3; ++payrolls) {
        EXPECT_THAT(Sql(wrongTaxes), IsEmpty());
        const Outcome paid = Run({"pay"});
        ASSERT_EQ(paid.code, 0) << paid.text;
    }
    EXPECT_THAT(Sql(wrongTaxes), IsEmpty());
    EXPECT_THAT(Sql("SELECT max(wageBase) FROM pay_year JOIN pay_item p ON p.rec = payItem WHERE year = 2026 AND "
                    "p.name LIKE '%Unemployment%' GROUP BY p.name"),
                ElementsAre("700000", "1250000"));
}

// `correct` has no tolerance, but it refuses the bakery, whose taxes the service pays.
TEST_F(ProgramTest, NothingIsFoundOrBookedAfterPayAndANewTaxTable) {
    today = "2025-07-25"; // the new payroll takes the bookshop's owner past the Social Security limit
    const Arguments companies{"bakery", "garage", "bookshop"};
    for (const std::string& company : companies) ASSERT_EQ(Run({"pay", company}).code, 0) << company;
    ASSERT_TRUE(Run({"get-updates"}).Has("Tax table 22451 is installed."));
    for (const std::string& company : companies) {
        const Arguments transactions = Sql("SELECT count(*) FROM trans", company);
        EXPECT_THAT(Sql(wrongTaxes, company), IsEmpty()) << company;
        EXPECT_THAT(Run({"checkup", company}).text, HasSubstr("No differences"));
        if (company != "bakery") {
            EXPECT_THAT(Run({"correct", company}).text, HasSubstr("No adjustments were made."));
        }
        EXPECT_EQ(Sql("SELECT count(*) FROM trans", company), transactions) << company;
    }
}

} // namespace
