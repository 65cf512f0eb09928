#include "exchange/payrolllevelhandler.h"

#include "app/host/host.h"
#include "host/hostbase/switches.h"
#include "host/storehost/companyfile.h"
#include "service/ddsendhelper.h"
#include "service/derozurirav.h"
#include "service/fsfeatures.h"
#include "tests/fixture/fixture.h"

#include <functional>
#include <memory>

namespace {

using Handler = CPayrollLevelHandler;

// A company with basic online payroll; none of its features is active yet.
class PayrollLevels : public PayrollTest {
protected:
    PayrollLevels() {
        CompanyFile::Create(":memory:");
        host::CompanyIsOpen();
        Change([](ClassicPayrollService& record) {
            char key[20] = "4key";
            record.SetEsServiceKey(key);
            record.SetEsAgreementSubType(1);
        });
    }

    static void Change(const std::function<void(ClassicPayrollService&)>& change) {
        const std::unique_ptr<ClassicPayrollService> record(ClassicServiceRecordFactory());
        LockReturnInfoType lock;
        ASSERT_EQ(record->AcquireLock(&lock), 0);
        change(*record);
        ASSERT_EQ(record->Write(), 0);
    }
    static void Activate(const char* feature) {
        Change([&](ClassicPayrollService& record) { record.AddFeature(feature, ESG_FS_ACTIVE); });
    }
};

// Counts the elements of a level, without fallback.
std::int32_t Count(const Handler& handler) {
    std::int32_t count = 0;
    for (OETagID aggregate = 100; aggregate < 1300; ++aggregate)
        for (OETagID element = 100; element < 1300; ++element)
            count += handler.FindPayrollField(aggregate, element, false) != nullptr;
    return count;
}

TEST_F(PayrollLevels, EachLevelHasItsElements) {
    EXPECT_EQ(Count(Handler(Handler::OstrelLevel)), 440);
    EXPECT_EQ(Count(Handler(Handler::BalanceFileLevel)), 440);
    EXPECT_EQ(Count(Handler(Handler::DirectDepositLevel)), 153);
    EXPECT_EQ(Count(Handler(Handler::UsageDataLevel)), 37);
    EXPECT_EQ(Count(Handler(Handler::CloudLevel)), 4);

    const Handler balance(Handler::BalanceFileLevel);
    EXPECT_TRUE(balance.FindPayrollField(1222, 1229, false));
    EXPECT_FALSE(balance.FindPayrollField(1222, 1230, false));
    EXPECT_TRUE(balance.FindPayrollField(956, 1239, false));
    EXPECT_FALSE(balance.FindPayrollField(956 + 65536, 1239, false));
}

TEST_F(PayrollLevels, RequestAndTransferChooseTheLevel) {
    const struct {
        PayrollServiceQueueItemType item;
        PayrollServiceTransferType transfer;
        const char* line;
    } cases[] = {
        {DataQueueItem, DirectDepositTransfer,
         "PS Queue Item Type = Data Item; PS Transfer Type = Direct Deposit; Level = Direct Deposit"},
        {DataQueueItem, OstrelTransfer, "PS Queue Item Type = Data Item; PS Transfer Type = Ostrel; Level = Ostrel"},
        {DataQueueItem, BalanceFileTransfer,
         "PS Queue Item Type = Data Item; PS Transfer Type = Balance File; Level = Balance File"},
        {DataQueueItem, CloudTransfer, "PS Queue Item Type = Data Item; PS Transfer Type = Cloud; Level = Cloud"},
        {DataQueueItem, BackgroundTransfer,
         "PS Queue Item Type = Data Item; PS Transfer Type = Default; Level = Ostrel"},
        {UsageDataQueueItem, DirectDepositTransfer,
         "PS Queue Item Type = Usage Data Item; PS Transfer Type = Direct Deposit; Level = Usage Data"},
        {SignOnQueueItem, BalanceFileTransfer,
         "PS Queue Item Type = Unknown; PS Transfer Type = Balance File; Level = Ostrel"},
    };
    for (const auto& one : cases) {
        const Handler handler(one.item, one.transfer);
        EXPECT_EQ(log.lines.back().text, std::string("PAYROLL_LEVEL: ") + one.line);
        EXPECT_EQ(log.lines.back().level, 1);
    }
}

TEST_F(PayrollLevels, CloudCompaniesFallBackToTheOtherLevels) {
    const Handler usage(Handler::UsageDataLevel);
    EXPECT_FALSE(usage.FindPayrollField(1063, 1238, true));
    Activate("CLOUD2");
    EXPECT_TRUE(usage.FindPayrollField(1063, 1238, true));
    EXPECT_TRUE(usage.FindPayrollField(1012, 1136, true));
    EXPECT_FALSE(usage.FindPayrollField(1222, 1229, true)); // only the balance file level has it
    EXPECT_FALSE(usage.FindPayrollField(1012, 1136, false));
    const Handler logged(Handler::CloudLevel);
    EXPECT_TRUE(log.lines.back().text.ends_with("; Level = Cloud + CLOUD"));
}

// For a company with only direct deposit, the experiment decides whether the whole payroll is sent.
TEST_F(PayrollLevels, AQueueKeepsItsChoiceForDirectDeposit) {
    Activate("DD");
    TVQExperimentHelper& experiments = TVQExperimentHelper::getInstance();
    const auto sendsItems = [] {
        return Handler(DataQueueItem, DirectDepositTransfer).FindPayrollField(1080, 1099, false) != nullptr;
    };
    EXPECT_FALSE(sendsItems());
    {
        const PayrollLevelChoice queue;
        EXPECT_FALSE(sendsItems());
        experiments.Set("63775", experiments.getValue(0));
        EXPECT_TRUE(DDSendHelper::IsDDSendAvailable());
        EXPECT_FALSE(sendsItems());
    }
    EXPECT_TRUE(sendsItems());
    const PayrollLevelChoice queue;
    EXPECT_TRUE(sendsItems());
    Activate("TFP");
    EXPECT_FALSE(DDSendHelper::IsDDSendAvailable());
    EXPECT_TRUE(sendsItems());
}

} // namespace
