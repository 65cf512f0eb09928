#include "updates/upgraderpagemsg.h"

#include "host/hostshell/delivery.h"
#include "host/windows/alertstore.h"
#include "host/windows/paths.h"
#include "rules/workerscompmanager.h"
#include "tests/fixture/service.h"
#include "tests/updates/updatetest.h"
#include "updates/appmessages.h"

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

    static std::string ChannelsOn() {
        std::string names;
        for (const std::string channel : {"fviewer", "fedforms", "stateforms"}) {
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
    EXPECT_EQ(ChannelsOn(), "fviewer fedforms ");
    EXPECT_TRUE(SwitchIsSet());
    Change(1, 2);
    host::RunMessages();
    EXPECT_EQ(ChannelsOn(), "fviewer fedforms stateforms ");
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
