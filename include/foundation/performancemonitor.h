#pragma once
// Collects timings of named steps and named figures during an exchange, for one line at its end.
#include <cstdint>
#include <string>

enum TrackingResponse : std::int32_t {
    FigureRecorded = 0,
    FigureAlreadyThere = 1,
    TimingStarted = 2,
    TimingStopped = 3,
    TrackingIsOff = 4,
};

class PerformanceDataMonitor {
public:
    // The first call with a name starts a timing, the next one stops it.
    static TrackingResponse AddPerformanceData(const std::string& /*name*/) { return TrackingIsOff; }
    static TrackingResponse AddData(const std::string& /*name*/, const std::string& /*text*/) { return TrackingIsOff; }
    static TrackingResponse AddData(const std::string& /*name*/, double /*number*/) { return TrackingIsOff; }
    static bool SendPerformanceData() { return false; }
};

// Times a step for a scope.
class StepTiming {
public:
    explicit StepTiming(const char* step) : m_step(step) { PerformanceDataMonitor::AddPerformanceData(m_step); }
    ~StepTiming() { PerformanceDataMonitor::AddPerformanceData(m_step); }
    StepTiming(const StepTiming&) = delete;
    StepTiming& operator=(const StepTiming&) = delete;

private:
    const char* m_step;
};

class PayrollTracking {
public:
    static bool IsPayrollTrackingEnabled() { return false; }
};
