#include "app/service/storefile.h"

#include <sqlite3.h>
#include <stdexcept>

StoreFile::StoreFile(const std::string& path, const char* schema, const char* what)
    : m_what(what), m_file(nullptr, sqlite3_close) {
    constexpr int busyMilliseconds = 5000;
    sqlite3* file = nullptr;
    const int opened = sqlite3_open(path.c_str(), &file);
    m_file.reset(file);
    if (opened != SQLITE_OK) Fail();
    sqlite3_busy_timeout(file, busyMilliseconds);
    Run("BEGIN IMMEDIATE");
    if (sqlite3_exec(file, schema, nullptr, nullptr, nullptr) != SQLITE_OK) Fail();
}

void StoreFile::Fail() const {
    throw std::runtime_error(
        std::string("The payroll service cannot read or write the company's ") + m_what + " (" +
        sqlite3_errmsg(m_file.get()) + "). Check its folder and the free disk space, then try again.");
}

std::vector<StoreFile::Row> StoreFile::Run(const char* sql, std::initializer_list<std::string> values) {
    sqlite3_stmt* handle = nullptr;
    if (sqlite3_prepare_v2(m_file.get(), sql, -1, &handle, nullptr) != SQLITE_OK) Fail();
    const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> statement(handle, sqlite3_finalize);
    int place = 0;
    for (const std::string& value : values) sqlite3_bind_text(handle, ++place, value.c_str(), -1, SQLITE_STATIC);
    std::vector<Row> rows;
    for (int step = sqlite3_step(handle); step != SQLITE_DONE; step = sqlite3_step(handle)) {
        if (step != SQLITE_ROW) Fail();
        Row& row = rows.emplace_back();
        for (int column = 0; column < sqlite3_column_count(handle); ++column) {
            const unsigned char* const text = sqlite3_column_text(handle, column);
            row.emplace_back(text ? reinterpret_cast<const char*>(text) : "");
        }
    }
    return rows;
}
