#pragma once
// What the table procedures of the verification wizards have in common. The table's buffer is a copy of one row.
#include "host/dialogkit/table.h"
#include "host/dialogkit/wizard.h"

#include <cstdint>
#include <vector>

template <class Wizard>
Wizard& WizardOf(TableTag* table) {
    return static_cast<Wizard&>(*FormMgrGetDataHandle(TableFormMgr(table)));
}

// Handle these before WizardOf is called: the buffer is freed when its pane has already gone.
inline bool IsBufferMessage(std::int16_t message) {
    return message >= TableMessage::MakeBuffer && message <= TableMessage::FreeBuffer;
}

template <class Row>
std::int64_t HandleBuffer(std::int16_t message, void* buffer) {
    if (message == TableMessage::MakeBuffer) return reinterpret_cast<std::int64_t>(new Row);
    if (message == TableMessage::FreeBuffer) delete static_cast<Row*>(buffer);
    else *static_cast<Row*>(buffer) = Row();
    return 1;
}

// Returns null for an index outside the rows.
template <class Row>
Row* RowAt(std::vector<Row>& rows, std::int64_t index) {
    return index >= 0 && index < std::ssize(rows) ? &rows[static_cast<std::size_t>(index)] : nullptr;
}

// Counts, reads and stores rows; returns 0 for other messages.
template <class Row>
std::int64_t HandleRows(std::vector<Row>& rows, std::int16_t message, std::int64_t index, Row& buffer) {
    Row* const row = RowAt(rows, index);
    if (message == TableMessage::ReadRow) buffer = row ? *row : Row();
    if (message == TableMessage::StoreRow && row) *row = buffer;
    return message == TableMessage::RowCount ? std::ssize(rows) : 0;
}

inline std::int64_t SetColumns(TableTag* table, const std::vector<Column>& columns) {
    return TableSetOffsets(table, columns);
}
