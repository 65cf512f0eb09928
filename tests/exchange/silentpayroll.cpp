// Sends without the Send Center.
#include "exchange/silentpayroll.h"

#include "app/example/example.h"
#include "app/example/services.h"
#include "app/example/vendors.h"
#include "exchange/psqueue.h"
#include "exchange/psstat.h"
#include "foundation/deletedlogs.h"
#include "host/cannedqueries/cannedqueries.h"
#include "host/companysettings/dynamicprefs.h"
#include "host/filingbridge/billpayment.h"
#include "host/small/instancegate.h"
#include "host/storehost/refuse.h"
#include "host/windows/machine.h"
#include "tests/exchange/service.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <functional>

namespace {

class SilentSend : public BakeryTest {
public:
    SilentSend() {
        example::GiveServices();
        GetPPayrollDynPrefs()->SetWendraToken("17");
        SetConnected(true);
    }
    ~SilentSend() override {
        ClearRefusals();
        MultiInstanceSupport::Set(false, false);
    }
    FakeService service;
};

TEST_F(SilentSend, PayrollWithoutDirectDeposit) {
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE); // this send has no taxes
    desk.AllowBoxes();
    EXPECT_EQ(RunSilentNonDDPayrollSend(), PSStatSuccess);
    ASSERT_EQ(service.Posts().size(), 2u);
    EXPECT_EQ(service.ValueOf(service.Posts()[0].body, "USERPASS"), "^@~*"); // no PIN was requested
    EXPECT_TRUE(log.Has("CSilentNonDDPayroll: Non DD data sent sucessfully"));
    EXPECT_EQ(COfxPayrollQueue::GetQueue(), nullptr);
    EXPECT_TRUE(HeldLocks().empty());

    service.dataStatus = "<CODE>2000<SEVERITY>2";
    log.lines.clear();
    EXPECT_EQ(RunSilentNonDDPayrollSend(), PSStatRequestRefused);
    EXPECT_FALSE(log.Has("sent sucessfully"));
}

TEST_F(SilentSend, PaysNoVendors) {
    example::GiveVendorDeposits();
    host::WriteVendorPayment(example::VendorPayments(DateAdd(GetSystemDate(), 14)).front());
    std::int32_t calls = 0;
    IVendorTransactionProcessorAdapter::SetScript([&](const auto&, auto&) { return ++calls, S_OK; });
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    desk.AllowBoxes();
    EXPECT_EQ(RunSilentNonDDPayrollSend(), PSStatSuccess);
    EXPECT_EQ(calls, 0);
}

TEST_F(SilentSend, DoesNotStartWhenLockedOfflineOrRestricted) {
    struct Case {
        const char* line;
        std::function<void()> block;
    };
    const Case cases[] = {
        {"Silent Payroll Send failed for non DD because the Payroll feature is already locked",
         [] { Refuse(StoreOperation::Lock, {.lock = LockKind::Payroll}); }},
        {"Silent Payroll Send failed for Non DD because there is not an active internet connection.",
         [] { SetConnected(false); }},
        {"Silent Payroll Send failed for Non DD because we can only perform Payroll operations in the first running "
         "instance of Vexley.",
         [] { MultiInstanceSupport::Set(true, true); }},
    };
    for (const Case& one : cases) {
        one.block();
        EXPECT_EQ(RunSilentNonDDPayrollSend(), PSStatStarted);
        EXPECT_TRUE(log.Has(one.line));
    }
    EXPECT_TRUE(service.Posts().empty());
    EXPECT_TRUE(desk.boxes.empty()); // no message is shown
}

class SilentUsageSend : public GarageTest {
public:
    SilentUsageSend() { example::GiveServices(); }
};

TEST_F(SilentUsageSend, RunsOnlyWithDataToSend) {
    CWendraDeletedItemsLog().AppendPaycheck(12);
    EXPECT_FALSE(CSilentPayroll(true, true, false).HasData()); // the cloud has it already
    SetServiceKey("7LANE-1190-08");
    SetFeatureStatus(FeatureUSAGERPT);
    EXPECT_TRUE(CSilentPayroll(true, true, false).HasData());
    CWendraDeletedItemsLog().ClearAll();
    EXPECT_EQ(RunSilentUsageDataSend(true, false), PSStatNothing);
    EXPECT_EQ(RunSilentPayrollSend(true, true), PSStatNothing);
    DQE::SetCannedFault("RegularAndVoidPaychecks", DQE::CannedFault::RunFails);
    EXPECT_EQ(RunSilentPayrollSend(true, true), PSStatStarted); // paychecks may be waiting
    DQE::ClearCannedFaults();
}

} // namespace
