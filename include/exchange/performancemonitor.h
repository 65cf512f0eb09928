#pragma once
// Collects timings of named steps and named figures during an exchange, and sends them to the tracking library at its
// end:
//
//     Event=PayrollPerformance, PerformanceTID=9F0C..., DataType=CompanyData, numberOfPendingEmployees_Ofx=12, ...
//     Event=PayrollPerformance, PerformanceTID=9F0C..., DataType=CompanyPerfData, SendPaychecktoPSP_Ofx=1.5, ...
//
// A remote switch turns the monitor on for companies with the tax service. [PayrollPerformance]
// EnablePerformanceMonitor in the payroll status file overrides that for any company. No operation throws.
#include "api.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

enum TrackingResponse : std::int32_t {
    FigureRecorded = 0,
    FigureAlreadyThere = 1, // the first value stays
    TimingStarted = 2,
    TimingStopped = 3,
    TrackingIsOff = 4, // or an exception occurred
};

class PAYROLL_API PerformanceDataMonitor {
public:
    PerformanceDataMonitor(const PerformanceDataMonitor&) = delete;
    PerformanceDataMonitor& operator=(const PerformanceDataMonitor&) = delete;

    // The first call with a name starts a timing, the next one stops it.
    static TrackingResponse AddPerformanceData(const std::string& name);
    static TrackingResponse AddData(const std::string& name, const std::string& text);
    static TrackingResponse AddData(const std::string& name, double number);
    // Records the statistics of the company file and the computer.
    bool AddGeneralAndSystemData();
    // Sends and clears what was collected. Returns false if the monitor is off or nothing could be sent.
    static bool SendPerformanceData();
    static void ClearTrackingData();

private:
    struct Sample {
        std::int64_t start = 0; // in units of 100 ns
        std::int64_t end = 0;
        bool running = true;
    };

    PerformanceDataMonitor() = default;
    static bool CheckTrackingStatusAndInitInstance();
    static void SendDataToSplunk(const std::string& data);
    static void SendItems(const std::string& header, const std::vector<std::string>& items);
    std::vector<std::string> FigureItems() const;
    std::vector<std::string> TimingItems() const;

    static PerformanceDataMonitor* Instance; // null until the monitor is first on; never deleted
    std::map<std::string, std::string> m_figures;
    std::map<std::string, std::vector<Sample>> m_timings;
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

class PAYROLL_API PayrollTracking {
public:
    // Whether sends leave a tracking line: a remote switch, overridden by [PayrollTracking] EnablePayrollTracking in
    // the payroll status file.
    static bool IsPayrollTrackingEnabled();
};
