#pragma once
// The service subscriptions of the example companies.

#include <cstdint>

namespace example {

// Gives the open company what it has subscribed to; needs the payroll library. The bakery is paid by direct deposit and
// leaves its taxes to the service since the day after its last old payroll, so only the newest one waits to be sent.
// The garage uploads its payroll to the cloud.
void GiveServices();

// An example company as the provider knows it from its sign-up.
struct Subscription {
    const char* key; // its first character is the service type
    const char* userId;
    std::int32_t subtype;
    bool fullService; // direct deposit and the tax service are active
};

inline constexpr Subscription bakerySubscription{"4MILL-7781-20", "100200301", 3, true};
inline constexpr Subscription garageSubscription{"4LANE-1190-08", "100200302", 1, false};
inline constexpr Subscription subscriptions[] = {bakerySubscription, garageSubscription};

} // namespace example
