#include "host/storehost/recordtable.h"

#include "host/storehost/database.h"
#include "host/storehost/fieldvalue.h"
#include "host/storehost/readahead.h"

#include <algorithm>
#include <cstring>

namespace {
// Static objects of all folders enter their tables while the process starts, and some leave after ours are gone.
std::vector<const TableCore*>& Known() {
    static auto& tables = *new std::vector<const TableCore*>;
    return tables;
}

// A statement for the time of one call. Values are bound without a copy, since the record outlives the call.
class Call {
public:
    Call(Database& database, std::string_view sql) : database_(database), statement_(database.Take(sql)) {}
    ~Call() { database_.GiveBack(statement_); }
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;

    sqlite3_stmt* Handle() const { return statement_->handle; }
    bool Step() { return database_.Step(*statement_); }
    void Number(int place, std::int64_t value) { sqlite3_bind_int64(Handle(), place, value); }

private:
    Database& database_;
    PreparedStatement* statement_;
};

StoreError DamagedRecord(const char* table, std::uint32_t record) {
    return {StoreError::Kind::Damaged, "Record " + std::to_string(record) + " of \"" + table +
                                           "\" in the company file is damaged. Restore a backup copy."};
}

StoreError RefusedRead() {
    return {StoreError::Kind::Refused, "The record cannot be read."};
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

// Binds a field's value from `place` on and answers the next free place.
int BindMember(sqlite3_stmt* statement, int place, const Field& field, const void* record) {
    int result = SQLITE_OK;
    switch (field.kind) {
    case FieldKind::Text:
        result = BindText(statement, place, field, MemberAs<std::string>(record, field));
        break;
    case FieldKind::Money: {
        const auto& amount = MemberAs<BalType>(record, field);
        result = BindInteger(statement, place, field, amount.value);
        sqlite3_bind_int(statement, ++place, amount.flags);
        break;
    }
    case FieldKind::Time: {
        const auto& time = MemberAs<TimeType>(record, field);
        result = time.HasValue() ? sqlite3_bind_int(statement, place, time.seconds) : sqlite3_bind_null(statement, place);
        break;
    }
    case FieldKind::Bytes:
        result = IsZero(field, record) ? sqlite3_bind_null(statement, place)
                                       : sqlite3_bind_blob(statement, place, MemberAt(record, field),
                                                           static_cast<int>(field.size), SQLITE_STATIC);
        break;
    case FieldKind::List:
        result = BindList(statement, place, field, record);
        break;
    default:
        result = BindInteger(statement, place, field, IntegerAt(record, field));
    }
    if (result != SQLITE_OK) throw ErrorOf(sqlite3_db_handle(statement), result);
    return place + 1;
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

// False for a value that this program never stored.
bool ReadMember(sqlite3_stmt* statement, int& column, const Field& field, void* record) {
    const int at = column++;
    switch (field.kind) {
    case FieldKind::Text:
        MemberAs<std::string>(record, field) = BytesOf(statement, at);
        return true;
    case FieldKind::Money:
        MemberAs<BalType>(record, field) = {static_cast<std::uint8_t>(sqlite3_column_int(statement, column++)),
                                            sqlite3_column_int64(statement, at)};
        return true;
    case FieldKind::Time: {
        const bool empty = sqlite3_column_type(statement, at) == SQLITE_NULL;
        MemberAs<TimeType>(record, field) = {sqlite3_column_int(statement, at), static_cast<std::uint8_t>(empty)};
        return true;
    }
    case FieldKind::Bytes:
        return ReadBytes(statement, at, field, record);
    case FieldKind::List:
        return UnpackList(field, BytesOf(statement, at), record);
    default:
        return SetIntegerAt(record, field, sqlite3_column_int64(statement, at));
    }
}

void ReadRecord(sqlite3_stmt* statement, const TableCore& table, std::uint32_t number, void* into) {
    int column = 1;
    for (const Field& field : table.Fields()) {
        if (!ReadMember(statement, column, field, into)) throw DamagedRecord(table.Name(), number);
    }
}

std::string Columns(const std::vector<Field>& fields) {
    std::string columns = "rec";
    for (const Field& field : fields) {
        columns += ", \"" + std::string(field.name) + '"';
        if (field.kind == FieldKind::Money) columns += ", \"" + std::string(field.name) + "_state\"";
    }
    return columns;
}

std::string InsertSql(const std::string& table, const std::vector<Field>& fields) {
    const std::string columns = Columns(fields);
    std::string sql = "INSERT INTO " + table + "(" + columns + ") VALUES(?";
    for (auto comma = std::count(columns.begin(), columns.end(), ','); comma > 0; --comma) sql += ", ?";
    return sql + ")";
}

bool IsRefusedHere(StoreOperation operation, const char* table, std::uint32_t record) {
    return HasRefusals() && IsRefused(operation, {.table = table, .record = record}) != 0;
}
std::string ChangedColumns(const std::vector<Field>& fields, const void* before, const void* now) {
    std::string columns;
    for (const Field& field : fields) {
        if (SameMember(field, before, now)) continue;
        columns.append(columns.empty() ? "\"" : ", \"").append(field.name).append("\" = ?");
        if (field.kind == FieldKind::Money) columns.append(", \"").append(field.name).append("_state\" = ?");
    }
    return columns;
}

// Runs a write; what goes wrong is reported, and the answer is false or 0.
template <class Work>
auto Write(const char* table, std::uint32_t record, Work work) -> decltype(work(std::declval<Database&>())) {
    Database* database = ActiveDatabase();
    if (!database || IsRefusedHere(StoreOperation::Write, table, record)) return {};
    try {
        return work(*database);
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
        return {};
    }
}

void Refill(Database& database, const TableCore& table, std::string sql, const ReadAhead& ahead, ReadAhead::Walk& walk) {
    if (!walk.where.empty()) (sql += " > ? AND (").append(walk.where).append(") ORDER BY rec LIMIT ?");
    else sql += " > ? ORDER BY rec LIMIT ?";
    const std::uint64_t version = database.SeesNewest() ? database.Version() : 0;
    const std::size_t wanted = version == 0 ? 1 : walk.wanted;
    walk.numbers.clear();
    walk.next = 0;
    walk.version = 0;
    walk.atEnd = false;
    Call call(database, sql);
    call.Number(1, walk.at);
    call.Number(2, static_cast<std::int64_t>(wanted));
    try {
        while (walk.numbers.size() < wanted) {
            walk.atEnd = !call.Step();
            if (walk.atEnd) break;
            const auto record = static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0));
            ReadRecord(call.Handle(), table, record, ahead.RecordAt(walk, walk.numbers.size()));
            walk.numbers.push_back(record);
        }
        walk.wanted = std::min(wanted * 4, ReadAhead::most);
    } catch (const StoreError&) {
        if (walk.numbers.empty()) throw;   // else the walk meets the fault when it has come there
        walk.wanted = 1;
    }
    walk.version = version;
}
} // namespace

TableCore::TableCore(const char* name, std::vector<Field> fields, std::vector<const char*> indexes, RecordRoom room)
    : name_(name), fields_(std::move(fields)), indexes_(std::move(indexes)), ahead_(std::make_unique<ReadAhead>(room)) {
    const std::string table = '"' + std::string(name) + '"';
    select_ = "SELECT " + Columns(fields_) + " FROM " + table + " WHERE rec";
    insert_ = InsertSql(table, fields_);
    Known().push_back(this);
    SchemaChanged();
    if (ActiveDatabase()) CompleteTable(*ActiveDatabase(), *this);
}

TableCore::~TableCore() {
    std::erase(Known(), this);
    SchemaChanged();
}

const std::vector<const TableCore*>& TableCore::All() {
    return Known();
}

const void* TableCore::Fetch(std::uint32_t record) const {
    Database* database = ActiveDatabase();
    if (!database) return nullptr;
    if (IsRefusedHere(StoreOperation::Read, name_, record)) throw RefusedRead();
    ReadAhead::Place& place = ahead_->PlaceOf(record);
    const std::uint64_t version = database->Version();
    if (place.record == record && place.version == version) return place.copy;
    const bool newest = database->SeesNewest();
    Call call(*database, select_ + " = ?");
    call.Number(1, record);
    if (!call.Step()) return nullptr;
    place.version = 0;   // while it is neither the old record nor the new one
    ReadRecord(call.Handle(), *this, record, place.copy);
    place.record = record;
    if (newest) place.version = version;
    return place.copy;
}

bool TableCore::Load(std::uint32_t record, void* into) const {
    const void* copy = Fetch(record);
    if (!copy) return false;
    for (const Field& field : fields_) CopyMember(field, copy, into);
    return true;
}

bool TableCore::LoadMember(std::uint32_t record, std::uint32_t offset, void* member) const {
    const void* copy = Fetch(record);
    if (!copy) return false;
    Field field = *std::find_if(fields_.begin(), fields_.end(), [&](const Field& f) { return f.offset == offset; });
    const void* from = MemberAt(copy, field);
    field.offset = 0;
    CopyMember(field, from, member);
    return true;
}

std::uint32_t TableCore::LoadNext(std::uint32_t after, void* into, const char* where) const {
    Database* database = ActiveDatabase();
    if (!database) return 0;
    ReadAhead::Walk& walk = ahead_->Find(after, where ? where : "");
    const std::uint64_t version = database->Version();
    if (walk.version != version) walk.wanted = 1;
    if (walk.version != version || (walk.next == walk.numbers.size() && !walk.atEnd)) Refill(*database, *this, select_, *ahead_, walk);
    if (walk.next == walk.numbers.size()) return 0;
    const std::uint32_t record = walk.numbers[walk.next];
    if (IsRefusedHere(StoreOperation::Read, name_, record)) throw RefusedRead();
    void* from = ahead_->RecordAt(walk, walk.next);
    for (const Field& field : fields_) MoveMember(field, from, into);
    ++walk.next;
    return walk.at = record;
}

bool TableCore::Exists(std::uint32_t record) const {
    Database* database = ActiveDatabase();
    if (!database) return false;
    Call call(*database, "SELECT 1 FROM \"" + std::string(name_) + "\" WHERE rec = ?");
    call.Number(1, record);
    return call.Step();
}

std::uint32_t TableCore::Insert(const void* from, std::uint32_t record) const {
    return Write(name_, record, [&](Database& database) {
        Call call(database, insert_);
        if (record != 0) call.Number(1, record);
        int place = 2;
        for (const Field& field : fields_) place = BindMember(call.Handle(), place, field, from);
        call.Step();
        return static_cast<std::uint32_t>(sqlite3_last_insert_rowid(database.handle));
    });
}

bool TableCore::Update(std::uint32_t record, const void* before, const void* now) const {
    return Write(name_, record, [&](Database& database) {
        const std::string columns = ChangedColumns(fields_, before, now);
        if (columns.empty()) return Exists(record);
        Call call(database, "UPDATE \"" + std::string(name_) + "\" SET " + columns + " WHERE rec = ?");
        int place = 1;
        for (const Field& field : fields_) {
            if (!SameMember(field, before, now)) place = BindMember(call.Handle(), place, field, now);
        }
        call.Number(place, record);
        call.Step();
        return sqlite3_changes(database.handle) == 1;
    });
}

bool TableCore::Delete(std::uint32_t record) const {
    return Write(name_, record, [&](Database& database) {
        Call call(database, "DELETE FROM \"" + std::string(name_) + "\" WHERE rec = ?");
        call.Number(1, record);
        call.Step();
        return sqlite3_changes(database.handle) == 1;
    });
}

std::uint32_t TableCore::Count(const char* where) const {
    Database* database = ActiveDatabase();
    if (!database) return 0;
    std::string sql = "SELECT count(*) FROM \"" + std::string(name_) + '"';
    if (where) sql.append(" WHERE ").append(where);
    Call call(*database, sql);
    return call.Step() ? static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0)) : 0;
}

std::uint32_t TableCore::Last() const {
    Database* database = ActiveDatabase();
    if (!database) return 0;
    Call call(*database, "SELECT seq FROM sqlite_sequence WHERE name = '" + std::string(name_) + "'");
    return call.Step() ? static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0)) : 0;
}

bool TableCore::Equal(const void* a, const void* b) const {
    return std::all_of(fields_.begin(), fields_.end(), [&](const Field& field) { return SameMember(field, a, b); });
}

void TableCore::Merge(const void* before, const void* mine, void* fresh) const {
    for (const Field& field : fields_) {
        if (!SameMember(field, before, mine)) CopyMember(field, mine, fresh);
    }
}
