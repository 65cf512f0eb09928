#include "host/small/eventbeacon.h"

#include "host/corekit/factories.h"

#include <gtest/gtest.h>

namespace {

using Proxy = Util::DeferredProxy<Tracking_FunctionsInterface>;

TEST(Tracking, RecordsOrForwardsLinesSentThroughTheProxy) {
    Proxy proxy(
        "Tracking_FunctionsInterface", Util::trackingFactory, Util::trackingLibrary, new Util::ArgumentPacket0P<void>);
    EXPECT_THROW(proxy.Get(), std::exception);
    TrackingLines::Register();
    proxy->GetEventReceiver()->Send(238, "Event=A", 0);
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    EXPECT_EQ(TrackingLines::All()[0].category, 238);
    EXPECT_EQ(TrackingLines::All()[0].text, "Event=A");
    std::string forwarded;
    TrackingLines::SendTo([&](const TrackingLine& line) { forwarded = line.text; });
    proxy->GetEventReceiver()->Send(242, "Event=B", 0);
    EXPECT_EQ(forwarded, "Event=B");
    EXPECT_EQ(TrackingLines::All().size(), 1u);
    TrackingLines::SendTo({});
    TrackingLines::HaveReceiver(false);
    EXPECT_EQ(proxy->GetEventReceiver(), nullptr);
    TrackingLines::HaveReceiver(true);
    TrackingLines::Register(false);
    EXPECT_THROW(proxy.Get(), std::exception);
    TrackingLines::Clear();
}

} // namespace
