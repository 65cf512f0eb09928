#pragma once
// The permission that direct deposit to vendors needs.
#include "host/hostshell/permissions.h"

#include <algorithm>
#include <cstdint>

// Whether the current user has all the host's actions that make up a payment to a vendor.
inline bool UserMayPayVendors() {
    constexpr std::int32_t actions[] = {1, 3, 5, 9};
    return std::ranges::all_of(actions, [](std::int32_t action) {
        return FeaturePermissionAvailable(ProgramFeature::VendorPayments, action, false);
    });
}
