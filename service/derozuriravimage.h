#pragma once
// The payroll service record as the company file keeps it: one image of fixed places with two lists, the dictionary
// by which the file stores its fields, and the transform that the stored bytes go through.
#include "host/hostbase/datadict.h"
#include "host/hostbase/dates.h"
#include "host/hostbase/rawrecord.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <new>
#include <span>
#include <utility>

// A value at a place that its type would not be aligned to.
template <class T>
class Placed {
public:
    Placed() { *this = T{}; }
    operator T() const {
        T value;
        std::memcpy(&value, m_bytes.data(), sizeof value);
        return value;
    }
    Placed& operator=(const T& value) {
        std::memcpy(m_bytes.data(), &value, sizeof value);
        return *this;
    }

private:
    std::array<std::uint8_t, sizeof(T)> m_bytes;
};

// Count and address of a list that the image owns; each copy of an image has its own.
template <class Entry>
class PlacedList {
public:
    PlacedList() = default;
    PlacedList(const PlacedList& other) {
        const std::span<const Entry> entries = other.Entries();
        if (entries.empty()) return;
        auto* list = new Entry[entries.size()];
        std::ranges::copy(entries, list);
        m_list = list;
        m_count = other.m_count;
    }
    PlacedList& operator=(PlacedList other) {
        std::swap(m_count, other.m_count);
        std::swap(m_list, other.m_list);
        return *this;
    }
    ~PlacedList() { Allocate(0, m_list); }

    std::span<Entry> Entries() { return {static_cast<Entry*>(m_list), Size()}; }
    std::span<const Entry> Entries() const { return {static_cast<const Entry*>(m_list), Size()}; }
    std::int32_t Count() const { return m_count; }

    bool Append(const Entry& entry) { // false: there was no memory, the list is as it was
        auto* longer = static_cast<Entry*>(Allocate(m_count + 1, nullptr));
        if (!longer) return false;
        *std::ranges::copy(Entries(), longer).out = entry;
        Allocate(0, m_list);
        m_list = longer;
        m_count = m_count + 1;
        return true;
    }
    void Clear() { *this = {}; }

    // As dictionaries want it: frees the old list and answers a new one of zeroed entries, null for a count below 1.
    static void* Allocate(std::int32_t count, void* old) {
        delete[] static_cast<Entry*>(old);
        return count < 1 ? nullptr : new (std::nothrow) Entry[static_cast<std::size_t>(count)]{};
    }

private:
    std::size_t Size() const { return static_cast<std::size_t>(std::max<std::int32_t>(m_count, 0)); }

    Placed<std::int32_t> m_count;
    Placed<Entry*> m_list;
};

struct FeatureEntry {
    std::array<char, 2> reserved0;
    std::array<char, 11> code;
    char reserved13;
    Placed<std::int32_t> status;
    std::array<char, 2> reserved18;
};
static_assert(sizeof(FeatureEntry) == 20);

// Reserved places are read and written back as they are.
struct ESGServiceInfoTag {
    char reserved0 = 0;
    char serviceKey[20] = {}; // upper case; its first character tells the service type
    char reserved21 = 0;
    Placed<std::int16_t> reserved22;
    char reserved24[5056] = {};
    Placed<DateType32> cardExpireDate;
    Placed<DateType32> formerNextBillDate; // counts while there is no newer one
    char wendraUserId[32] = {};
    char reserved5120[20] = {};
    char deliverKey[15] = {};
    std::uint8_t allowManualCalc = 0;
    char reserved5156[2] = {};
    Placed<DateType32> lastRemindDate;
    char reserved5162[178] = {};
    Placed<DateType32> usageDataActivationDate;
    char reserved5344[9] = {' '}; // amounts into which nothing was entered
    char reserved5353[9] = {' '};
    char reserved5362[68] = {};
    Placed<std::int32_t> agreementSubType;
    PlacedList<FeatureEntry> features;
    std::uint8_t featureUsage[10] = {}; // a bit for each feature that has ever been available
    Placed<DateType32> serviceEndDate;
    Placed<DateType32> nextBillDate;
    char reserved5464[18] = {};
    Placed<std::int32_t> paymentMethod;
    char cardNumber[17] = {};
    char reserved5503 = 0;
    Placed<std::int32_t> responseStatusTime;
    Placed<std::int32_t> responseStatus;
    PlacedList<Placed<DateType32>> surcharges;
};
static_assert(sizeof(ESGServiceInfoTag) == 5524);

const DataDictInfo& ServiceRecordDictionary();

// The stored bytes are no plain text. Doing it twice gives the bytes back.
class ESGServiceCallback : public DBCallback {
public:
    bool OnRead(std::uint8_t* bytes, std::uint32_t length) override;
    bool OnWrite(std::uint8_t* bytes, std::uint32_t length) override { return OnRead(bytes, length); }
};
