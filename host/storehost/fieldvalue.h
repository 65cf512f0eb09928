#pragma once
// One member of a record, found through its field: comparing, copying, and the text form of a list column.
#include "host/storehost/recordtable.h"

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

// Whole numbers of every width.
std::int64_t IntegerAt(const void* record, const Field& field);
// False when the number does not fit the member: the file holds something that was never stored there.
bool SetIntegerAt(void* record, const Field& field, std::int64_t value);

bool SameMember(const Field& field, const void* a, const void* b);
void CopyMember(const Field& field, const void* from, void* to);
// Leaves something else in `from`; texts and lists change hands without a copy.
void MoveMember(const Field& field, void* from, void* to);

// A list as one value: the number of elements, then each with its length and its fields in order. Numbers take as
// many bytes as they need; later versions may append fields. An empty list is "".
std::string PackList(const Field& field, const void* record);
// False for bytes that are no such list; the list is then empty.
bool UnpackList(const Field& field, std::string_view bytes, void* record);
