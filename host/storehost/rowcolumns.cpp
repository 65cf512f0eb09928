#include "host/storehost/rowcolumns.h"

#include "host/storehost/fieldvalue.h"

#include <algorithm>
#include <cstring>

namespace {
StoreError DamagedRecord(const char* table, std::uint32_t record) {
    return {StoreError::Kind::Damaged, "Record " + std::to_string(record) + " of \"" + table +
                                           "\" in the company file is damaged. Restore a backup copy."};
}

bool IsZero(const Field& field, const void* record) {
    const auto* bytes = static_cast<const char*>(MemberAt(record, field));
    return std::all_of(bytes, bytes + field.size, [](char byte) { return byte == 0; });
}

int BindText(sqlite3_stmt* statement, int place, const Field& field, const std::string& text) {
    if (text.empty() && field.nullWhenZero) return sqlite3_bind_null(statement, place);
    return sqlite3_bind_text64(statement, place, text.data(), text.size(), SQLITE_STATIC, SQLITE_UTF8);
}

int BindInteger(sqlite3_stmt* statement, int place, const Field& field, std::int64_t value) {
    if (value == 0 && field.nullWhenZero) return sqlite3_bind_null(statement, place);
    return sqlite3_bind_int64(statement, place, value);
}

int BindList(sqlite3_stmt* statement, int place, const Field& field, const void* record) {
    const std::string bytes = PackList(field, record);
    if (bytes.empty()) return sqlite3_bind_null(statement, place);
    return sqlite3_bind_blob64(statement, place, bytes.data(), bytes.size(), SQLITE_TRANSIENT);
}

std::string_view BytesOf(sqlite3_stmt* statement, int column) {
    const void* bytes = sqlite3_column_blob(statement, column);
    if (!bytes) return {};
    return {static_cast<const char*>(bytes), static_cast<std::size_t>(sqlite3_column_bytes(statement, column))};
}

bool ReadBytes(sqlite3_stmt* statement, int column, const Field& field, void* record) {
    const std::string_view bytes = BytesOf(statement, column);
    auto* member = static_cast<char*>(MemberAt(record, field));
    std::memset(member, 0, field.size);
    std::copy_n(bytes.begin(), std::min<std::size_t>(bytes.size(), field.size), member);
    return true;
}

// Returns false for a value that this program cannot have stored.
bool ReadMember(sqlite3_stmt* statement, int& column, const Field& field, void* record) {
    const int at = column++;
    switch (field.kind) {
    case FieldKind::Text: MemberAs<std::string>(record, field) = BytesOf(statement, at); return true;
    case FieldKind::Money:
        MemberAs<BalType>(record, field) = {
            static_cast<std::uint8_t>(sqlite3_column_int(statement, column++)), sqlite3_column_int64(statement, at)};
        return true;
    case FieldKind::Time: {
        const bool empty = sqlite3_column_type(statement, at) == SQLITE_NULL;
        MemberAs<TimeType>(record, field) = {sqlite3_column_int(statement, at), static_cast<std::uint8_t>(empty)};
        return true;
    }
    case FieldKind::Bytes: return ReadBytes(statement, at, field, record);
    case FieldKind::List: return UnpackList(field, BytesOf(statement, at), record);
    default: return SetIntegerAt(record, field, sqlite3_column_int64(statement, at));
    }
}
} // namespace

int BindMember(sqlite3_stmt* statement, int place, const Field& field, const void* record) {
    int result = SQLITE_OK;
    switch (field.kind) {
    case FieldKind::Text: result = BindText(statement, place, field, MemberAs<std::string>(record, field)); break;
    case FieldKind::Money: {
        const auto& amount = MemberAs<BalType>(record, field);
        result = BindInteger(statement, place, field, amount.value);
        sqlite3_bind_int(statement, ++place, amount.flags);
        break;
    }
    case FieldKind::Time: {
        const auto& time = MemberAs<TimeType>(record, field);
        result =
            time.HasValue() ? sqlite3_bind_int(statement, place, time.seconds) : sqlite3_bind_null(statement, place);
        break;
    }
    case FieldKind::Bytes:
        result = IsZero(field, record)
                     ? sqlite3_bind_null(statement, place)
                     : sqlite3_bind_blob(
                           statement, place, MemberAt(record, field), static_cast<int>(field.size), SQLITE_STATIC);
        break;
    case FieldKind::List: result = BindList(statement, place, field, record); break;
    default: result = BindInteger(statement, place, field, IntegerAt(record, field));
    }
    if (result != SQLITE_OK) throw ErrorOf(sqlite3_db_handle(statement), result);
    return place + 1;
}

void ReadRecord(sqlite3_stmt* statement, const TableCore& table, std::uint32_t number, void* into) {
    int column = 1;
    for (const Field& field : table.Fields()) {
        if (!ReadMember(statement, column, field, into)) throw DamagedRecord(table.Name(), number);
    }
}
