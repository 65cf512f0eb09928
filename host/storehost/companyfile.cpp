
#include "host/storehost/companyfile.h"

#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/small/statereset.h"
#include "host/storehost/database.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/locks.h"
#include "host/storehost/refuse.h"
#include "host/storehost/rollback.h"
#include "host/storehost/rowcolumns.h"
#include "host/storehost/schema.h"
#include "host/storehost/stalecount.h"
#include "host/storehost/statement.h"
#include "host/storehost/storefailures.h"
#include "host/storehost/versions.h"
#include "host/windows/paths.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <filesystem>
#include <vector>

namespace {
constexpr std::int32_t applicationId = 0x436F4669; // distinguishes a company file from other SQLite databases

std::unique_ptr<Database>& Opened() {
    static auto& database = *new std::unique_ptr<Database>; // outlives every static object that uses it
    return database;
}

// These lists are never destroyed. Static objects add their callbacks during start-up.
std::vector<std::function<void(std::int32_t)>>& Converters() {
    static auto& calls = *new std::vector<std::function<void(std::int32_t)>>;
    return calls;
}
std::vector<std::function<void()>>& Fillers() {
    static auto& calls = *new std::vector<std::function<void()>>;
    return calls;
}
std::vector<std::function<void()>>& IdleCalls() {
    static auto& calls = *new std::vector<std::function<void()>>;
    return calls;
}

void NotifyIdle() {
    FreeEndedHolds();
    for (std::size_t i = 0; i < IdleCalls().size(); ++i) IdleCalls()[i]();
}

std::string InQuotes(const std::string& path) { return "\"" + path.substr(path.find_last_of("\\/") + 1) + "\""; }

std::string& LastMessage() {
    static std::string message;
    return message;
}

// Resets the state that belongs to the previously open file.
void ResetFileState() {
    LastMessage().clear();
    DBMgr::TheConnection() = {};
}

[[noreturn]] void Fail(StoreError::Kind kind, const std::string& message) { throw StoreError(kind, message); }

// Returns the path with symbolic links resolved, so that all users of the file share one lock file.
std::string FindFile(const std::string& path) {
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(NativePath(path.c_str()), error);
    if (error == std::errc::permission_denied) {
        Fail(StoreError::Kind::NotOpened, "You have no rights to the folder of " + InQuotes(path) + ".");
    }
    struct stat found {};
    if (error || stat(real.c_str(), &found) != 0) {
        Fail(StoreError::Kind::NoFile, "There is no company file " + InQuotes(path) + ".");
    }
    if (S_ISDIR(found.st_mode)) {
        Fail(StoreError::Kind::NotOpened, InQuotes(path) + " is a folder, not a company file.");
    }
    if (!S_ISREG(found.st_mode)) Fail(StoreError::Kind::Foreign, InQuotes(path) + " is not a company file.");
    if (found.st_size == 0) Fail(StoreError::Kind::Foreign, InQuotes(path) + " is empty; it is not a company file.");
    if (access(real.c_str(), R_OK | W_OK) != 0) {
        Fail(StoreError::Kind::NotOpened, "You may not open " + InQuotes(path) +
                                              ": the rights to read and write it "
                                              "are missing.");
    }
    // A copied file may have wider permissions; only the owner may read payroll data.
    if (found.st_uid == geteuid() && (found.st_mode & (S_IRWXG | S_IRWXO)) != 0) chmod(real.c_str(), S_IRUSR | S_IWUSR);
    return real.string();
}

std::string CreateEmptyFile(const std::string& path) {
    const std::filesystem::path real = NativePath(path.c_str());
    const int file = open(real.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (file < 0 && errno == EEXIST) {
        Fail(StoreError::Kind::NotOpened, "There is already a file " + InQuotes(path) + ".");
    }
    if (file < 0 && (errno == ENOSPC || errno == EDQUOT)) {
        Fail(StoreError::Kind::Full, "The disk is full. " + InQuotes(path) +
                                         " was not made. Free some space and try "
                                         "again.");
    }
    if (file < 0) {
        Fail(StoreError::Kind::NotOpened, InQuotes(path) + " cannot be made there. Check the folder and your rights "
                                                           "to it.");
    }
    close(file);
    return std::filesystem::canonical(real).string();
}

void SetUp(Database& database) {
    // With synchronous=FULL, a commit survives a power cut.
    database.Run("PRAGMA synchronous=FULL; PRAGMA cell_size_check=ON; PRAGMA temp_store=MEMORY; "
                 "PRAGMA cache_size=-32000;"); // KiB, allocated on demand
    AddRowFunction(database);
    if (database.InMemory()) return;
    database.Run("PRAGMA journal_mode=WAL;");
    database.WatchOthers();
}

void StoreProperty(const std::string& name, const std::string& value) {
    RunSql("INSERT INTO property(name, value) VALUES(?, ?) ON CONFLICT(name) DO UPDATE SET value = excluded.value",
           name, value);
}

// Guards the single transaction that creates or upgrades the file, so that a crash leaves the old state.
class SetupRollbackOnExit {
public:
    SetupRollbackOnExit() {
        Database& database = *Opened();
        database.Run("BEGIN IMMEDIATE");
        database.depth = 1;
    }
    ~SetupRollbackOnExit() {
        if (Opened() && Opened()->depth > 0) CompanyFile::Active()->Abort();
    }
    void Commit() {
        Database& database = *Opened();
        database.Run("COMMIT");
        CommitRollbackActions(database.depth);
        database.depth = 0;
        NotifyIdle();
    }
};

bool Succeeds(Database& database, const char* sql) {
    const int result = database.Try(sql);
    if (result != SQLITE_OK) CompanyFile::Report(ErrorOf(database.handle, result));
    return result == SQLITE_OK;
}

void Fill() {
    Database& database = *Opened();
    if (database.InMemory()) CopySchema(database);
    SetupRollbackOnExit change;
    if (!database.InMemory()) CreateSchema(database);
    database.Run(("PRAGMA application_id=" + std::to_string(applicationId)).c_str());
    database.Run(("PRAGMA user_version=" + std::to_string(CompanyFile::dataVersion)).c_str());
    database.guid = Util::Guid();
    database.storedVersion = CompanyFile::dataVersion;
    StoreProperty("guid", database.guid);
    const FailureWatch filling;
    for (std::size_t i = 0; i < Fillers().size(); ++i) Fillers()[i]();
    if (filling.Failed()) Fail(StoreError::Kind::Failed, CompanyFile::LastError());
    StoreProperty("schema", SchemaMark());
    change.Commit();
}

void Examine(Database& database) {
    if (database.Number("PRAGMA application_id") != applicationId) {
        Fail(StoreError::Kind::Foreign, InQuotes(database.path) + " is not a company file.");
    }
    // A trigger with RAISE(IGNORE) writes nothing itself, but drops what the program writes, without an error.
    if (database.Number("SELECT count(*) FROM sqlite_schema WHERE type = 'trigger' AND sql LIKE '%ignore%'") != 0)
        throw ErrorOf(database.handle, SQLITE_AUTH);
    database.storedVersion = static_cast<std::int32_t>(database.Number("PRAGMA user_version"));
    if (database.storedVersion > CompanyFile::dataVersion) {
        Fail(StoreError::Kind::Newer, InQuotes(database.path) + " was made by a newer version of the program. Update "
                                                                "the program to open it.");
    }
}

void BringUpToDate() {
    Database& database = *Opened();
    const std::string mark = SchemaMark();
    const auto isOld = [&] {
        return database.storedVersion < CompanyFile::dataVersion || StoredMajorVersion() < CompanyFile::majorVersion;
    };
    if (!isOld() && CompanyFile::Active()->GetProperty("schema") == mark) return;
    SetupRollbackOnExit change;
    Examine(database); // another user may have upgraded the file meanwhile
    CompleteSchema(database);
    if (isOld()) {
        for (std::size_t i = 0; i < Converters().size(); ++i) Converters()[i](database.storedVersion);
        database.Run(("PRAGMA user_version=" + std::to_string(CompanyFile::dataVersion)).c_str());
        StoreProperty("majorVersion", std::to_string(CompanyFile::majorVersion));
    }
    StoreProperty("schema", mark);
    change.Commit();
}

// Closes the file and rethrows. The message about a damaged or foreign file gains the file's name.
[[noreturn]] void CloseAndRethrow(const StoreError& error, const std::string& path) {
    CompanyFile::Close();
    switch (error.GetKind()) {
    case StoreError::Kind::Damaged:
        Fail(error.GetKind(), "The company file " + InQuotes(path) + " is damaged. Restore a backup copy.");
    case StoreError::Kind::Foreign: Fail(error.GetKind(), InQuotes(path) + " is not a company file.");
    default: throw error;
    }
}
} // namespace

std::int32_t StoredMajorVersion() {
    const std::string stored = CompanyFile::Active()->GetProperty("majorVersion");
    std::int32_t version = CompanyFile::majorVersion;
    std::from_chars(stored.data(), stored.data() + stored.size(), version);
    return version;
}

Database* ActiveDatabase() { return Opened().get(); }

Database& OpenDatabase() {
    if (!Opened()) Fail(StoreError::Kind::NoFile, "No company file is open.");
    return *Opened();
}

CompanyFile& CompanyFile::Create(const std::string& path, const std::string& user) {
    Close();
    const bool inMemory = path == ":memory:";
    const std::string real = inMemory ? path : CreateEmptyFile(path);
    try {
        Opened() = std::make_unique<Database>(real, path, user);
        SetUp(*Opened());
        if (!inMemory) OpenLockFile(real, user);
        ResetFileState();
        Fill();
    } catch (...) {
        Close();
        if (!inMemory) {
            unlink(real.c_str());
            unlink((real + ".lock").c_str());
        }
        throw;
    }
    return *Active();
}

CompanyFile& CompanyFile::Open(const std::string& path, const std::string& user) {
    Close();
    const std::string real = FindFile(path);
    try {
        Opened() = std::make_unique<Database>(real, path, user);
        Examine(*Opened());
        SetUp(*Opened());
        OpenLockFile(real, user);
        ResetFileState();
        BringUpToDate();
        Opened()->guid = Active()->GetProperty("guid");
    } catch (const StoreError& error) {
        CloseAndRethrow(error, path);
    } catch (...) {
        Close();
        throw;
    }
    return *Active();
}

void CompanyFile::Close() {
    if (!Opened()) return;
    while (Opened()->depth > 0) Active()->Abort();
    CloseLockFile();
    Opened().reset();
    NotifyIdle();
}

CompanyFile* CompanyFile::Active() {
    static CompanyFile file;
    return Opened() ? &file : nullptr;
}

const std::string& CompanyFile::Path() const { return OpenDatabase().path; }
const std::string& CompanyFile::User() const { return OpenDatabase().user; }
const std::string& CompanyFile::Guid() const { return OpenDatabase().guid; }
std::int32_t CompanyFile::StoredVersion() const { return OpenDatabase().storedVersion; }
std::int32_t CompanyFile::Depth() const { return OpenDatabase().depth; }

std::string CompanyFile::GetProperty(const std::string& name) const {
    Statement statement("SELECT value FROM property WHERE name = ?");
    statement.Bind(1, name);
    return statement.Step() ? std::string(statement.Text(0)) : std::string();
}

void CompanyFile::SetProperty(const std::string& name, const std::string& value) { StoreProperty(name, value); }

bool CompanyFile::Begin() {
    Database& database = OpenDatabase();
    if (HasRefusals() && IsRefused(StoreOperation::Begin, {}) != 0) return false;
    if (database.LostTransaction()) return false;
    if (!Succeeds(database, database.depth == 0 ? "BEGIN IMMEDIATE" : "SAVEPOINT inside")) return false;
    ++database.depth;
    return true;
}

bool CompanyFile::End() {
    Database& database = OpenDatabase();
    if (database.depth == 0) return false;
    const bool refused = HasRefusals() && IsRefused(StoreOperation::End, {}) != 0;
    if (refused || database.LostTransaction() ||
        !Succeeds(database, database.depth == 1 ? "COMMIT" : "RELEASE inside")) {
        Abort();
        return false;
    }
    CommitRollbackActions(database.depth);
    if (--database.depth == 0) NotifyIdle();
    return true;
}

void CompanyFile::Abort() {
    Database& database = OpenDatabase();
    if (database.depth == 0) return;
    if (!database.LostTransaction()) {
        Succeeds(database, database.depth == 1 ? "ROLLBACK" : "ROLLBACK TO inside; RELEASE inside");
    }
    database.NoteRollback();
    RunRollbackActions(database.depth);
    if (--database.depth == 0) NotifyIdle();
}

std::uint64_t StaleCount() {
    try {
        if (Database* const database = ActiveDatabase()) database->NoteOthers();
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
        ++Database::staleCount;
    }
    return Database::staleCount;
}

std::string CompanyFile::GuidOf(const std::string& path) {
    const Database* open = ActiveDatabase();
    if (open && (path == open->path || (path.empty() && open->InMemory()))) return open->guid;
    try {
        Database other(FindFile(path), path, {});
        Examine(other);
        Call find(other, "SELECT value FROM property WHERE name = 'guid'");
        const unsigned char* guid = find.Step() ? sqlite3_column_text(find.Handle(), 0) : nullptr;
        return guid ? reinterpret_cast<const char*>(guid) : "";
    } catch (const StoreError&) {
        return {};
    }
}

void CompanyFile::Report(const StoreError& error) {
    CountStoreFailure();
    LastMessage() = error.what();
    Log::Plain(Util::LogError, error.what());
}

const std::string& CompanyFile::LastError() { return LastMessage(); }

std::string CompanyFile::CheckIntegrity() {
    try {
        Statement statement("PRAGMA integrity_check(1)");
        if (!statement.Step()) return "The check gave no result.";
        return statement.Text(0) == "ok" ? std::string() : std::string(statement.Text(0));
    } catch (const StoreError& error) {
        return error.what();
    }
}

void CompanyFile::OnOldVersion(std::function<void(std::int32_t version)> convert) {
    Converters().push_back(std::move(convert));
}

void CompanyFile::OnCreate(std::function<void()> fill) { Fillers().push_back(std::move(fill)); }

void CompanyFile::OnIdle(std::function<void()> call) { IdleCalls().push_back(std::move(call)); }

const StateReset fileReset(CompanyFile::Close, StateReset::DestroyObjects);
const StateReset errorReset([] { LastMessage().clear(); });
