#pragma once
// A record kind with every sort of field.
#include "host/storehost/recordtable.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

enum class Colour : std::uint8_t { None, Red, Blue };

struct SampleEntry {
    std::int32_t item = 0;
    BalType rate;
    std::string note;
    std::vector<std::int16_t> unused;
    std::int64_t wide = 0;
};

struct SampleRecord {
    std::string name;
    std::string code;
    std::uint32_t serviceId = 0;
    std::int16_t small = 0;
    std::int64_t big = 0;
    Colour colour{};
    bool hidden = false;
    BalType amount;
    TimeType hours;
    std::array<std::uint8_t, 10> bits{};
    std::vector<SampleEntry> entries;
};

inline const RecordTable<SampleRecord>& Samples() {
    static const RecordTable<SampleRecord> table(
        "sample",
        {
            FieldOf("name", &SampleRecord::name, Col::Name),
            FieldOf("code", &SampleRecord::code).NullWhenZero(),
            FieldOf("serviceid", &SampleRecord::serviceId, Col::ServiceId).NullWhenZero(),
            FieldOf("small", &SampleRecord::small),
            FieldOf("big", &SampleRecord::big),
            FieldOf("colour", &SampleRecord::colour),
            FieldOf("hidden", &SampleRecord::hidden),
            FieldOf("amount", &SampleRecord::amount, Col::Amount).StateQuery(Col::AmountState),
            FieldOf("hours", &SampleRecord::hours),
            FieldOf("bits", &SampleRecord::bits),
            ListFieldOf("entries", &SampleRecord::entries,
                        {
                            FieldOf("item", &SampleEntry::item),
                            FieldOf("rate", &SampleEntry::rate),
                            FieldOf("note", &SampleEntry::note),
                            FieldOf("wide", &SampleEntry::wide),
                        }),
        },
        {"name", "serviceid, colour"});
    return table;
}
