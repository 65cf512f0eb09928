/*
 * Supplies the tracking library through a registered factory. Factory creates a Functions object,
 * which hands out its own Recorder, and that passes each line to the callback or appends it to the
 * shared list. Switches, callback and list live in one State, so a change also reaches objects
 * created earlier.
 */
#include "host/small/eventbeacon.h"

#include "host/corekit/factories.h"
#include "host/small/statereset.h"

namespace {

struct State {
    std::vector<TrackingLine> lines;
    std::function<void(const TrackingLine&)> callback;
    bool on = true;
    bool available = true;
};
State& Tracking() {
    static State& state = *new State; // never destroyed: lines may be sent during exit
    return state;
}

class Recorder final : public EventReceiver {
public:
    bool IsTrackingOn() override { return Tracking().on; }
    void Send(std::int32_t category, const char* line, std::int32_t) override {
        // A null line becomes an empty text.
        TrackingLine entry{category, line ? line : ""};
        if (Tracking().callback) Tracking().callback(entry);
        else Tracking().lines.push_back(std::move(entry));
    }
};

class Functions final : public Tracking_FunctionsInterface {
public:
    EventReceiver* GetEventReceiver() override { return Tracking().available ? &m_recorder : nullptr; }

private:
    // The receiver is part of this object and must not be used after it or deleted separately.
    Recorder m_recorder;
};

class Factory final : public Util::IFactory {
public:
    // The cast comes before the conversion to void*, because the receiver can only turn the
    // pointer back into the exact type it was made from.
    void* Create(Util::ArgumentPacket*) override { return static_cast<Tracking_FunctionsInterface*>(new Functions); }
};

} // namespace

void TrackingLines::Register(bool on) {
    // Never destroyed, so the registered pointer stays valid during exit.
    static Factory& factory = *new Factory;
    Util::FactoryRegistrar::Register(Util::trackingFactory, Util::trackingLibrary, on ? &factory : nullptr);
}

void TrackingLines::SendTo(std::function<void(const TrackingLine&)> callback) {
    Tracking().callback = std::move(callback);
}

const std::vector<TrackingLine>& TrackingLines::All() { return Tracking().lines; }

void TrackingLines::Clear() { Tracking().lines.clear(); }

void TrackingLines::SwitchTracking(bool on) { Tracking().on = on; }

void TrackingLines::HaveReceiver(bool available) { Tracking().available = available; }

const StateReset stateReset([] { Tracking() = {}; });
