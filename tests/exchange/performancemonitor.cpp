#include "exchange/performancemonitor.h"

#include "app/example/services.h"
#include "app/host/host.h"
#include "host/small/eventbeacon.h"
#include "host/windows/clock.h"
#include "host/windows/identifiers.h"
#include "host/windows/machine.h"
#include "tests/fixture/fixture.h"
#include "tests/fixture/service.h"

#include <gmock/gmock.h>

namespace {

using testing::Each;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::Not;
using Monitor = PerformanceDataMonitor;

class Performance : public BakeryTest {
public:
    Performance() { example::GiveServices(); }

    void SetInStatusFile(const char* value) {
        WriteFile("Components/Payroll/PAYSTAT.DAT",
                  std::string("[PayrollPerformance]\nEnablePerformanceMonitor=") + value + "\n");
    }
    void SetSwitches(const std::string& more = "") {
        WriteFile("VXData.ini", "[PayrollPerformance]\nEnablePerformanceMonitor=1\n" + more);
    }
    static bool IsOn() { return Monitor::AddPerformanceData("probe") != TrackingIsOff; }
    static std::vector<std::string> Send() {
        TrackingLines::Clear();
        Monitor::SendPerformanceData();
        std::vector<std::string> lines;
        for (const TrackingLine& line : TrackingLines::All()) lines.push_back(line.text);
        return lines;
    }
};

TEST_F(Performance, IsOffUnlessSwitchedOn) {
    EXPECT_EQ(Monitor::AddData("x", 1), TrackingIsOff);
    EXPECT_THAT(Send(), IsEmpty());
    SetSwitches(); // too late: the switch is read once
    EXPECT_FALSE(IsOn());
    SetInStatusFile("1");
    EXPECT_TRUE(IsOn());
    SetInStatusFile("2");
    EXPECT_FALSE(IsOn());
}

TEST_F(Performance, TheSwitchHoldsUntilTheTaxServiceIsNotActive) {
    SetSwitches();
    EXPECT_TRUE(IsOn());
    SetFeatureStatus(FeatureTFP, ESG_FS_INACTIVE);
    EXPECT_FALSE(IsOn());
    SetFeatureStatus(FeatureTFP, ESG_FS_ACTIVE);
    EXPECT_FALSE(IsOn());
}

TEST_F(Performance, TheSwitchNeedsTheTrackingLibrary) {
    SetSwitches();
    TrackingLines::SwitchTracking(false);
    EXPECT_FALSE(IsOn());
}

TEST_F(Performance, SendsFiguresAndTimings) {
    SetSwitches("EnableVXWinLog=1\n");
    StopClockAt({3, 4, 2025});
    SetMemoryStatus(MemoryStatus{std::uint64_t{16} << 30, 2048});
    EXPECT_EQ(Monitor::AddData("x", 1.5), FigureRecorded);
    EXPECT_EQ(Monitor::AddData("x", 2), FigureAlreadyThere);
    Monitor::AddData("text", "100%s%n");
    { const StepTiming timing("S"); } // with a stopped clock
    EXPECT_EQ(Monitor::AddPerformanceData("S"), TimingStarted);
    Sleep(250);
    EXPECT_EQ(Monitor::AddPerformanceData("S"), TimingStopped);
    Monitor::AddPerformanceData("running");
    Sleep(250);

    const std::vector<std::string> lines = Send();
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_THAT(
        lines[0], MatchesRegex("Event=PayrollPerformance, PerformanceTID=[0-9A-F]{32}, DataType=CompanyData, .*"));
    for (const char* item : {" x=1.5, ", " totalEmployees=8, ", " totalRAM=1.67772e+07, ", " MultiUserMode=False, "})
        EXPECT_THAT(lines[0], HasSubstr(item));
    const std::string header = lines[0].substr(0, lines[0].find("DataType"));
    EXPECT_EQ(lines[1], header + "DataType=CompanyPerfData, S_1=0, S_2=0.25, running=0, ");
    EXPECT_TRUE(log.Has("text=100%s%n, "));
    EXPECT_THAT(Send().back(), testing::EndsWith("DataType=CompanyPerfData, "));
}

TEST_F(Performance, LongLinesAreSplitAndLoseNothing) {
    SetInStatusFile("1");
    const std::string value(90, '-');
    for (std::int32_t i = 0; i < 50; ++i) Monitor::AddData("figure" + std::to_string(i), value);
    const std::vector<std::string> lines = Send();
    EXPECT_THAT(lines, Each(testing::StartsWith(lines.at(0).substr(0, lines.at(0).find("DataType")))));
    EXPECT_THAT(lines, Each(testing::SizeIs(testing::Lt(1900 + sizeof "Event=PayrollPerformance,"))));
    for (std::int32_t i = 0; i < 50; ++i)
        EXPECT_THAT(lines, testing::Contains(HasSubstr(" figure" + std::to_string(i) + "=" + value + ", ")).Times(1));
}

TEST_F(Performance, WhatWasNotSentDoesNotReachLaterLines) {
    SetInStatusFile("1");
    const std::function<void()> endings[] = {
        [] {
            RefuseGuids(true);
            EXPECT_FALSE(Monitor::SendPerformanceData());
            RefuseGuids(false);
        },
        host::CompanyIsOpen,
        host::CloseCompany,
    };
    for (const auto& end : endings) {
        Monitor::AddData("stale", 1);
        end();
        EXPECT_THAT(Send(), testing::AllOf(Not(IsEmpty()), Each(Not(HasSubstr("stale")))));
    }
}

TEST_F(Performance, TheStatusFileOverridesTheTrackingSwitch) {
    WriteFile("VXData.ini", "[PayrollTracking]\nEnablePayrollTracking=1\n");
    EXPECT_TRUE(PayrollTracking::IsPayrollTrackingEnabled());
    WriteFile("Components/Payroll/PAYSTAT.DAT", "[PayrollTracking]\nEnablePayrollTracking=0\n");
    EXPECT_FALSE(PayrollTracking::IsPayrollTrackingEnabled());
}

} // namespace
