// The taxes of the payrolls that the program writes.
#include "tests/fixture/taxsums.h"
#include "tests/program/program.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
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

} // namespace
