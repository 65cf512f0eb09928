#include "host/hostshell/delivery.h"
#include "tests/fixture/fixture.h"
#include "updates/updatechannels.h"

namespace {

using Channels = PayrollTest;

TEST_F(Channels, AreMadeActiveOnlyWhenTheirBackgroundDownloadIsTurnedOn) {
    const auto state = [] {
        return DeliveryService::Value("efile", "Background") + DeliveryService::Value("efile", "Active") +
               DeliveryService::Value("efile", "Hidden");
    };
    EXPECT_TRUE(SetChannelDownloadState("efile", true, true, false));
    EXPECT_EQ(state(), "110");
    EXPECT_TRUE(SetChannelDownloadState("efile", false, false, true));
    EXPECT_EQ(state(), "010");
    for (const char* step : {"SetCurrentChannel", "SetChannelBackgroundDownloadEnabled", "SetCommitService"}) {
        DeliveryService::GetScript().failures = {{step, E_FAIL}};
        EXPECT_FALSE(SetChannelDownloadState("efile", true, true, false)) << step;
        EXPECT_EQ(state(), "010");
    }
}

} // namespace
