#pragma once
// The host's list of paychecks with check boxes, in which the user chooses what is sent to the cloud.
#include "api.h"
#include "host/corekit/status.h"

#include <cstdint>

class FOTxlTag;

namespace EmployeeManagement {

// Both operations save each checked paycheck, behind a working dialog. They stop at a paycheck that cannot be loaded.
// After any other failure they continue, and return the last one. What the service has still to pay stays marked:
// deposits that it has not acknowledged and, with the tax service, paychecks whose taxes it pays.
class PAYROLL_API UserDirectedPaycheckMarking {
public:
    UserDirectedPaycheckMarking() = delete;
    static Util::Status ProcessCheckedPaychecksForCloudUpload(FOTxlTag* list);
    static Util::Status ProcessCheckedPaychecksForUnMarking(FOTxlTag* list);
};

// The most paystubs that the host should upload at once.
class PAYROLL_API PaystubUploadThreshold {
public:
    static constexpr std::uint32_t DefaultThreshold = 2500; // replaces a limit of 0

    PaystubUploadThreshold(bool enabled, std::uint32_t limit)
        : m_enabled(enabled), m_threshold(limit == 0 ? DefaultThreshold : limit) {}
    std::uint32_t GetThreshold() const { return m_threshold; }
    bool IsThresholdExceeded(std::uint32_t count) const { return m_enabled && count > m_threshold; }

private:
    bool m_enabled;
    std::uint32_t m_threshold;
};

PAYROLL_API PaystubUploadThreshold CreatePaystubUploadThreshold(); // from the payroll status file

} // namespace EmployeeManagement
