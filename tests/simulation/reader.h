#pragma once
#include <sqlite3.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>

// Reads the company file with plain SQLite, independently of the program's code.
class Reader {
public:
    explicit Reader(const std::string& path) : m_file(nullptr, sqlite3_close) {
        sqlite3* file = nullptr;
        const int result = sqlite3_open_v2(path.c_str(), &file, SQLITE_OPEN_READWRITE, nullptr);
        m_file.reset(file);
        if (result != SQLITE_OK) throw std::runtime_error("The company file can't be read.");
        sqlite3_busy_timeout(file, 5000);
    }

    struct Row {
        sqlite3_stmt* statement;
        std::int64_t Int(int column) const { return sqlite3_column_int64(statement, column); }
        std::string Text(int column) const { // also for a blob
            const auto* const text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
            return text ? std::string(text, static_cast<std::size_t>(sqlite3_column_bytes(statement, column))) : "";
        }
    };
    void Each(const std::string& sql, const std::function<void(const Row&)>& call) const {
        sqlite3_stmt* statement = nullptr;
        int result = sqlite3_prepare_v2(m_file.get(), sql.c_str(), -1, &statement, nullptr);
        const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> holder(statement, sqlite3_finalize);
        while (result == SQLITE_OK || result == SQLITE_ROW) {
            result = sqlite3_step(statement);
            if (result == SQLITE_ROW) call({statement});
        }
        if (result != SQLITE_DONE) throw std::runtime_error(std::string(sqlite3_errmsg(m_file.get())) + ": " + sql);
    }

private:
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> m_file;
};
