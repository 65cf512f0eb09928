#pragma once
// SQLite behind the open company file: its handle, its prepared statements, its open host transactions. Only this
// folder includes it. All of it is used on one thread, as the whole application is.
#include "host/storehost/error.h"

#include <sqlite3.h>

#include <array>
#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct PreparedStatement {
    enum class State : std::uint8_t { Fresh, OnRow, Finished };

    sqlite3_stmt* handle = nullptr; // null once its file was closed
    State state = State::Fresh;
    bool taken = false;
    bool writes = false;

    ~PreparedStatement() { sqlite3_finalize(handle); }
};

class Database {
public:
    // Opens the SQLite file; nothing is read or written yet.
    Database(std::string realPath, std::string givenPath, std::string userName);
    ~Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    // A statement that nobody else uses right now; walks over the same text may nest.
    PreparedStatement* Take(std::string_view sql);
    void GiveBack(PreparedStatement* statement);
    // One step: true on a row. Throws what went wrong.
    bool Step(PreparedStatement& statement);

    // The text is a fixed one of ours and may hold several statements.
    void Run(const char* sql);
    int Try(const char* sql); // the same, answering what SQLite answered
    std::int64_t Number(const char* sql);

    // A disk that is full, or damage, makes SQLite take back a whole transaction at once.
    bool LostTransaction() const { return depth > 0 && sqlite3_get_autocommit(handle) != 0; }

    // Changes with everything that anybody stores or takes back; the number never comes again in this process.
    std::uint64_t Version();
    // Whether a read that begins now sees the newest state. While a statement stands on a row, all others see what
    // that one sees.
    bool SeesNewest() { return depth > 0 || !IsReading() || m_readingSince == Version(); }

    bool InMemory() const { return path == ":memory:"; }

    sqlite3* handle = nullptr;
    const std::string realPath;
    const std::string path;
    const std::string user;
    std::string guid;
    std::int32_t storedVersion = 0;
    std::int32_t depth = 0; // of open host transactions

    // How long a change waits for another user's. Writing a large payroll holds the file for many seconds, and a change
    // that gives up may be the confirmation of a send. Tests shorten the wait.
    std::chrono::milliseconds patience = std::chrono::minutes(2);

    // Once the file keeps its changes in a log: watches the head of the log's index, which all processes share.
    void WatchOthers();
    void TakenBack() {
        m_changed = true;
        ++takeBacks;
    }
    static inline std::uint64_t takeBacks = 0; // in this process

private:
    static int WaitForOthers(void* self, int tries);
    bool IsReading() const { return sqlite3_txn_state(handle, "main") != SQLITE_TXN_NONE; }
    void DropUnused();

    struct TextHash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
    };
    using SameText = std::vector<std::unique_ptr<PreparedStatement>>;
    std::unordered_map<std::string, SameText, TextHash, std::equal_to<>> m_statements;
    std::size_t m_prepared = 0;

    using IndexHead = std::array<char, 48>;
    const volatile char* m_index = nullptr;
    IndexHead m_seenHead{};
    std::int64_t m_seenChanges = -1;
    bool m_changed = true;
    std::uint64_t m_version = 0;
    std::chrono::steady_clock::time_point m_waitingSince{};
    std::uint64_t m_readingSince = 0; // the version when the statement began that has been on a row for longest
};

// What SQLite answered, as a sentence for the user.
StoreError ErrorOf(sqlite3* handle, int result);
