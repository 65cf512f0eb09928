#include "host/storehost/rowcolumns.h"

#include "host/storehost/fieldvalue.h"

#include <algorithm>
#include <cstring>
#include <exception>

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

// The columns of the row on which a statement is positioned.
struct ResultRow {
    sqlite3_stmt* statement;

    bool IsNull(int column) const { return sqlite3_column_type(statement, column) == SQLITE_NULL; }
    std::int64_t Int(int column) const { return sqlite3_column_int64(statement, column); }
    const void* Data(int column) const { return sqlite3_column_blob(statement, column); }
    int Size(int column) const { return sqlite3_column_bytes(statement, column); }
};

// The columns of a row as the arguments of an SQL function.
struct ArgumentRow {
    sqlite3_value** values;

    bool IsNull(int column) const { return sqlite3_value_type(values[column]) == SQLITE_NULL; }
    std::int64_t Int(int column) const { return sqlite3_value_int64(values[column]); }
    const void* Data(int column) const { return sqlite3_value_blob(values[column]); }
    int Size(int column) const { return sqlite3_value_bytes(values[column]); }
};

template <class Row>
std::string_view BytesOf(Row row, int column) {
    const void* bytes = row.Data(column);
    if (!bytes) return {};
    return {static_cast<const char*>(bytes), static_cast<std::size_t>(row.Size(column))};
}

// Most texts are empty, and clearing a string costs much less than assigning to it.
void SetText(std::string& text, std::string_view bytes) {
    if (bytes.empty()) text.clear();
    else text = bytes;
}

void SetBytes(void* record, const Field& field, std::string_view bytes) {
    auto* member = static_cast<char*>(MemberAt(record, field));
    std::memset(member, 0, field.size);
    std::copy_n(bytes.begin(), std::min<std::size_t>(bytes.size(), field.size), member);
}

// Returns false for a value that this program cannot have stored.
template <class Row>
bool ReadMember(Row row, int& column, const Field& field, void* record) {
    const int at = column++;
    switch (field.kind) {
    case FieldKind::Text: SetText(MemberAs<std::string>(record, field), BytesOf(row, at)); return true;
    case FieldKind::Money:
        MemberAs<BalType>(record, field) = {static_cast<std::uint8_t>(row.Int(column++)), row.Int(at)};
        return true;
    case FieldKind::Time: {
        const auto seconds = static_cast<std::int32_t>(row.Int(at));
        MemberAs<TimeType>(record, field) = {seconds, static_cast<std::uint8_t>(seconds == 0 && row.IsNull(at))};
        return true;
    }
    case FieldKind::Bytes: SetBytes(record, field, BytesOf(row, at)); return true;
    case FieldKind::List: return UnpackList(field, BytesOf(row, at), record);
    default: return SetIntegerAt(record, field, row.Int(at));
    }
}

template <class Row>
void ReadMembers(Row row, const TableCore& table, std::uint32_t number, void* into) {
    int column = 1;
    for (const Field& field : table.Fields()) {
        if (!ReadMember(row, column, field, into)) throw DamagedRecord(table.Name(), number);
    }
}

struct RowReceiver {
    static constexpr const char* pointerType = "RowReceiver";

    const TableCore& table;
    const std::function<void*(std::uint32_t)>& placeOf;
    std::size_t rows = 0;
    std::exception_ptr failure = nullptr; // an exception must not pass through SQLite
};

// The SQL function read_row(receiver, rec, columns...).
void ReadRow(sqlite3_context*, int count, sqlite3_value** values) {
    void* const pointer = count > 0 ? sqlite3_value_pointer(values[0], RowReceiver::pointerType) : nullptr;
    if (!pointer) return;
    auto& receiver = *static_cast<RowReceiver*>(pointer);
    ++receiver.rows;
    try {
        const ArgumentRow row{values + 1};
        const auto number = static_cast<std::uint32_t>(row.Int(0));
        receiver.table.ThrowIfReadIsRefused(number);
        ReadMembers(row, receiver.table, number, receiver.placeOf(number));
    } catch (...) {
        receiver.failure = std::current_exception();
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
    ReadMembers(ResultRow{statement}, table, number, into);
}

void AddRowFunction(Database& database) {
    constexpr int anyArguments = -1;
    const int result = sqlite3_create_function(
        database.handle, "read_row", anyArguments, SQLITE_UTF8 | SQLITE_DIRECTONLY, nullptr, ReadRow, nullptr, nullptr);
    if (result != SQLITE_OK) throw ErrorOf(database.handle, result);
}

void ReadRecords(Database& database, const TableCore& table, std::string_view select, std::int64_t value,
                 const std::function<void*(std::uint32_t)>& placeOf) {
    const std::size_t columns = select.find(' '), from = select.find(" FROM ");
    std::string sql = "SELECT read_row(?,";
    sql.append(select.substr(columns, from - columns)).append(")").append(select.substr(from));
    RowReceiver receiver{table, placeOf};
    Call call(database, sql);
    sqlite3_bind_pointer(call.Handle(), 1, &receiver, RowReceiver::pointerType, nullptr);
    call.Number(2, value);
    for (std::size_t rows = 1; call.Step(); ++rows) {
        if (receiver.failure) std::rethrow_exception(receiver.failure);
        // To sort, SQLite first calls the function for all rows, in another order.
        if (receiver.rows != rows) throw ErrorOf(nullptr, SQLITE_CORRUPT_INDEX);
    }
}
