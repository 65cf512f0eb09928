// No test sees the process-wide state that an earlier test has left.
#include "host/commandhub/runner.h"
#include "host/hostbase/query.h"
#include "host/small/statereset.h"
#include "rules/restrictiongate.h"
#include "service/sessionpin.h"
#include "tests/fixture/fixture.h"

namespace {

class CleanStart : public BakeryTest, public testing::WithParamInterface<int> {};

// Runs twice, so the second run would see what the first one changed.
TEST_P(CleanStart, NoStateLeaksFromThePreviousTest) {
    const CCommandAndArgs commandRegisteredAtLoad("vxw:ltooplugin");
    DQEWrapper query;
    query.SetTrans(RowKind::Paychecks);
    query.SetSelect(Col::Transaction);

    EXPECT_FALSE(PSRestrictionsPasswordManager::IsQATest());
    EXPECT_TRUE(GetSessionPin().IsEmpty());
    EXPECT_TRUE(query.DoQuery().Succeeded());
    EXPECT_EQ(ExecuteCommand(commandRegisteredAtLoad), 1);

    PSRestrictionsPasswordManager::SetQATest();
    SetSessionPin("4711");
    FailQuery(QueryFailure::Fails);
    SetHostCommand("vxw:ltooplugin", {});
}

INSTANTIATE_TEST_SUITE_P(Twice, CleanStart, testing::Values(1, 2));

TEST(StateResets, ObjectsAreDestroyedBeforeValuesAreReset) {
    std::string order;
    const StateReset values([&] { order += "values "; });
    const StateReset objects([&] { order += "objects "; }, StateReset::DestroyObjects);
    StateReset::RunAll();
    EXPECT_EQ(order, "objects values ");
}

} // namespace
