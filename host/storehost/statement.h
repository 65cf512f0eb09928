#pragma once
// One SQL statement on the open company file. The text holds "?" for every value; values are only ever bound.
// Prepared statements are kept by the file, so that making the same one again costs a look-up.
//
// A statement that stands on a row reads the file as it was when it began, and holds up whoever writes. For a walk
// that changes records use RecordTable::LoadNext, or read the numbers first.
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

    // Places count from 1. Texts and bytes are copied. Binding a value also goes back to before the first row.
    Statement& Bind(int place, std::int64_t value);
    template <std::integral T>
    Statement& Bind(int place, T value) { // also a plain 0, which could be a text as well
        return Bind(place, static_cast<std::int64_t>(value));
    }
    Statement& Bind(int place, std::string_view text);
    Statement& Bind(int place, const char* text) { return Bind(place, std::string_view(text)); }
    Statement& BindBytes(int place, std::string_view bytes);
    Statement& BindNull(int place);

    // True while it stands on a row, then false until it is begun anew. A statement that gives no rows is run by
    // one call.
    bool Step();
    // Back to before the first row; bound values stay.
    void Reset();

    // The current row; columns count from 0. Nothing stored reads as 0 or "". A text lives until the next Step.
    bool IsNull(int column) const;
    std::int64_t Int(int column) const;
    std::string_view Text(int column) const;
    int Columns() const;

private:
    PreparedStatement* m_prepared;
};

// All reads in this scope see one state of the file, whatever others store meanwhile, and cost less: for a record
// with its parts. Nothing may be written in it. Throws as a statement does.
class StoreSnapshot {
public:
    StoreSnapshot() { m_standing.Step(); }

private:
    Statement m_standing{"SELECT 1 FROM sqlite_schema LIMIT 1"};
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
