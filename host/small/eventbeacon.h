#pragma once
// The tracking library, which receives usage and diagnostic events as lines. It is created through a factory; this
// implementation records the lines.
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class EventReceiver {
public:
    virtual ~EventReceiver() = default;
    virtual bool IsTrackingOn() = 0;
    // `line` is valid only during the call
    virtual void Send(std::int32_t category, const char* line, std::int32_t) = 0;
};

class Tracking_FunctionsInterface {
public:
    virtual ~Tracking_FunctionsInterface() = default;
    virtual EventReceiver* GetEventReceiver() = 0; // null = the line is dropped
};

struct TrackingLine {
    std::int32_t category = 0; // such as payrollCategory
    std::string text;
};

class TrackingLines {
public:
    // Registers or unregisters the factory of the recording library.
    static void Register(bool on = true);
    // Passes each line to the callback instead of recording it; an empty callback restores the recording.
    static void SendTo(std::function<void(const TrackingLine&)> callback);

    static const std::vector<TrackingLine>& All();
    static void Clear();

    // For tests.
    static void SwitchTracking(bool on);      // on by default
    static void HaveReceiver(bool available); // available by default
};

#pragma GCC visibility pop
