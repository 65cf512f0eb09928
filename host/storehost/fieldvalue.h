#pragma once
// Access to a record's member through its Field: comparing, copying, and serializing a list column.
#include "host/storehost/recordtable.h"

#include <cstring>
#include <string>
#include <string_view>

inline const void* MemberAt(const void* record, const Field& field) {
    return static_cast<const char*>(record) + field.offset;
}
inline void* MemberAt(void* record, const Field& field) { return static_cast<char*>(record) + field.offset; }
template <class T>
const T& MemberAs(const void* record, const Field& field) {
    return *static_cast<const T*>(MemberAt(record, field));
}
template <class T>
T& MemberAs(void* record, const Field& field) {
    return *static_cast<T*>(MemberAt(record, field));
}

// Reads an integer member of any width.
std::int64_t IntegerAt(const void* record, const Field& field);

template <class T>
bool SetInteger(void* member, std::int64_t value) {
    const T narrow = static_cast<T>(value);
    std::memcpy(member, &narrow, sizeof narrow);
    return static_cast<std::int64_t>(narrow) == value;
}

// Returns false if the number does not fit the member, which means that the file is damaged. It is inline because it
// runs for most columns of every row that is read.
inline bool SetIntegerAt(void* record, const Field& field, std::int64_t value) {
    void* member = MemberAt(record, field);
    if (field.isFlag) return SetInteger<std::uint8_t>(member, value != 0) && (value == 0 || value == 1);
    switch (field.kind) {
    case FieldKind::Int8: return SetInteger<std::int8_t>(member, value);
    case FieldKind::UInt8: return SetInteger<std::uint8_t>(member, value);
    case FieldKind::Int16: return SetInteger<std::int16_t>(member, value);
    case FieldKind::UInt16: return SetInteger<std::uint16_t>(member, value);
    case FieldKind::Int32: return SetInteger<std::int32_t>(member, value);
    case FieldKind::UInt32: return SetInteger<std::uint32_t>(member, value);
    default: return SetInteger<std::int64_t>(member, value);
    }
}

bool SameMember(const Field& field, const void* a, const void* b);
void CopyMember(const Field& field, const void* from, void* to);
// Moves texts and lists without copying them; the value left in `from` is unspecified.
void MoveMember(const Field& field, void* from, void* to);

// Serializes a list: the number of elements, then each element with its length and its fields in order. Numbers have
// variable length, and later versions may append fields. An empty list is "".
std::string PackList(const Field& field, const void* record);
// Returns false for malformed bytes; the list is then empty.
bool UnpackList(const Field& field, std::string_view bytes, void* record);
