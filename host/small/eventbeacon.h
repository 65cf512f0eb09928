#pragma once
// The tracking library: takes lines of usage and diagnostic events. It is reached through a factory; the one made
// here keeps the lines.
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class EventReceiver {
public:
    virtual ~EventReceiver() = default;
    virtual bool IsTrackingOn() = 0;
    virtual void Send(std::int32_t category, const char* line, std::int32_t) = 0; // the text lives only meanwhile
};

class Tracking_FunctionsInterface {
public:
    virtual ~Tracking_FunctionsInterface() = default;
    virtual EventReceiver* GetEventReceiver() = 0; // null = the line is dropped
};

struct TrackingLine {
    std::int32_t category = 0; // 238 payroll, 242 the identity step-up
    std::string text;
};

class TrackingLines {
public:
    // Registers the factory that makes the keeping library, or takes it away.
    static void Register(bool on = true);
    // Hands each line on instead of keeping it; empty = keeps them again.
    static void SendTo(std::function<void(const TrackingLine&)> take);

    static const std::vector<TrackingLine>& All();
    static void Clear();

    // For tests.
    static void SwitchTracking(bool on);  // on at start
    static void HaveReceiver(bool there); // there at start
};

#pragma GCC visibility pop
