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
        update.SetResponse(&data, nullptr, {.records = true});
        bool lacksPayroll = false;
        EXPECT_TRUE(host::StoreUnrecordedPayroll(update, lacksPayroll));
        EXPECT_TRUE(lacksPayroll) << id;
    }
}

TEST_F(UnrecordedPayroll, IsNotJudgedWithoutTheDeletions) {
    RunSql("INSERT INTO raw (file, tab, rec, bytes) VALUES (1, 325, 1, 'x')"); // in the log of deleted records
    auto* const paycheck = new OEPayCheckMod;
    paycheck->SetPayCheckID("30000");
    OEPayrollUpdateData data;
    data.AppendPayCheckMod(paycheck);
    CPayrollUpdateResponseSummary update;
    update.SetResponse(&data, nullptr, {.records = true});
    EXPECT_EQ(update.GetUnrecordedPaycheckCount(), 0);
    bool lacksVoid = false;
    EXPECT_FALSE(host::StoreUnrecordedPayroll(update, lacksVoid));
}

} // namespace
