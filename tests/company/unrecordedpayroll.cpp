#include "app/host/unrecordedpayroll.h"

#include "app/example/services.h"
#include "exchange/payrollupdateresponsesummary.h"
#include "host/ofxmodel/objects.h"
#include "tests/fixture/download.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

namespace {

class UnrecordedPayroll : public BakeryTest {
public:
    UnrecordedPayroll() {
        example::GiveServices();
        SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    }
};

TEST_F(UnrecordedPayroll, NoticesAVoidUnderAnyID) {
    const std::uint32_t paycheck = download::Transactions("view = 20 AND isVoid = 0").at(0);
    for (const std::uint32_t id : {7u, 3'000'000'000u}) {
        RunSql("UPDATE trans SET payrollServiceID = ? WHERE rec = ?", id, paycheck);
        auto change = download::PaycheckMod(paycheck);
        change->SetVoid(true);
        OEPayrollUpdateData data;
        data.AppendPayCheckMod(change.release());
        CPayrollUpdateResponseSummary update;
        update.SetResponse(&data, nullptr);
        bool lacksVoid = false;
        EXPECT_TRUE(host::StoreUnrecordedPayroll(update, lacksVoid));
        EXPECT_TRUE(lacksVoid) << id;
    }
}

} // namespace
