#include "host/bankdetails/keypermissions.h"

#include "host/storehost/failedreads.h"
#include "host/storehost/recordtable.h"
#include "host/storehost/rows.h"

namespace {

const RecordTable<KeyPermission>& Permissions() {
    static const RecordTable<KeyPermission> table(
        "key_permission", {
                              FieldOf("pin_reset_key", &KeyPermission::pinResetKey),
                          });
    return table;
}

[[maybe_unused]] const bool known = [] {
    Permissions();
    RowSource rows{.from = "key_permission k", .record = "k.rec", .kinds = {{RowKind::KeyPermissions, ""}}};
    rows.Add(Col::KeyPermission, {"k.rec", FieldKind::UInt32});
    RegisterRows(std::move(rows));
    return true;
}();

} // namespace

Util::Status DMKeyPermissions::IDBKeyPermissions::Load(std::uint32_t number) {
    m_number = 0;
    m_stored = m_now = {};
    if (!CompanyFile::Active()) return Util::Status::GetFailed();
    try {
        const bool found = Permissions().Load(number, m_stored);
        m_number = number;
        m_now = m_stored;
        return found ? Util::Status::Done : Util::Status::NotStored;
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return Util::Status::GetFailed();
    }
}

Util::Status DMKeyPermissions::IDBKeyPermissions::Update() try {
    if (m_number == 0) return Util::Status::GetFailed();
    const bool written = Permissions().Exists(m_number) ? Permissions().Update(m_number, m_stored, m_now)
                                                        : Permissions().Insert(m_now, m_number) != 0;
    if (written) m_stored = m_now;
    return written ? Util::Status::GetSucceeded() : Util::Status::GetFailed();
} catch (const StoreError& error) {
    ReportFailedRead(error);
    return Util::Status::GetFailed();
}
