// An update that ends the company's direct deposit while payroll waits to be sent.
#include "host/wageassets/resources.h"
#include "resources/texts/service.h"
#include "service/servicestates.h"
#include "tests/sync/withlocalservice.h"

#include <gmock/gmock.h>

namespace {

using namespace withservice;
using testing::Contains;
using testing::HasSubstr;

class EndOfService : public WithLocalService, public testing::WithParamInterface<Plan> {
public:
    EndOfService() : WithLocalService(GetParam()) {}

    void End() {
        using enum host::LocalService::Status;
        service.SetServices(
            userId, plan == Plan::TaxService ? Active : Terminated, plan == Plan::TaxService ? Terminated : No);
        Update();
        ASSERT_FALSE(AnyServiceIsInUse());
    }
    bool IsTold(TextId text) const {
        return testing::Value(desk.Texts(), Contains(HasSubstr(ResourceText(text).str())));
    }
};

TEST_P(EndOfService, TellsOfDepositsThatWait) {
    End();
    EXPECT_TRUE(IsTold(text::DepositsWillNotBePaid));
    EXPECT_FALSE(IsTold(text::VoidsWillNotBeSent));
}

TEST_P(EndOfService, TellsOfVoidsThatWait) {
    ASSERT_TRUE(Send().sent);
    ASSERT_TRUE(host::VoidTransaction(*Read(Paycheck(Deposit()))));
    End();
    EXPECT_FALSE(IsTold(text::DepositsWillNotBePaid));
    EXPECT_TRUE(IsTold(text::VoidsWillNotBeSent));
}

TEST_P(EndOfService, DoesNotTellOfDepositsThatTheServiceHas) {
    SendInVain("cut");
    End();
    EXPECT_FALSE(IsTold(text::DepositsWillNotBePaid));
}

// A first upload that failed leaves the marks of earlier deposits, which were paid in another way.
TEST_P(EndOfService, DoesNotTellOfTheHistory) {
    RunSql("UPDATE trans SET onService = 0 WHERE onlineState = 1");
    End();
    EXPECT_FALSE(IsTold(text::DepositsWillNotBePaid));
}

INSTANTIATE_TEST_SUITE_P(Plans, EndOfService, testing::Values(Plan::TaxService, Plan::DirectDeposit));

} // namespace
