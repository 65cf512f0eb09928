#pragma once
// The service's next IDs, as a response reports them. Each is above every ID of its kind that the service has.
#include <cstdint>
#include <optional>

class OEPayrollUpdateRs;

struct NextIds {
    std::uint32_t payCheck = 0;
    std::uint32_t payrollTx = 0;
    std::int16_t employee = 0;
    std::int16_t payrollItem = 0;

    bool operator==(const NextIds&) const = default;
};

// An ID that the response lacks has its stored value. Returns no value if an ID is too large for its counter.
std::optional<NextIds> NextIdsOf(const OEPayrollUpdateRs& response);
