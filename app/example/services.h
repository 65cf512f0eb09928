#pragma once
// The service subscriptions of the example companies.

#include <cstdint>

namespace example {

// Gives the open company what it has subscribed to; needs the payroll library. The bakery is paid by direct deposit and
// leaves its taxes to the service since the day after its last old payroll, so only the newest one waits to be sent.
// The garage uploads its payroll to the cloud. The bookshop has reported its usage for 30 days, and has a realm, so it
// takes part in the sync without direct deposit. The florist has no service yet. The cafe has a plan that
// includes the tax service, but has not signed up.
void GiveServices();
// Gives the florist direct deposit under the garage's subscription, with or without uploads to the cloud.
void GiveDirectDeposit(bool withCloud);
// Gives the bookshop e-file and e-pay, with its rules and form templates. Leaves other companies as they are.
void GiveEFiling();

// The federal employer IDs.
inline constexpr char bakeryEin[] = "13-4567809";
inline constexpr char garageEin[] = "13-7654302";
inline constexpr char bookshopEin[] = "13-2345671";
inline constexpr char cafeEin[] = "13-4561237";

// An example company as the provider knows it from its sign-up.
struct Subscription {
    const char* key; // its first character is the service type
    const char* userId;
    const char* employerId;
    std::int32_t subtype;
    bool fullService; // direct deposit, also for vendors, and the tax service are active
    const char* realm = "";
    bool eFile = false; // it pays taxes and files forms electronically
};

inline constexpr Subscription bakerySubscription{"4MILL-7781-20", "100200301", bakeryEin, 3, true};
inline constexpr Subscription garageSubscription{"4LANE-1190-08", "100200302", garageEin, 1, false};
inline constexpr Subscription bookshopSubscription{
    "4LAMP-5264-13", "100200303", bookshopEin, 2, false, "9130350004", true};
inline constexpr Subscription cafeSubscription{"4BEAN-3308-41", "", cafeEin, 3, false};
// Those that have an account at the service.
inline constexpr Subscription subscriptions[] = {bakerySubscription, garageSubscription, bookshopSubscription};

} // namespace example
