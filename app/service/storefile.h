#pragma once
// One transaction on a small SQLite file of the service. It is rolled back unless Commit is called. Everything throws
// std::runtime_error if the file cannot be read or written.
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

struct sqlite3;

class StoreFile {
public:
    using Row = std::vector<std::string>;

    // `schema` creates the tables that are missing. `what` names the content in messages.
    StoreFile(const std::string& path, const char* schema, const char* what);
    std::vector<Row> Run(const char* sql, std::initializer_list<std::string> values = {});
    void Commit() { Run("COMMIT"); }

private:
    [[noreturn]] void Fail() const;

    const char* m_what;
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> m_file;
};
