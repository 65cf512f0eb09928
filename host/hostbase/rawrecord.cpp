#include "host/hostbase/rawrecord.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"

#include <algorithm>
#include <cstring>

namespace {
const PlainTable rawTable(
    "CREATE TABLE IF NOT EXISTS raw(file INTEGER NOT NULL, tab INTEGER NOT NULL, rec INTEGER NOT NULL, "
    "bytes BLOB NOT NULL, PRIMARY KEY(file, tab, rec)) WITHOUT ROWID;");

bool IsRefusedHere(StoreOperation operation, std::uint32_t record) {
    return HasRefusals() && IsRefused(operation, {.table = "raw", .record = record}) != 0;
}

std::uint8_t* Bytes(std::string& text) { return reinterpret_cast<std::uint8_t*>(text.data()); }

// Runs a write. On failure it logs the error and returns `failed`.
template <class Result, class Work>
Result OrElse(Result failed, Work work) {
    if (!CompanyFile::Active()) return failed;
    try {
        return work();
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
        return failed;
    }
}

// The same for a read, whose failure is counted. Without an open file there are no records.
template <class Result, class Work>
Result ReadOrElse(Result none, Result failed, Work work) {
    if (!CompanyFile::Active()) return none;
    try {
        return work();
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return failed;
    }
}

std::int32_t Unreadable() {
    ReportFailedRead();
    return dbUnreadable;
}

void ThrowIfKeyIsRefused() {
    if (IsRefusedHere(StoreOperation::Read, 0)) throw StoreError(StoreError::Kind::Refused, "No key can be read.");
}
} // namespace

bool DBRecord::Exists() const {
    return ReadOrElse(false, true, [&] {
        Statement find("SELECT 1 FROM raw WHERE file = ? AND tab = ? AND rec = ?");
        return find.Bind(1, m_file).Bind(2, m_table).Bind(3, m_record).Step();
    });
}

std::uint32_t DBRecord::GetSize() const {
    return ReadOrElse(0u, 0u, [&] {
        Statement size("SELECT length(bytes) FROM raw WHERE file = ? AND tab = ? AND rec = ?");
        size.Bind(1, m_file).Bind(2, m_table).Bind(3, m_record);
        return size.Step() ? static_cast<std::uint32_t>(size.Int(0)) : 0u;
    });
}

std::int32_t DBRecord::Fetch(std::string& bytes) const {
    return ReadOrElse<std::int32_t>(dbNone, dbUnreadable, [&]() -> std::int32_t {
        Statement find("SELECT bytes FROM raw WHERE file = ? AND tab = ? AND rec = ?");
        if (!find.Bind(1, m_file).Bind(2, m_table).Bind(3, m_record).Step()) return dbNone;
        if (IsRefusedHere(StoreOperation::Read, m_record)) return Unreadable();
        bytes = find.Text(0);
        const auto size = static_cast<std::uint32_t>(bytes.size());
        return !m_callback || m_callback->OnRead(Bytes(bytes), size) ? dbFound : Unreadable();
    });
}

std::int32_t DBRecord::Read(const DataDictRecordBuffer& into) const {
    std::string bytes;
    const std::int32_t result = Fetch(bytes);
    if (result != dbFound) return result;
    return into.Unpack(bytes) ? dbFound : Unreadable();
}

std::int32_t DBRecord::Read(void* into, std::uint32_t size) const {
    std::string bytes;
    const std::int32_t result = Fetch(bytes);
    if (result == dbFound) std::memcpy(into, bytes.data(), std::min<std::size_t>(size, bytes.size()));
    return result;
}

bool DBRecord::Store(std::string bytes) const {
    return OrElse(false, [&] {
        if (IsRefusedHere(StoreOperation::Write, m_record)) return false;
        if (m_callback && !m_callback->OnWrite(Bytes(bytes), static_cast<std::uint32_t>(bytes.size()))) return false;
        Statement store("REPLACE INTO raw(file, tab, rec, bytes) VALUES(?, ?, ?, ?)");
        store.Bind(1, m_file).Bind(2, m_table).Bind(3, m_record).BindBytes(4, bytes).Step();
        return true;
    });
}

bool DBRecord::Write(const DataDictRecordBuffer& from) const {
    std::optional<std::string> bytes = from.Pack();
    return bytes && Store(std::move(*bytes));
}

bool DBRecord::Write(const void* from, std::uint32_t size) const {
    return Store({static_cast<const char*>(from), size});
}

bool DBRecord::Delete() const {
    return OrElse(false, [&] {
        if (IsRefusedHere(StoreOperation::Write, m_record)) return false;
        Statement remove("DELETE FROM raw WHERE file = ? AND tab = ? AND rec = ? RETURNING 1");
        const bool found = remove.Bind(1, m_file).Bind(2, m_table).Bind(3, m_record).Step();
        while (remove.Step()) { // the deletion is stored only once the statement has finished
        }
        return found;
    });
}

std::int32_t DBKey::Find(std::uint32_t from) {
    return ReadOrElse<std::int32_t>(dbNone, dbUnreadable, [&]() -> std::int32_t {
        ThrowIfKeyIsRefused();
        Statement next("SELECT rec FROM raw WHERE file = 1 AND tab = ? AND rec >= ? ORDER BY rec LIMIT 1");
        if (!next.Bind(1, m_table).Bind(2, from).Step()) return dbNone;
        m_record = static_cast<std::uint32_t>(next.Int(0));
        return dbFound;
    });
}

std::int32_t DBKey::First() { return Find(0); }

std::int32_t DBKey::Next() { return m_record == UINT32_MAX ? dbNone : Find(m_record + 1); }

std::optional<std::uint32_t> DBKey::GetLastRecNum() const {
    return ReadOrElse<std::optional<std::uint32_t>>(0u, std::nullopt, [&] {
        ThrowIfKeyIsRefused();
        Statement last("SELECT max(rec) FROM raw WHERE file = 1 AND tab = ?");
        last.Bind(1, m_table).Step();
        return static_cast<std::uint32_t>(last.Int(0));
    });
}
