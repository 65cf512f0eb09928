#pragma once
// One SQL statement on the open company file. The text holds "?" for every value; values are only ever bound. Prepared
// statements are cached, so that constructing the same one again costs only a look-up.
//
// A statement that is positioned on a row reads the file as it was when the statement began. If another process writes
// meanwhile, this one cannot write until the statement is reset. For a loop that changes records, use
// RecordTable::LoadNext or read the record numbers first.
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)

struct PreparedStatement;

class Statement {
public:
    // Throws StoreError: no open file, damage, a full disk.
    explicit Statement(std::string_view sql);
    ~Statement();
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;

    // Parameters count from 1. Texts and bytes are copied. Binding a value also resets the statement.
    Statement& Bind(int place, std::int64_t value);
    template <std::integral T>
    Statement& Bind(int place, T value) { // a literal 0 would otherwise also match the text overload
        return Bind(place, static_cast<std::int64_t>(value));
    }
    Statement& Bind(int place, std::string_view text);
    Statement& Bind(int place, const char* text) { return Bind(place, std::string_view(text)); }
    Statement& BindBytes(int place, std::string_view bytes);

    // Returns true for each row, then false until the statement is reset. One call runs a statement without rows.
    bool Step();
    // Rewinds to before the first row; bound values are kept.
    void Reset();

    // The current row; columns count from 0. NULL reads as 0 or "". A text is valid until the next Step.
    bool IsNull(int column) const;
    std::int64_t Int(int column) const;
    std::string_view Text(int column) const;
    int Columns() const;

private:
    PreparedStatement* m_prepared;
};

// Makes all reads in a scope cheaper and lets them see one state of the file, whatever other users store meanwhile. Use
// it to read a record with its parts. Nothing may be written in the scope. Throws StoreError.
class StoreSnapshot {
public:
    StoreSnapshot() { m_openRead.Step(); }

private:
    Statement m_openRead{"SELECT 1 FROM sqlite_schema LIMIT 1"};
};

// Runs a statement once, for its effect.
template <class... Values>
void RunSql(std::string_view sql, const Values&... values) {
    Statement statement(sql);
    int place = 0;
    (statement.Bind(++place, values), ...);
    while (statement.Step()) {
    }
}

#pragma GCC visibility pop
