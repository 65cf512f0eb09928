#pragma once
// The storage format of the service record: an image with fixed offsets and two lists, the dictionary that describes
// its stored fields, and the transform that is applied to the stored bytes.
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

inline constexpr std::int32_t serviceRecordTable = 48;

// A value at an offset that is not aligned for its type.
template <class T>
class Unaligned {
public:
    Unaligned() { *this = T{}; }
    operator T() const {
        T value;
        std::memcpy(&value, m_bytes.data(), sizeof value);
        return value;
    }
    Unaligned& operator=(const T& value) {
        std::memcpy(m_bytes.data(), &value, sizeof value);
        return *this;
    }

private:
    std::array<std::uint8_t, sizeof(T)> m_bytes;
};

// Count and address of a list that the image owns; each copy of an image has its own.
template <class Entry>
class UnalignedList {
public:
    UnalignedList() = default;
    UnalignedList(const UnalignedList& other) {
        const std::span<const Entry> entries = other.Entries();
        if (entries.empty()) return;
        auto* list = new Entry[entries.size()];
        std::ranges::copy(entries, list);
        m_list = list;
        m_count = other.m_count;
    }
    UnalignedList& operator=(UnalignedList other) {
        std::swap(m_count, other.m_count);
        std::swap(m_list, other.m_list);
        return *this;
    }
    ~UnalignedList() { Allocate(0, m_list); }

    std::span<Entry> Entries() { return {static_cast<Entry*>(m_list), Size()}; }
    std::span<const Entry> Entries() const { return {static_cast<const Entry*>(m_list), Size()}; }
    std::int32_t Count() const { return m_count; }

    bool Append(const Entry& entry) { // returns false and changes nothing if out of memory
        auto* longer = static_cast<Entry*>(Allocate(m_count + 1, nullptr));
        if (!longer) return false;
        *std::ranges::copy(Entries(), longer).out = entry;
        Allocate(0, m_list);
        m_list = longer;
        m_count = m_count + 1;
        return true;
    }
    void Clear() { *this = {}; }

    // The dictionary's allocator: frees the old list and returns a new one of zeroed entries, or null if count < 1.
    static void* Allocate(std::int32_t count, void* old) {
        delete[] static_cast<Entry*>(old);
        return count < 1 ? nullptr : new (std::nothrow) Entry[static_cast<std::size_t>(count)]{};
    }

private:
    std::size_t Size() const { return static_cast<std::size_t>(std::max<std::int32_t>(m_count, 0)); }

    Unaligned<std::int32_t> m_count;
    Unaligned<Entry*> m_list;
};

struct FeatureEntry {
    std::array<char, 2> reserved0;
    std::array<char, 11> code;
    char reserved13;
    Unaligned<std::int32_t> status;
    std::array<char, 2> reserved18;
};
static_assert(sizeof(FeatureEntry) == 20);

// Reserved bytes are read and written back unchanged.
struct ESGServiceInfoTag {
    char reserved0 = 0;
    char serviceKey[20] = {}; // upper case; its first character gives the service type
    char reserved21 = 0;
    Unaligned<std::int16_t> reserved22;
    char reserved24[5056] = {};
    Unaligned<DateType32> cardExpireDate;
    Unaligned<DateType32> formerNextBillDate; // used while nextBillDate is not valid
    char wendraUserId[32] = {};
    char reserved5120[20] = {};
    char deliverKey[15] = {};
    std::uint8_t allowManualCalc = 0;
    char reserved5156[2] = {};
    Unaligned<DateType32> lastRemindDate;
    char reserved5162[178] = {};
    Unaligned<DateType32> usageDataActivationDate;
    char reserved5344[9] = {' '}; // two empty amounts
    char reserved5353[9] = {' '};
    char reserved5362[68] = {};
    Unaligned<std::int32_t> agreementSubType;
    UnalignedList<FeatureEntry> features;
    std::uint8_t featureUsage[10] = {}; // a bit for each feature that has ever been available
    Unaligned<DateType32> serviceEndDate;
    Unaligned<DateType32> nextBillDate;
    char reserved5464[18] = {};
    Unaligned<std::int32_t> paymentMethod;
    char cardNumber[17] = {};
    char reserved5503 = 0;
    Unaligned<std::int32_t> responseStatusTime;
    Unaligned<std::int32_t> responseStatus;
    UnalignedList<Unaligned<DateType32>> surcharges;
};
static_assert(sizeof(ESGServiceInfoTag) == 5524);

const DataDictInfo& ServiceRecordDictionary();

// Scrambles the stored bytes so that they are not plain text. The transform is its own inverse.
class ESGServiceCallback : public DBCallback {
public:
    bool OnRead(std::uint8_t* bytes, std::uint32_t length) override;
    bool OnWrite(std::uint8_t* bytes, std::uint32_t length) override { return OnRead(bytes, length); }
};
