#pragma once
// A payment that is too late to be sent, as the list of such payments shows it.
#include <cstdint>
#include <string>

struct SummaryLine {
    std::uint32_t sortDate = 0; // the day as a number
    std::string date;
    std::string name;
    std::string kind; // of payee: "Employee", "Vendor"
    std::string amount;
};
