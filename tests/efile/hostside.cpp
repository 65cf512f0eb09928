// What the host layer reports of a submission.
#include "app/host/efiling.h"
#include "host/storehost/refuse.h"
#include "tests/efile/localengine.h"
#include "tests/fixture/fixture.h"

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
    EXPECT_EQ(host::EFiling().Pay(nullptr).outcome, host::EFileResult::Outcome::Unknown);
    EXPECT_EQ(engine.EFileSubmissions(example::bookshopSubscription.userId).size(), 1u);
}

} // namespace
