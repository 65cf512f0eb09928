#pragma once
// Marks employees to be sent, a batch at a time in ascending record number. A company preference holds the progress:
// empty at first, then the record number of the last employee that was marked, and `noEmployeeLeft` when all are.
#include "host/corekit/status.h"

#include <cstdint>
#include <limits>
#include <string>
#include <vector>

inline constexpr std::uint32_t noEmployeeLeft = std::numeric_limits<std::uint32_t>::max();

// The unsigned number at the beginning of a text. Both throw a standard exception if there is none or it does not fit.
std::uint32_t LeadingNumber(const std::string& text);
std::uint32_t EmployeeProgress(const char* preference); // 0 while it is empty

class EmployeeBatch {
public:
    struct Selection {
        bool inactive = false;
        bool withBirthDate = false; // only employees who have one
        std::uint32_t after = 0;    // record number
    };

    EmployeeBatch(const char* preference, std::uint32_t size) : m_preference(preference), m_size(size) {}

    Util::Status Fetch(const Selection& selection);
    std::size_t Fetched() const { return m_employeeRecNums.size(); }

    // Marks the fetched employees, up to the first that cannot be locked or written, and stores the progress. Returns
    // how many were marked. Does nothing unless Fetch has succeeded.
    std::uint32_t Mark();

private:
    const char* m_preference;
    std::uint32_t m_size;
    bool m_fetched = false;
    std::vector<std::int32_t> m_employeeRecNums;
};
