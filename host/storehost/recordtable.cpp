#include "host/storehost/recordtable.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/fieldvalue.h"
#include "host/storehost/readahead.h"
#include "host/storehost/rowcolumns.h"
#include "host/storehost/schema.h"

#include <algorithm>

namespace {
// Never destroyed: static objects of all folders register their tables, and some outlive this file's statics.
std::vector<const TableCore*>& Known() {
    static auto& tables = *new std::vector<const TableCore*>;
    return tables;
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

bool IsChanged(const Field& field, const void* before, const void* now, const AssignedFields& assigned) {
    return assigned.Has(field) || !SameMember(field, before, now);
}

std::string ChangedColumns(const std::vector<Field>& fields, const void* before, const void* now,
                           const AssignedFields& assigned) {
    std::string columns;
    for (const Field& field : fields) {
        if (!IsChanged(field, before, now, assigned)) continue;
        columns.append(columns.empty() ? "\"" : ", \"").append(field.name).append("\" = ?");
        if (field.kind == FieldKind::Money) columns.append(", \"").append(field.name).append("_state\" = ?");
    }
    return columns;
}

// Runs a write. On failure it reports the error and returns false or 0.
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

} // namespace

void AssignedFields::Add(std::uint32_t offset) {
    if (std::ranges::find(m_offsets, offset) == m_offsets.end()) m_offsets.push_back(offset);
}

void AssignedFields::Add(const AssignedFields& others) {
    for (const std::uint32_t offset : others.m_offsets) Add(offset);
}

bool AssignedFields::Has(const Field& field) const {
    return !m_offsets.empty() && std::ranges::find(m_offsets, field.offset) != m_offsets.end();
}

TableCore::TableCore(const char* name, std::vector<Field> fields, std::vector<const char*> indexes,
                     RecordAllocator allocator)
    : m_name(name),
      m_fields(std::move(fields)),
      m_indexes(std::move(indexes)),
      m_allocator(allocator),
      m_ahead(std::make_unique<ReadAhead>(allocator)) {
    const std::string table = '"' + std::string(name) + '"';
    m_select = "SELECT " + Columns(m_fields) + " FROM " + table + " WHERE ";
    m_insert = InsertSql(table, m_fields);
    Known().push_back(this);
    SchemaChanged();
    if (ActiveDatabase()) CompleteTable(*ActiveDatabase(), *this);
}

TableCore::~TableCore() {
    std::erase(Known(), this);
    SchemaChanged();
}

const std::vector<const TableCore*>& TableCore::All() { return Known(); }

void TableCore::ThrowIfReadIsRefused(std::uint32_t record) const {
    if (IsRefusedHere(StoreOperation::Read, m_name, record))
        throw StoreError(StoreError::Kind::Refused, "The record cannot be read.");
}

const void* TableCore::Fetch(std::uint32_t record) const {
    Database* database = ActiveDatabase();
    if (!database) return nullptr;
    ThrowIfReadIsRefused(record);
    return m_ahead->Fetch(*database, *this, m_select, record);
}

void TableCore::LoadEach(const char* where, std::int64_t value,
                         const std::function<void*(std::uint32_t)>& placeOf) const {
    Database* database = ActiveDatabase();
    if (database) ReadRecords(*database, *this, m_select + where, value, placeOf);
}

std::uint32_t TableCore::LoadNext(std::uint32_t after, void* into, const char* where) const {
    Database* database = ActiveDatabase();
    if (!database) return 0;
    ReadAhead::Walk& walk = m_ahead->Find(after, where ? where : "");
    const std::uint64_t version = database->Version();
    const bool outdated = walk.version != version;
    if (outdated) walk.wanted = 1;
    if (outdated || (walk.next == walk.numbers.size() && !walk.atEnd))
        m_ahead->Refill(*database, *this, m_select, walk);
    if (walk.next == walk.numbers.size()) return 0;
    const std::uint32_t record = walk.numbers[walk.next];
    ThrowIfReadIsRefused(record);
    void* from = m_ahead->RecordAt(walk, walk.next);
    for (const Field& field : m_fields) MoveMember(field, from, into);
    ++walk.next;
    return walk.at = record;
}

bool TableCore::Exists(std::uint32_t record) const {
    Database* database = ActiveDatabase();
    if (!database) return false;
    Call call(*database, "SELECT 1 FROM \"" + std::string(m_name) + "\" WHERE rec = ?");
    call.Number(1, record);
    return call.Step();
}

std::uint32_t TableCore::Insert(const void* from, std::uint32_t record) const {
    return Write(m_name, record, [&](Database& database) {
        Call call(database, m_insert);
        if (record != 0) call.Number(1, record);
        int place = 2;
        for (const Field& field : m_fields) place = BindMember(call.Handle(), place, field, from);
        call.Step();
        return static_cast<std::uint32_t>(sqlite3_last_insert_rowid(database.handle));
    });
}

bool TableCore::Update(std::uint32_t record, const void* before, const void* now,
                       const AssignedFields& assigned) const {
    return Write(m_name, record, [&](Database& database) {
        const std::string columns = ChangedColumns(m_fields, before, now, assigned);
        if (columns.empty()) return Exists(record);
        Call call(database, "UPDATE \"" + std::string(m_name) + "\" SET " + columns + " WHERE rec = ?");
        int place = 1;
        for (const Field& field : m_fields) {
            if (IsChanged(field, before, now, assigned)) place = BindMember(call.Handle(), place, field, now);
        }
        call.Number(place, record);
        call.Step();
        return sqlite3_changes(database.handle) == 1;
    });
}

bool TableCore::Delete(std::uint32_t record) const {
    return Write(m_name, record, [&](Database& database) {
        Call call(database, "DELETE FROM \"" + std::string(m_name) + "\" WHERE rec = ?");
        call.Number(1, record);
        call.Step();
        return sqlite3_changes(database.handle) == 1;
    });
}

std::uint32_t TableCore::Count(const char* where) const {
    Database* database = ActiveDatabase();
    if (!database) return 0;
    std::string sql = "SELECT count(*) FROM \"" + std::string(m_name) + '"';
    if (where) sql.append(" WHERE ").append(where);
    Call call(*database, sql);
    return call.Step() ? static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0)) : 0;
}

std::uint32_t TableCore::Last() const {
    Database* database = ActiveDatabase();
    if (!database) return 0;
    Call call(*database, "SELECT seq FROM sqlite_sequence WHERE name = '" + std::string(m_name) + "'");
    return call.Step() ? static_cast<std::uint32_t>(sqlite3_column_int64(call.Handle(), 0)) : 0;
}

bool TableCore::Equal(const void* a, const void* b) const {
    return std::all_of(m_fields.begin(), m_fields.end(), [&](const Field& field) { return SameMember(field, a, b); });
}

void TableCore::Merge(const void* before, const void* mine, void* fresh, const AssignedFields& assigned) const {
    for (const Field& field : m_fields) {
        if (IsChanged(field, before, mine, assigned)) CopyMember(field, mine, fresh);
    }
}
