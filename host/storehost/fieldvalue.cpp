#include "host/storehost/fieldvalue.h"

#include <algorithm>
#include <cstring>

namespace {
// Members are copied bytewise, since enumerations and dates have the size of an integer but not its type.
template <class T>
std::int64_t GetInteger(const void* member) {
    T value;
    std::memcpy(&value, member, sizeof value);
    return static_cast<std::int64_t>(value);
}

bool SameList(const Field& field, const void* a, const void* b) {
    const ListShape& list = *field.list;
    const std::size_t count = list.count(a);
    if (count != list.count(b)) return false;
    for (std::size_t i = 0; i < count; ++i) {
        for (const Field& member : list.fields) {
            if (!SameMember(member, list.at(a, i), list.at(b, i))) return false;
        }
    }
    return true;
}

void CopyList(const Field& field, const void* from, void* to) {
    const ListShape& list = *field.list;
    list.clear(to);
    for (std::size_t i = 0; i < list.count(from); ++i) {
        void* element = list.append(to);
        for (const Field& member : list.fields) CopyMember(member, list.at(from, i), element);
    }
}
} // namespace

std::int64_t IntegerAt(const void* record, const Field& field) {
    const void* member = MemberAt(record, field);
    switch (field.kind) {
    case FieldKind::Int8: return GetInteger<std::int8_t>(member);
    case FieldKind::UInt8: return GetInteger<std::uint8_t>(member);
    case FieldKind::Int16: return GetInteger<std::int16_t>(member);
    case FieldKind::UInt16: return GetInteger<std::uint16_t>(member);
    case FieldKind::Int32: return GetInteger<std::int32_t>(member);
    case FieldKind::UInt32: return GetInteger<std::uint32_t>(member);
    default: return GetInteger<std::int64_t>(member);
    }
}

bool SameMember(const Field& field, const void* a, const void* b) {
    switch (field.kind) {
    case FieldKind::Text: return MemberAs<std::string>(a, field) == MemberAs<std::string>(b, field);
    case FieldKind::Money: {
        const auto& x = MemberAs<BalType>(a, field);
        const auto& y = MemberAs<BalType>(b, field);
        return x.flags == y.flags && x.value == y.value;
    }
    case FieldKind::Time: return MemberAs<TimeType>(a, field) == MemberAs<TimeType>(b, field);
    case FieldKind::List: return SameList(field, MemberAt(a, field), MemberAt(b, field));
    default: return std::memcmp(MemberAt(a, field), MemberAt(b, field), field.size) == 0;
    }
}

void CopyMember(const Field& field, const void* from, void* to) {
    switch (field.kind) {
    case FieldKind::Text: MemberAs<std::string>(to, field) = MemberAs<std::string>(from, field); break;
    case FieldKind::Money: MemberAs<BalType>(to, field) = MemberAs<BalType>(from, field); break;
    case FieldKind::Time: MemberAs<TimeType>(to, field) = MemberAs<TimeType>(from, field); break;
    case FieldKind::List: CopyList(field, MemberAt(from, field), MemberAt(to, field)); break;
    default: std::memcpy(MemberAt(to, field), MemberAt(from, field), field.size);
    }
}

void MoveMember(const Field& field, void* from, void* to) {
    switch (field.kind) {
    case FieldKind::Text: MemberAs<std::string>(to, field).swap(MemberAs<std::string>(from, field)); break;
    case FieldKind::List: field.list->swap(MemberAt(to, field), MemberAt(from, field)); break;
    default: CopyMember(field, from, to);
    }
}

namespace {
void PutNumber(std::string& out, std::uint64_t value) {
    for (; value >= 0x80; value >>= 7) out += static_cast<char>(value | 0x80);
    out += static_cast<char>(value);
}

// The sign goes to the lowest bit, so that small negative numbers stay short.
void PutSigned(std::string& out, std::int64_t value) {
    PutNumber(out, (static_cast<std::uint64_t>(value) << 1) ^ static_cast<std::uint64_t>(value >> 63));
}

void PutText(std::string& out, std::string_view text) {
    PutNumber(out, text.size());
    out += text;
}

// Reads what the Put functions wrote. After malformed input, `valid` is false and the results are meaningless.
class Unpacker {
public:
    explicit Unpacker(std::string_view bytes) : m_bytes(bytes) {}

    std::uint64_t Number() {
        std::uint64_t value = 0;
        for (int shift = 0; shift < 64; shift += 7) {
            if (m_bytes.empty()) break;
            const auto byte = static_cast<unsigned char>(m_bytes.front());
            m_bytes.remove_prefix(1);
            value |= static_cast<std::uint64_t>(byte & 0x7F) << shift;
            if (byte < 0x80) return value;
        }
        valid = false;
        return 0;
    }
    std::int64_t Signed() {
        const std::uint64_t value = Number();
        return static_cast<std::int64_t>((value >> 1) ^ (0 - (value & 1)));
    }
    std::string_view Text() {
        const std::uint64_t size = Number();
        if (size > m_bytes.size()) valid = false;
        if (!valid) return {};
        const std::string_view text = m_bytes.substr(0, size);
        m_bytes.remove_prefix(size);
        return text;
    }
    std::size_t Left() const { return m_bytes.size(); }

    bool valid = true;

private:
    std::string_view m_bytes;
};

std::string PackElements(const Field& field, const void* list);
bool UnpackElements(const Field& field, std::string_view bytes, void* list);

void PackMember(std::string& out, const Field& field, const void* record) {
    switch (field.kind) {
    case FieldKind::Text: PutText(out, MemberAs<std::string>(record, field)); break;
    case FieldKind::Money:
        PutNumber(out, MemberAs<BalType>(record, field).flags);
        PutSigned(out, MemberAs<BalType>(record, field).value);
        break;
    case FieldKind::Time:
        PutNumber(out, MemberAs<TimeType>(record, field).flag);
        PutSigned(out, MemberAs<TimeType>(record, field).seconds);
        break;
    case FieldKind::Bytes: PutText(out, {static_cast<const char*>(MemberAt(record, field)), field.size}); break;
    case FieldKind::List: PutText(out, PackElements(field, MemberAt(record, field))); break;
    default: PutSigned(out, IntegerAt(record, field));
    }
}

void UnpackMember(Unpacker& in, const Field& field, void* record) {
    switch (field.kind) {
    case FieldKind::Text: MemberAs<std::string>(record, field) = in.Text(); break;
    case FieldKind::Money: {
        const auto flags = static_cast<std::uint8_t>(in.Number());
        MemberAs<BalType>(record, field) = {flags, in.Signed()};
        break;
    }
    case FieldKind::Time: {
        const auto flag = static_cast<std::uint8_t>(in.Number());
        MemberAs<TimeType>(record, field) = {static_cast<std::int32_t>(in.Signed()), flag};
        break;
    }
    case FieldKind::Bytes: {
        const std::string_view bytes = in.Text();
        std::copy_n(bytes.begin(), std::min<std::size_t>(bytes.size(), field.size),
                    static_cast<char*>(MemberAt(record, field)));
        break;
    }
    case FieldKind::List:
        if (!UnpackElements(field, in.Text(), MemberAt(record, field))) in.valid = false;
        break;
    default:
        if (!SetIntegerAt(record, field, in.Signed())) in.valid = false;
    }
}

std::string PackElements(const Field& field, const void* list) {
    const std::size_t count = field.list->count(list);
    std::string bytes;
    if (count == 0) return bytes;
    PutNumber(bytes, count);
    std::string element;
    for (std::size_t i = 0; i < count; ++i) {
        element.clear();
        for (const Field& member : field.list->fields) PackMember(element, member, field.list->at(list, i));
        PutText(bytes, element);
    }
    return bytes;
}

bool UnpackElements(const Field& field, std::string_view bytes, void* list) {
    field.list->clear(list);
    if (bytes.empty()) return true;
    Unpacker in(bytes);
    const std::uint64_t count = in.Number();
    if (count > in.Left()) in.valid = false; // each element takes at least one byte
    for (std::uint64_t i = 0; i < count && in.valid; ++i) {
        Unpacker element(in.Text());
        void* record = field.list->append(list);
        for (const Field& member : field.list->fields) {
            if (element.Left() == 0) break; // written before the member was added
            UnpackMember(element, member, record);
        }
        if (!element.valid) in.valid = false;
    }
    if (!in.valid) field.list->clear(list);
    return in.valid;
}
} // namespace

std::string PackList(const Field& field, const void* record) { return PackElements(field, MemberAt(record, field)); }

bool UnpackList(const Field& field, std::string_view bytes, void* record) {
    return UnpackElements(field, bytes, MemberAt(record, field));
}
