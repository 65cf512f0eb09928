#include "updates/upgraderpagemsg.h"

#include "host/hostshell/delivery.h"
#include "host/storehost/error.h"
#include "host/storehost/refuse.h"
#include "host/windows/alertstore.h"
#include "host/windows/paths.h"
#include "rules/workerscompmanager.h"
#include "service/servicerecordchange.h"
#include "tests/fixture/service.h"
#include "tests/updates/updatetest.h"
#include "updates/appmessages.h"

#include <array>
#include <functional>

namespace {

class PlanChange : public UpdateTest {
public:
    PlanChange() {
        WriteFile("Channels.ini", "");
        std::filesystem::remove(NativePath(GetPayrollChannelsCheckFilename().c_str()));
    }

    static void Change(std::int32_t from, std::int32_t to) {
        SetServiceKey("4MILL", to);
        PostOpenUpgraderPageAppMsg(WhatClassicService(), from, to, false);
    }

    static void SetUsageFlags(const std::array<unsigned char, 10>& flags) {
        unsigned char bytes[10];
        std::ranges::copy(flags, bytes);
        ASSERT_TRUE(ChangeServiceRecord([&](auto& record) { return record.SetEsFeatureUsageFlag(bytes); }));
    }

    static std::string ChannelsOn() {
        std::string names;
        for (const std::string channel : {"Payroll", "fviewer", "fedforms", "stateforms"}) {
            if (DeliveryService::Value(channel, "Background") == "1") names += channel + " ";
        }
        return names;
    }

    static bool SwitchIsSet() {
        return ReadSetting(GetPayrollChannelsCheckFilename(), GetPayrollChannelsCheckINISectionName(),
                           GetPayrollChannelsCheckINIDataId()) == "Y";
    }
};

TEST_F(PlanChange, SwitchesTheFormsChannelsOfThePlanOn) {
    Change(3, 0);
    host::RunMessages();
    EXPECT_EQ(ChannelsOn(), "");
    EXPECT_FALSE(SwitchIsSet());
    Change(0, 3);
    Change(3, 1); // replaces the request that has not run yet
    EXPECT_EQ(WaitingMessages().size(), 1u);
    host::RunMessages();
    EXPECT_EQ(ChannelsOn(), "Payroll fviewer fedforms ");
    EXPECT_TRUE(SwitchIsSet());
    Change(1, 2);
    host::RunMessages();
    EXPECT_EQ(ChannelsOn(), "Payroll fviewer fedforms stateforms ");
}

// Each failure leaves the set-up to the next opening.
TEST_F(PlanChange, ASetUpThatFailedIsRepeatedWhenTheCompanyIsOpenedAgain) {
    const WorkersCompManager& manager = *WorkersCompManager::GetInstance();
    Change(0, 1);
    host::RunMessages();
    const std::function<void()> failures[] = {
        [] { DeliveryService::GetScript().failures["SetCommitService"] = -1; },
        [] { Refuse(StoreOperation::Write, {.table = "WcExcludeOvertimePremium"}, -1); },
        [] { Refuse(StoreOperation::Read, {.table = "payroll_preferences"}, -1); },
        [] { Refuse(StoreOperation::Lock, {.lock = LockKind::Record}, -1); },
    };
    for (const auto& fail : failures) {
        SetUsageFlags({});
        WorkersCompManager::GetInstance()->SetExcludeOvertimePremium(false);
        Change(1, 3);
        fail();
        try {
            host::RunMessages();
        } catch (const StoreError&) { // as a host does
        }
        ClearRefusals();
        DeliveryService::GetScript().failures.clear();
        host::CompanyIsOpen();
        host::RunMessages();
        EXPECT_EQ(ChannelsOn(), "Payroll fviewer fedforms stateforms ") << &fail - failures;
        EXPECT_TRUE(manager.ExcludeOvertimePremium()) << &fail - failures;
        EXPECT_TRUE(HasFeatureBeenAvailable(FeatureWC)) << &fail - failures;
        Change(3, 1);
        host::RunMessages();
    }
}

TEST_F(PlanChange, ThereAndBackKeepsTheSettingsOfWorkersComp) {
    WorkersCompManager& manager = *WorkersCompManager::GetInstance();
    SetServiceKey("4MILL", 3); // from the start
    SetUsageFlags({});
    ASSERT_EQ(manager.SetTracking(true), 0);
    ASSERT_TRUE(manager.IsEnabled());
    manager.SetExcludeOvertimePremium(false);
    Change(3, 1);
    host::RunMessages();
    Change(1, 3);
    host::RunMessages();
    EXPECT_TRUE(manager.IsEnabled());
    EXPECT_FALSE(manager.ExcludeOvertimePremium());
}

TEST_F(PlanChange, InitializesWorkersCompOnlyTheFirstTime) {
    WorkersCompManager& manager = *WorkersCompManager::GetInstance();
    const auto initializes = [&](std::int32_t from, std::int32_t to) {
        manager.SetExcludeOvertimePremium(false);
        Change(from, to);
        host::RunMessages();
        return manager.ExcludeOvertimePremium();
    };
    const auto reminds = [] {
        return AlertStore::AlertExists(payrollAlertProfile, "VEXLEY.Payroll.WorkersComp.PromoReminder");
    };
    SetDataSetting("Addresses", "WCAlertHost", "offers.example");
    EXPECT_FALSE(initializes(0, 1));
    EXPECT_FALSE(reminds());
    EXPECT_TRUE(initializes(1, 2));
    EXPECT_TRUE(reminds());
    EXPECT_FALSE(initializes(2, 1));
    EXPECT_FALSE(initializes(1, 3));
}

} // namespace
