#include "host/storehost/database.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <thread>

namespace {
constexpr std::size_t keptStatements = 600;

// SQLite calls this for each access that a statement will make, while it prepares the statement. The application has no
// triggers, but one in an untrusted file could replace the bank accounts of every new paycheck.
int RefuseWritesByTriggers(void*, int action, const char*, const char*, const char*, const char* trigger) {
    const bool writes = action == SQLITE_INSERT || action == SQLITE_UPDATE || action == SQLITE_DELETE;
    return writes && trigger ? SQLITE_DENY : SQLITE_OK;
}

// Keeps the views and triggers of an untrusted file from replacing what is read and written.
void Harden(sqlite3* handle) {
    sqlite3_db_config(handle, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    sqlite3_db_config(handle, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
    sqlite3_db_config(handle, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
    sqlite3_set_authorizer(handle, RefuseWritesByTriggers, nullptr);
}
} // namespace

Database::Database(std::string realPath, std::string givenPath, std::string userName)
    : realPath(std::move(realPath)), path(std::move(givenPath)), user(std::move(userName)) {
    const int result =
        sqlite3_open_v2(this->realPath.c_str(), &handle, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    if (result != SQLITE_OK) {
        const StoreError error = ErrorOf(handle, result);
        sqlite3_close(handle);
        throw error;
    }
    sqlite3_extended_result_codes(handle, 1);
    sqlite3_busy_handler(handle, &WaitForOthers, this);
    Harden(handle);
}

Database::~Database() {
    for (auto& [sql, same] : m_statements) {
        for (auto& statement : same) {
            sqlite3_finalize(statement->handle);
            statement->handle = nullptr;
            if (statement->taken) statement.release(); // the Statement that uses it deletes it
        }
    }
    sqlite3_close(handle);
}

// SQLite's busy handler. It polls often, because a user who writes continuously frees the file only for moments.
int Database::WaitForOthers(void* self, int tries) {
    constexpr std::chrono::milliseconds pollInterval{1};
    auto& database = *static_cast<Database*>(self);
    const auto now = std::chrono::steady_clock::now();
    if (tries == 0) database.m_waitingSince = now;
    if (now - database.m_waitingSince > database.busyTimeout) return 0;
    std::this_thread::sleep_for(pollInterval);
    return 1;
}

PreparedStatement* Database::Take(std::string_view sql) {
    auto found = m_statements.find(sql);
    if (found == m_statements.end()) {
        if (m_prepared >= keptStatements) DropUnused();
        found = m_statements.emplace(std::string(sql), SameText()).first;
    }
    for (auto& statement : found->second) {
        if (statement->taken) continue;
        statement->taken = true;
        return statement.get();
    }
    auto fresh = std::make_unique<PreparedStatement>();
    const int result = sqlite3_prepare_v3(
        handle, sql.data(), static_cast<int>(sql.size()), SQLITE_PREPARE_PERSISTENT, &fresh->handle, nullptr);
    if (result != SQLITE_OK) throw ErrorOf(handle, result);
    fresh->taken = true;
    fresh->writes = sqlite3_stmt_readonly(fresh->handle) == 0;
    ++m_prepared;
    return found->second.emplace_back(std::move(fresh)).get();
}

void Database::Release(PreparedStatement* statement) {
    sqlite3_reset(statement->handle);
    sqlite3_clear_bindings(statement->handle);
    statement->state = PreparedStatement::State::Fresh;
    statement->taken = false;
}

bool Database::Step(PreparedStatement& statement) {
    if (statement.state == PreparedStatement::State::Finished) return false;
    if (statement.writes && LostTransaction()) {
        throw StoreError(StoreError::Kind::Failed,
                         "The change was not stored, because an earlier one of the same operation failed.");
    }
    if (statement.state == PreparedStatement::State::Fresh && !IsReading()) m_readingSince = Version();
    errno = 0; // so that ErrorOf does not see a stale value
    const int result = sqlite3_step(statement.handle);
    if (result == SQLITE_ROW) {
        statement.state = PreparedStatement::State::OnRow;
        return true;
    }
    if (result != SQLITE_DONE) {
        const StoreError error = ErrorOf(handle, result);
        NoteRollback();
        sqlite3_reset(statement.handle);
        statement.state = PreparedStatement::State::Finished;
        throw error;
    }
    sqlite3_reset(statement.handle); // releases the read snapshot at once
    statement.state = PreparedStatement::State::Finished;
    return false;
}

// The index of SQLite's write-ahead log is in shared memory and begins with 48 bytes that every commit changes. Reading
// them is nearly free, whereas checking for changes through SQLite costs several system calls.
void Database::WatchOthers() {
    constexpr int indexPage = 32768;
    sqlite3_file* file = nullptr;
    volatile void* page = nullptr;
    Number("SELECT count(*) FROM sqlite_schema WHERE 0"); // makes SQLite open the index
    sqlite3_file_control(handle, "main", SQLITE_FCNTL_FILE_POINTER, &file);
    if (!file || !file->pMethods || file->pMethods->iVersion < 2) return;
    if (file->pMethods->xShmMap(file, 0, indexPage, 0, &page) != SQLITE_OK) return;
    m_index = static_cast<const volatile std::uint32_t*>(page);
}

Database::IndexHead Database::ReadIndexHead() const {
    IndexHead head{};
    if (m_index) std::copy_n(m_index, head.size(), head.begin());
    return head;
}

void Database::NoteOthers() {
    const IndexHead head = ReadIndexHead();
    if (InMemory() || (m_index && head == m_headOfOthers) || !SeesNewest()) return;
    const std::int64_t version = Number("PRAGMA data_version"); // unlike the index, it ignores our own commits
    if (version != m_othersVersion) ++staleCount;
    m_othersVersion = version;
    m_headOfOthers = head;
}

std::uint64_t Database::Version() {
    static std::uint64_t last = 0;
    const IndexHead head = ReadIndexHead();
    const std::int64_t changes = sqlite3_total_changes64(handle);
    const bool unsure = !m_index && !InMemory();
    if (m_changed || unsure || changes != m_seenChanges || head != m_seenHead) m_version = ++last;
    m_changed = false;
    m_seenChanges = changes;
    m_seenHead = head;
    return m_version;
}

int Database::Try(const char* sql) {
    errno = 0;
    return sqlite3_exec(handle, sql, nullptr, nullptr, nullptr);
}

void Database::Run(const char* sql) {
    const int result = Try(sql);
    if (result != SQLITE_OK) throw ErrorOf(handle, result);
}

std::int64_t Database::Number(const char* sql) {
    PreparedStatement* statement = Take(sql);
    struct ReleaseOnExit {
        Database& database;
        PreparedStatement* statement;
        ~ReleaseOnExit() { database.Release(statement); }
    } releaseOnExit{*this, statement};
    return Step(*statement) ? sqlite3_column_int64(statement->handle, 0) : 0;
}

void Database::DropUnused() {
    for (auto entry = m_statements.begin(); entry != m_statements.end();) {
        m_prepared -= std::erase_if(entry->second, [](const auto& statement) { return !statement->taken; });
        entry = entry->second.empty() ? m_statements.erase(entry) : std::next(entry);
    }
}

StoreError ErrorOf(sqlite3* handle, int result) {
    using Kind = StoreError::Kind;
    const int lastError = errno;
    const int sqliteErrno = handle ? sqlite3_system_errno(handle) : 0; // not set for errors in the write-ahead log
    const int systemError = sqliteErrno != 0 ? sqliteErrno : lastError;
    const int kind = result & 0xFF;
    if (kind == SQLITE_FULL ||
        (kind == SQLITE_IOERR && (systemError == ENOSPC || systemError == EDQUOT || systemError == EFBIG))) {
        return {Kind::Full, "The disk that holds the company file is full. The change was not stored. Free "
                            "some space and try again."};
    }
    switch (kind) {
    case SQLITE_CORRUPT: return {Kind::Damaged, "The company file is damaged. Restore a backup copy."};
    case SQLITE_AUTH:
        return {Kind::Refused, "Somebody has put a trigger into the company file that could change payroll. Restore an "
                               "older backup copy, or ask whoever gave you the file."};
    case SQLITE_NOTADB: return {Kind::Foreign, "This file is not a company file."};
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
    case SQLITE_PROTOCOL: // too many concurrent users
        return {Kind::Busy, "Another user is changing the company file. Try again in a moment."};
    case SQLITE_CANTOPEN:
    case SQLITE_PERM:
    case SQLITE_READONLY:
        return {Kind::NotOpened, "The company file cannot be opened for writing. Check your rights to the file and "
                                 "its folder."};
    case SQLITE_IOERR: {
        const std::string reason = systemError ? std::string(": ") + std::strerror(systemError) : std::string();
        return {Kind::Failed, "The disk that holds the company file cannot be read or written" + reason +
                                  ". Check the disk and try again."};
    }
    default:
        return {Kind::Failed, std::string("Reading or writing the company file failed: ") +
                                  (handle ? sqlite3_errmsg(handle) : sqlite3_errstr(result)) +
                                  ". Try again; if it fails again, restore a backup copy."};
    }
}
