#pragma once
// Reads a company file with plain SQLite, as a baseline for the host layer and the library.
#include <sqlite3.h>

#include <cstdint>
#include <memory>
#include <string>

using Plain = std::unique_ptr<sqlite3, int (*)(sqlite3*)>;

inline Plain OpenPlain(const std::string& path, int flags = 0) {
    sqlite3* file = nullptr;
    sqlite3_open_v2(path.c_str(), &file, SQLITE_OPEN_READONLY | flags, nullptr);
    return {file, sqlite3_close};
}

// Reads every column of every row and copies the texts, as a caller that keeps the records would. Returns -1 on
// failure.
inline std::int64_t ReadAll(sqlite3* file, const std::string& sql) {
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(file, sql.c_str(), -1, &statement, nullptr) != SQLITE_OK) return -1;
    const int columns = sqlite3_column_count(statement);
    std::int64_t sum = 0;
    std::string text;
    while (sqlite3_step(statement) == SQLITE_ROW) {
        for (int i = 0; i < columns; ++i) {
            const int type = sqlite3_column_type(statement, i);
            if (type == SQLITE_INTEGER) {
                sum += sqlite3_column_int64(statement, i);
            } else if (type != SQLITE_NULL) {
                const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement, i));
                text.assign(bytes ? bytes : "", static_cast<std::size_t>(sqlite3_column_bytes(statement, i)));
                sum += static_cast<std::int64_t>(text.size());
            }
        }
    }
    sqlite3_finalize(statement);
    return sum;
}
