#include "foundation/payrolltracking.h"

#include "foundation/trackingreceiver.h"
#include "host/corekit/factories.h"
#include "host/corekit/log.h"
#include "host/small/eventbeacon.h"
#include "host/small/statereset.h"
#include "host/windows/identifiers.h"

#include <exception>
#include <utility>

namespace {

std::string sessionId;

// The process has one session ID. If it cannot be generated it stays empty, and the next event tries again.
const std::string& SessionId() {
    if (sessionId.empty()) sessionId = NewUuidText();
    return sessionId;
}

void SendLine(std::uint32_t category, const std::string& line) {
    if (EventReceiver* receiver = GetTrackingReceiver())
        receiver->Send(static_cast<std::int32_t>(category), line.c_str(), 0);
}

// A failure is logged without the tracking line, which callers compose and which may contain private data.
template <class Send>
void SendOrDrop(Send send) noexcept {
    try {
        try {
            send();
        } catch (const std::exception& error) {
            Log::Trace("Tracking line dropped: %s", error.what());
        }
    } catch (...) {
    }
}

} // namespace

EventReceiver* GetTrackingReceiver() {
    static Util::DeferredProxy<Tracking_FunctionsInterface> tracking(
        "Tracking_FunctionsInterface", Util::trackingFactory, Util::trackingLibrary, new Util::ArgumentPacket0P<void>);
    return tracking->GetEventReceiver();
}

void SendTrackingEvent(std::uint32_t category, std::string event, std::string userAction, std::string accessPoint,
                       std::string parameters) {
    const std::pair<const char*, const std::string&> parts[] = {
        {"Event=", event}, {"UserAction=", userAction}, {"AccessPoint=", accessPoint}, {"PARAMS=", parameters}};
    std::string line;
    for (const auto& [key, text] : parts)
        if (!text.empty()) line += key + text + ",";
    SendLine(category, line + "SessionID=" + SessionId());
}

void TrackAction(std::string event, std::string userAction, std::string accessPoint, std::string parameters) noexcept {
    SendOrDrop([&] {
        SendTrackingEvent(
            payrollCategory, std::move(event), std::move(userAction), std::move(accessPoint), std::move(parameters));
    });
}

void TrackPayrollEvent(std::uint32_t category, const Util::TString& line) {
    SendOrDrop([&] { SendLine(category, line.str()); });
}

const StateReset stateReset([] { sessionId.clear(); });
