#include "host/bankdetails/vendoraccount.h"

#include "host/storehost/failedreads.h"
#include "host/storehost/recordtable.h"
#include "host/storehost/rows.h"

namespace {

const RecordTable<VendorAccount>& Accounts() {
    static const RecordTable<VendorAccount> table(
        "vendor_account",
        {
            FieldOf("guid", &VendorAccount::guid),
            FieldOf("reference_name", &VendorAccount::referenceName),
            FieldOf("routing_number", &VendorAccount::routingNumber),
            FieldOf("account_number", &VendorAccount::accountNumber),
            FieldOf("account_type", &VendorAccount::accountType),
        });
    return table;
}

[[maybe_unused]] const bool known = [] {
    Accounts();
    RowSource rows{.from = "vendor_account v", .record = "v.rec", .kinds = {{RowKind::VendorBankAccounts, ""}}};
    rows.Add(Col::VendorBankAccount, {"v.rec", FieldKind::UInt32});
    RegisterRows(std::move(rows));
    return true;
}();

} // namespace

Util::Status DMEDLVendorBankAccountEditElement::Load(std::int32_t id) {
    m_account = {};
    if (id <= 0 || !CompanyFile::Active()) return Util::Status::GetFailed();
    try {
        const bool found = Accounts().Load(static_cast<std::uint32_t>(id), m_account);
        return found ? Util::Status::Done : Util::Status::NotStored;
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return Util::Status::GetFailed();
    }
}

std::int32_t StoreVendorAccount(const VendorAccount& account) {
    return static_cast<std::int32_t>(Accounts().Insert(account));
}
