#pragma once
// A data dictionary describes a memory image field by field, so that it can be kept in the company file without its
// gaps: the fields in dictionary order, little-endian, each list as its elements.
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)

struct VXDataDict {
    std::int64_t kind;
    std::int64_t length;
    std::int64_t offset;
};

enum DataDictKind : std::int64_t {
    dictEnd = 0,
    dictText = 1,    // length = width with the terminator
    dictInteger = 2, // 2 bytes unless length says otherwise
    dictLong = 4,
    dictDate = 10,
    dictOldAmount = 11, // amounts have 9 bytes; length 6 = the form of old files
    dictAmount = 12,
    dictEnumeration = 14,
    dictFlag = 19,
    dictByte = 20,
    dictArray = 27,        // length = number of elements; their fields follow up to dictEndOfElement
    dictEndOfElement = 31, // length = size of an element
    dictAllocator = 41,    // length = address of the next list's DataDictAllocator
    dictList = 42,         // length = offset of the int32 count, offset = that of the list pointer; fields follow
};

// Frees the old list and returns a new one of zeroed elements, null for a count below 1.
using DataDictAllocator = void* (*)(std::int32_t count, void* oldList);

// Stores only the table's address, so it can be constructed during static initialization. The number is ignored.
class DataDictInfo {
public:
    constexpr DataDictInfo(const VXDataDict* table, std::int32_t) : m_table(table) {}
    const VXDataDict* Table() const { return m_table; }

private:
    const VXDataDict* m_table;
};

// An image with its dictionary; the caller keeps both alive. Records of old files are read with `storedLayout`, whose
// fields are converted, in order, to the fields of `layout`.
class DataDictRecordBuffer {
public:
    DataDictRecordBuffer(void* image, const DataDictInfo& layout, const DataDictInfo* storedLayout = nullptr)
        : m_image(image), m_layout(&layout), m_stored(storedLayout) {}

    // Returns nullopt if the image's counts and lists do not agree.
    std::optional<std::string> Pack() const;
    // Returns false, leaving the image unchanged, if the bytes do not fit the dictionary.
    bool Unpack(std::string_view bytes) const;

private:
    void* m_image;
    const DataDictInfo* m_layout;
    const DataDictInfo* m_stored;
};

#pragma GCC visibility pop
