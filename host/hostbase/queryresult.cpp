#include "host/hostbase/queryresult.h"

#include "host/storehost/statement.h"

#include <cstring>

namespace {

std::uint8_t WidthOf(FieldKind kind) {
    switch (kind) {
    case FieldKind::Int8:
    case FieldKind::UInt8: return 1;
    case FieldKind::Int16:
    case FieldKind::UInt16: return 2;
    case FieldKind::Int32:
    case FieldKind::UInt32:
    case FieldKind::Time: return 4;
    default: return 8;
    }
}

template <class T>
std::int64_t Read(const char* at) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return static_cast<std::int64_t>(value);
}

} // namespace

QueryColumnData::QueryColumnData(FieldKind kind) : m_kind(kind), m_width(WidthOf(kind)) {}

void QueryColumnData::Append(const Statement& row, int column) {
    if (m_kind == FieldKind::Text) {
        m_texts += row.Text(column);
        if (row.IsNull(column)) m_missing.resize(m_count + 1), m_missing[m_count] = true;
        return AppendNumber(static_cast<std::int64_t>(m_texts.size()));
    }
    const std::int64_t value = row.Int(column);
    if (value == 0 && row.IsNull(column)) m_missing.resize(m_count + 1), m_missing[m_count] = true;
    AppendNumber(value);
}

void QueryColumnData::AppendNumber(std::int64_t value) {
    const std::size_t place = m_count++ % blockRows;
    if (place == 0) m_blocks.push_back(std::make_unique_for_overwrite<char[]>(blockRows * m_width));
    char* at = m_blocks.back().get() + place * m_width;
    switch (m_width) { // little-endian: the low bytes come first
    case 1: std::memcpy(at, &value, 1); break;
    case 2: std::memcpy(at, &value, 2); break;
    case 4: std::memcpy(at, &value, 4); break;
    default: std::memcpy(at, &value, 8);
    }
}

std::int64_t QueryColumnData::Number(std::size_t row) const {
    const char* at = m_blocks[row / blockRows].get() + row % blockRows * m_width;
    switch (m_kind) {
    case FieldKind::Int8: return Read<std::int8_t>(at);
    case FieldKind::UInt8: return Read<std::uint8_t>(at);
    case FieldKind::Int16: return Read<std::int16_t>(at);
    case FieldKind::UInt16: return Read<std::uint16_t>(at);
    case FieldKind::UInt32: return Read<std::uint32_t>(at);
    case FieldKind::Int32:
    case FieldKind::Time: return Read<std::int32_t>(at);
    default: return Read<std::int64_t>(at);
    }
}

std::string_view QueryColumnData::Text(std::size_t row) const {
    const std::size_t from = row ? static_cast<std::size_t>(Number(row - 1)) : 0;
    return std::string_view(m_texts).substr(from, static_cast<std::size_t>(Number(row)) - from);
}
