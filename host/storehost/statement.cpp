#include "host/storehost/statement.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/database.h"

namespace {
sqlite3_stmt* Begun(PreparedStatement& statement) {
    if (!statement.handle) throw StoreError(StoreError::Kind::NoFile, "The company file was closed meanwhile.");
    if (statement.state != PreparedStatement::State::Fresh) {
        sqlite3_reset(statement.handle);
        statement.state = PreparedStatement::State::Fresh;
    }
    return statement.handle;
}

void Check(int result, sqlite3_stmt* handle) {
    if (result != SQLITE_OK) throw ErrorOf(sqlite3_db_handle(handle), result);
}
} // namespace

Statement::Statement(std::string_view sql) : m_prepared(OpenDatabase().Take(sql)) {}

Statement::~Statement() {
    if (!m_prepared->handle) delete m_prepared; // the file was closed first
    else ActiveDatabase()->Release(m_prepared);
}

Statement& Statement::Bind(int place, std::int64_t value) {
    sqlite3_stmt* handle = Begun(*m_prepared);
    Check(sqlite3_bind_int64(handle, place, value), handle);
    return *this;
}

Statement& Statement::Bind(int place, std::string_view text) {
    sqlite3_stmt* handle = Begun(*m_prepared);
    const char* from = text.data() ? text.data() : ""; // for a null pointer SQLite would bind NULL
    Check(sqlite3_bind_text64(handle, place, from, text.size(), SQLITE_TRANSIENT, SQLITE_UTF8), handle);
    return *this;
}

Statement& Statement::BindBytes(int place, std::string_view bytes) {
    sqlite3_stmt* handle = Begun(*m_prepared);
    const char* from = bytes.data() ? bytes.data() : "";
    Check(sqlite3_bind_blob64(handle, place, from, bytes.size(), SQLITE_TRANSIENT), handle);
    return *this;
}

bool Statement::Step() {
    if (!m_prepared->handle) throw StoreError(StoreError::Kind::NoFile, "The company file was closed meanwhile.");
    return ActiveDatabase()->Step(*m_prepared);
}

void Statement::Reset() {
    if (m_prepared->handle) Begun(*m_prepared);
}

// Without a current row, SQLite treats every column as NULL.
bool Statement::IsNull(int column) const { return sqlite3_column_type(m_prepared->handle, column) == SQLITE_NULL; }

std::int64_t Statement::Int(int column) const { return sqlite3_column_int64(m_prepared->handle, column); }

std::string_view Statement::Text(int column) const {
    const void* text = sqlite3_column_blob(m_prepared->handle, column);
    if (!text) return {};
    const int size = sqlite3_column_bytes(m_prepared->handle, column);
    return {static_cast<const char*>(text), static_cast<std::size_t>(size)};
}

int Statement::Columns() const { return sqlite3_column_count(m_prepared->handle); }
