#include "wizards/balancingrecord.h"

#include "host/hostbase/rawrecord.h"
#include "host/storehost/failedreads.h"
#include "wizards/balancingexports.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>

namespace {

static_assert(std::endian::native == std::endian::little);

constexpr std::size_t countAt = 0, yearAt = 2, headerSize = 4;

// Offsets in an entry, which begins with its quarter.
struct EntryLayout {
    std::size_t item, line, amount, size;
};
constexpr EntryLayout currentEntry{4, 8, 10, 20}, oldEntry{2, 6, 8, 18};

template <class Number>
Number Load(const std::uint8_t* at) {
    Number number;
    std::memcpy(&number, at, sizeof number);
    return number;
}

template <class Number>
void Store(Number number, std::uint8_t* at) {
    std::memcpy(at, &number, sizeof number);
}

} // namespace

BalancingRecord BalancingRecord::Decode(std::span<const std::uint8_t> bytes, Layout layout) {
    BalancingRecord record;
    if (bytes.size() < headerSize) return record;
    const std::size_t stored = Load<std::uint16_t>(&bytes[countAt]);
    const bool isConverted = bytes.size() == headerSize + stored * currentEntry.size;
    const EntryLayout& entry = layout == Layout::Old && !isConverted ? oldEntry : currentEntry;
    record.year = Load<std::int16_t>(&bytes[yearAt]);
    const std::size_t count = std::min(stored, (bytes.size() - headerSize) / entry.size);
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint8_t* const at = &bytes[headerSize + i * entry.size];
        record.entries.push_back({Load<std::int16_t>(at), Load<std::uint32_t>(at + entry.item),
                                  Load<std::int16_t>(at + entry.line), BalLoad(at + entry.amount)});
    }
    return record;
}

std::vector<std::uint8_t> BalancingRecord::Encode() const {
    std::vector<std::uint8_t> bytes(headerSize + entries.size() * currentEntry.size);
    Store(static_cast<std::uint16_t>(entries.size()), &bytes[countAt]);
    Store(year, &bytes[yearAt]);
    std::uint8_t* at = bytes.data() + headerSize;
    for (const Entry& entry : entries) {
        Store(entry.quarter, at);
        Store(entry.item, at + currentEntry.item);
        Store(entry.line, at + currentEntry.line);
        BalStore(entry.amount, at + currentEntry.amount);
        at += currentEntry.size;
    }
    return bytes;
}

std::optional<BalancingRecord> BalancingRecord::Read(Layout layout) {
    const ReadWatch reads;
    const DBRecord stored(file, number);
    std::vector<std::uint8_t> bytes(stored.GetSize());
    const bool isRead = bytes.empty() || stored.Read(bytes.data(), static_cast<std::uint32_t>(bytes.size())) == dbFound;
    if (!isRead || reads.Failed()) return std::nullopt;
    return Decode(bytes, layout);
}

bool BalancingRecord::Write() const {
    if (entries.size() > std::numeric_limits<std::uint16_t>::max()) return false;
    const std::vector<std::uint8_t> bytes = Encode();
    return DBRecord(file, number).Write(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

bool WendraUpdateData(std::uint32_t dataVersion) {
    constexpr std::uint32_t firstWithCurrentLayout = 550;
    if (dataVersion >= firstWithCurrentLayout || !DBRecord(BalancingRecord::file, BalancingRecord::number).Exists())
        return true;
    const std::optional<BalancingRecord> record = BalancingRecord::Read(BalancingRecord::Layout::Old);
    return record && record->Write();
}
