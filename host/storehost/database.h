#pragma once
// The SQLite connection of the open company file, with its prepared statements and open host transactions. Private to
// this folder. Like the whole application, the connection is single-threaded.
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

    // Returns a prepared statement that is not in use, so loops over the same SQL may nest.
    PreparedStatement* Take(std::string_view sql);
    void Release(PreparedStatement* statement);
    // Returns true if the step produced a row. Throws StoreError.
    bool Step(PreparedStatement& statement);

    // Runs one or more statements. The SQL must not contain outside input.
    void Run(const char* sql);
    int Try(const char* sql); // like Run, but returns SQLite's result code
    std::int64_t Number(const char* sql);

    // A disk that is full, or damage, makes SQLite roll back the whole transaction at once.
    bool LostTransaction() const { return depth > 0 && sqlite3_get_autocommit(handle) != 0; }

    // Returns a number that changes with every write or rollback by any process. It never repeats in this process.
    std::uint64_t Version();
    // Whether a read that begins now sees the newest state. While one statement is positioned on a row, all others
    // share its snapshot.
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
    std::chrono::milliseconds busyTimeout = std::chrono::minutes(2);

    // Starts watching the write-ahead log's index for commits of other processes. The file must be in WAL mode.
    void WatchOthers();
    void NoteRollback() {
        m_changed = true;
        ++staleCount;
    }
    // Counts the commits of other processes, several at once where they came between two calls.
    void NoteOthers();
    static inline std::uint64_t staleCount = 0; // changes that a cache of this process cannot know of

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

    using IndexHead = std::array<std::uint32_t, 12>;
    const volatile std::uint32_t* m_index = nullptr;
    IndexHead ReadIndexHead() const;
    IndexHead m_seenHead{};
    IndexHead m_headOfOthers{}; // at the last NoteOthers
    std::int64_t m_othersVersion = 0;
    std::int64_t m_seenChanges = -1;
    bool m_changed = true;
    std::uint64_t m_version = 0;
    std::chrono::steady_clock::time_point m_waitingSince{};
    std::uint64_t m_readingSince = 0; // the version at which the current read snapshot began
};

// Converts an SQLite result code to an error with a message for the user.
StoreError ErrorOf(sqlite3* handle, int result);
