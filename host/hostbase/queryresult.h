#pragma once
// The rows that a query returned, kept column by column in as many bytes as each value needs.
#include "host/storehost/recordtable.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Statement;

class QueryColumnData {
public:
    explicit QueryColumnData(FieldKind kind);

    FieldKind Kind() const { return m_kind; }
    void Append(const Statement& row, int column);
    void Finish() { m_texts.shrink_to_fit(); }

    bool HasValue(std::size_t row) const { return row >= m_missing.size() || !m_missing[row]; }
    std::int64_t Number(std::size_t row) const;
    std::string_view Text(std::size_t row) const;

private:
    static constexpr std::size_t blockRows = 4096;

    void AppendNumber(std::int64_t value);

    FieldKind m_kind;
    std::uint8_t m_width; // bytes of a number, or of the end of a text
    std::size_t m_count = 0;
    std::vector<std::unique_ptr<char[]>> m_blocks; // numbers, or the ends of texts
    std::string m_texts;                           // concatenated
    std::vector<bool> m_missing;                   // up to the last row without a value
};
