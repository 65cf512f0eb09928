#include "host/storehost/rows.h"

namespace {
std::vector<RowSource>& Known() {
    static auto& sources = *new std::vector<RowSource>;
    return sources;
}
} // namespace

void RowSource::Add(const TableCore& table, const std::string& alias) {
    for (const Field& field : table.Fields()) {
        const std::string name = alias + ".\"" + field.name + '"';
        if (field.query != 0) columns[field.query] = {name, field.kind};
        if (field.stateQuery != 0) {
            columns[field.stateQuery] = {alias + ".\"" + field.name + "_state\"", FieldKind::UInt8};
        }
    }
}

void RegisterRows(RowSource source) { Known().push_back(std::move(source)); }

const std::vector<RowSource>& AllRows() { return Known(); }
