#pragma once
// The stored form of the amounts that the user has entered for the earlier quarters of a year.
#include "host/corekit/baltype.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

struct BalancingRecord {
    static constexpr std::int32_t file = 6;
    static constexpr std::uint32_t number = 74;

    static constexpr std::uint32_t endOfEntries = 0;     // in place of a payroll item
    static constexpr std::uint32_t company = 0xFFFFFFFF; // the same, for the federal amounts

    struct Entry {
        std::int16_t quarter = 0;
        std::uint32_t item = endOfEntries;
        std::int16_t line = 0;
        BalType amount;
    };

    // Old entries have no padding after the quarter. A record that was converted before is also read with `Old`.
    enum class Layout : std::uint8_t { Current, Old };

    // Takes as many entries as the count names and the bytes hold, whatever their values.
    static BalancingRecord Decode(std::span<const std::uint8_t> bytes, Layout layout);
    std::vector<std::uint8_t> Encode() const;

    // Returns a record without entries if none is stored, and nullopt if the read fails.
    static std::optional<BalancingRecord> Read(Layout layout = Layout::Current);
    bool Write() const;

    std::int16_t year = 0;
    std::vector<Entry> entries; // with the one that ends them
};
