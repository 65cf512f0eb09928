#include "host/filingbridge/blobs.h"

#include "host/corekit/status.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"
#include "host/storehost/rows.h"
#include "host/storehost/statement.h"

#include <cstring>
#include <string_view>

namespace {

const PlainTable blobs("CREATE TABLE IF NOT EXISTS blob(rec INTEGER PRIMARY KEY AUTOINCREMENT, "
                       "name TEXT NOT NULL UNIQUE, bytes BLOB NOT NULL);");

[[maybe_unused]] const bool known = [] {
    RowSource rows{.from = "blob b", .record = "b.rec", .kinds = {{RowKind::Blobs, ""}}};
    rows.Add(Col::BlobName, {"b.name", FieldKind::Text});
    RegisterRows(std::move(rows));
    return true;
}();

constexpr std::uint64_t maxNameLength = 39;

std::uint64_t saves = 0;

// Returns the result of `work`. A storage error is logged and returned as a failure.
template <class Work>
std::int32_t Try(StoreOperation operation, const Util::TString& name, Work work) {
    if (!CompanyFile::Active() || name.IsEmpty() || name.GetLength() > maxNameLength) return Util::Status::Failure;
    try {
        if (HasRefusals() && IsRefused(operation, {.table = "blob"}) != 0) {
            throw StoreError(StoreError::Kind::Refused, "The stored data cannot be reached.");
        }
        return work();
    } catch (const StoreError& error) {
        if (operation == StoreOperation::Read) ReportFailedRead(error);
        else CompanyFile::Report(error);
        return Util::Status::Failure;
    }
}

// Calls `use` with the bytes, which are valid only during the call.
template <class Use>
std::int32_t Find(const Util::TString& name, Use use) {
    return Try(StoreOperation::Read, name, [&]() -> std::int32_t {
        Statement find("SELECT bytes FROM blob WHERE name = ?");
        if (!find.Bind(1, std::string_view(name)).Step()) return Util::Status::Failure;
        use(find.Text(0));
        return 0;
    });
}

} // namespace

std::int32_t BlobUnprotectedStorage::Save(Util::TString name, std::int32_t size, const void* data) {
    if (size < 0 || (size > 0 && !data)) return Util::Status::Failure;
    return Try(StoreOperation::Write, name, [&] {
        const std::string_view bytes(static_cast<const char*>(data), static_cast<std::size_t>(size));
        Statement store("INSERT INTO blob(name, bytes) VALUES(?, ?) "
                        "ON CONFLICT(name) DO UPDATE SET bytes = excluded.bytes");
        store.Bind(1, std::string_view(name)).BindBytes(2, bytes).Step();
        ++saves;
        return 0;
    });
}

std::int32_t BlobUnprotectedStorage::GetSize(Util::TString name, std::uint64_t& size) {
    return Find(name, [&](std::string_view bytes) { size = bytes.size(); });
}

std::int32_t BlobUnprotectedStorage::GetData(Util::TString name, std::uint64_t& size, void* buffer) {
    return Find(name, [&](std::string_view bytes) { size = bytes.copy(static_cast<char*>(buffer), size); });
}

std::int32_t BlobUnprotectedStorage::Delete(Util::TString name) {
    return Try(StoreOperation::Write, name, [&] {
        RunSql("DELETE FROM blob WHERE name = ?", std::string_view(name));
        return 0;
    });
}

std::uint64_t BlobUnprotectedStorage::SaveCount() { return saves; }

Util::TString BlobUnprotectedStorage::ReadLatestPaycheckActionDateFromBlob() {
    Util::TString date;
    Find("LatestPaycheckActionDate", [&](std::string_view text) { date = text; });
    return date;
}
