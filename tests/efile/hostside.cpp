// What the host layer reports of a submission.
#include "app/host/efiling.h"
#include "host/storehost/refuse.h"
#include "tests/efile/localengine.h"
#include "tests/fixture/fixture.h"

#include <gmock/gmock.h>

namespace {

using HostEFiling = PayrollTest;

// "Try again" alone would have the user pay the next liability, or pay this one in another way.
TEST_F(HostEFiling, AReadThatFailsAfterThePaymentDoesNotHideIt) {
    host::LocalService engine((Folder() / "service").string());
    MakeEFilingBookshop((Folder() / "shop.pay").string(), engine);
    desk.OnDialog("agency_sign_in", [](Values& values) {
        Refuse(StoreOperation::Read, {.table = "trans"}, /*times=*/-1);
        values = {{"user", "clerk"}, {"password", "heron"}};
        return true;
    });
    const host::EFileResult result = host::EFiling().Pay(nullptr);
    EXPECT_EQ(result.outcome, host::EFileResult::Outcome::Incomplete);
    EXPECT_THAT(result.reason, testing::StartsWith("The filing service has it"));
}

} // namespace
