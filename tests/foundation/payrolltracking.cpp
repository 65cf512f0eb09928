/*
 * Checks the text of tracking events and what happens when they cannot be delivered. The events
 * end up in TrackingLines, where the tests read them back or take away the receiver or the
 * registration.
 */
#include "foundation/payrolltracking.h"

#include "host/small/eventbeacon.h"
#include "tests/fixture/fixture.h"

namespace {

using Tracking = PayrollTest;

// The session ID is not known beforehand, so it is cut from a line that was sent. A line without
// one makes substr throw, which fails the test.
std::string Session(const std::string& line) { return line.substr(line.find("SessionID=")); }

TEST_F(Tracking, OmitsEmptyParts) {
    SendTrackingEvent(payrollCategory, "E", "A", "P", "X=1;Y=2,3;");
    SendTrackingEvent(242, "", "", "", "X=1;");
    SendTrackingEvent(payrollCategory, "", "", "", "");
    const auto& lines = TrackingLines::All();
    ASSERT_EQ(lines.size(), 3u);
    const std::string session = Session(lines[0].text);
    EXPECT_EQ(session.size(), std::string("SessionID=").size() + 36);
    EXPECT_EQ(lines[0].text, "Event=E,UserAction=A,AccessPoint=P,PARAMS=X=1;Y=2,3;," + session);
    EXPECT_EQ(lines[1].text, "PARAMS=X=1;," + session);
    EXPECT_EQ(lines[1].category, 242);
    EXPECT_EQ(lines[2].text, session);
}

TEST_F(Tracking, OnlySendTrackingEventThrowsWithoutTheLibrary) {
    TrackingLines::HaveReceiver(false);
    EXPECT_NO_THROW(SendTrackingEvent(payrollCategory, "E", "", "", ""));
    TrackingLines::HaveReceiver(true);
    TrackingLines::Register(false);
    EXPECT_THROW(SendTrackingEvent(payrollCategory, "E", "", "", ""), std::exception);
    EXPECT_NO_THROW(TrackAction("E", "", "", "secret"));
    EXPECT_NO_THROW(TrackPayrollEvent(payrollCategory, "secret"));
    // A failure may be logged, but not the parameters of the event.
    EXPECT_FALSE(log.Has("secret"));
    TrackingLines::Register();
    TrackPayrollEvent(242, "ready % line");
    ASSERT_EQ(TrackingLines::All().size(), 1u);
    // The percent sign arrives unchanged, so the text must not serve as a format string.
    EXPECT_EQ(TrackingLines::All()[0].text, "ready % line");
}

} // namespace
