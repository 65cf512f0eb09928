#pragma once
// What the signed-in user may do, by feature and action numbers. All is granted and approved unless it was refused.
#include "host/corekit/status.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

// Program features, named after what the library checks them for. The action numbers are the host's own and have no
// names.
namespace ProgramFeature {
enum : std::int32_t {
    VendorPayments = 16,
    PayrollSetup = 31,
    Reminders = 33,
    Employees = 37,
    Payroll = 41,
    ServiceSignUp = 75,
};
} // namespace ProgramFeature

// `showReason` is set if the user requested the action and may be shown why it is refused.
bool FeaturePermissionAvailable(std::int32_t feature, std::int32_t action, bool showReason);

// Asks whether a feature may be started now.
class ApproveLaunchFeature {
public:
    ApproveLaunchFeature(std::int32_t feature, std::int32_t action, bool showReason)
        : m_feature(feature), m_action(action), m_showReason(showReason) {}
    Util::Status ApproveAll() const;

private:
    std::int32_t m_feature;
    std::int32_t m_action;
    bool m_showReason;
};

// For the program and for tests.
void SetPermission(std::int32_t feature, std::int32_t action, bool granted);
void SetLaunchApproval(std::int32_t feature, bool approved);
struct PermissionCheck {
    std::int32_t feature = 0;
    std::int32_t action = 0;
    bool launch = false;
    bool showReason = false;
    bool operator==(const PermissionCheck&) const = default;
};
std::vector<PermissionCheck> PermissionChecks(); // the latest 1000
void ResetPermissions();

#pragma GCC visibility pop
