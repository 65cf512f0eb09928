#include "host/ledgerentries/account.h"

#include "host/ledgerentries/hooks.h"
#include "host/recordstore/lists.h"
#include "host/small/statereset.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/statement.h"

namespace {
struct SpecialAccountInfo {
    std::int16_t kind;
    const char* name;
    std::int16_t type;
};
constexpr SpecialAccountInfo specialAccounts[] = {
    {OpeningBalances, "Opening Balances", EquityAccount},
    {PayrollLiabilities, "Payroll Liabilities", OtherLiabilityAccount},
    {PayrollExpenses, "Payroll Expenses", ExpenseAccount},
    {DirectDepositLiabilities, "Direct Deposit Liabilities", OtherLiabilityAccount},
    {ServiceCustomerAsset, "Payroll Service Customer Asset", OtherAssetAccount},
};

void CreateSpecialAccounts() {
    for (const SpecialAccountInfo& special : specialAccounts) {
        CAccnt account(CAccnt::newRecord);
        account.SetName(special.name);
        account.SetType(special.type);
        account.EditFields().special = special.kind;
        account.Save();
    }
}

std::int32_t SpecialRecord(std::int16_t kind) {
    if (kind == 0 || !CompanyFile::Active()) return 0;
    Statement find("SELECT rec FROM account WHERE special = ? AND deleted = 0 ORDER BY rec LIMIT 1");
    return find.Bind(1, kind).Step() ? static_cast<std::int32_t>(find.Int(0)) : 0;
}

[[maybe_unused]] const bool known = [] {
    RegisterList({accountList, "account list", [] { return &AccountRecord::Table().Core(); },
                  [](std::int32_t record) -> std::unique_ptr<CAbstractEdListElement> {
                      return std::make_unique<CAccnt>(record);
                  }});
    CompanyFile::OnCreate(CreateSpecialAccounts);
    return true;
}();
} // namespace

LedgerHooks& GetLedgerHooks() {
    static LedgerHooks hooks;
    return hooks;
}

template class Stored<AccountRecord>;

const RecordTable<AccountRecord>& AccountRecord::Table() {
    static const RecordTable<AccountRecord> table(
        "account",
        ListFields({
            FieldOf("type", &AccountRecord::type),
            FieldOf("special", &AccountRecord::special),
            FieldOf("number", &AccountRecord::number),
            FieldOf("bank_name", &AccountRecord::bankName),
            FieldOf("routing_number", &AccountRecord::routingNumber),
            FieldOf("epay_kind", &AccountRecord::ePayKind),
            FieldOf("foreign_currency", &AccountRecord::foreignCurrency),
        }),
        {"name"});
    return table;
}

CAccnt::CAccnt(std::int32_t record, std::int32_t) { Start(record); }

CAccnt::CAccnt(std::int16_t special, std::int32_t, bool, std::int16_t) { Start(SpecialRecord(special)); }

std::int32_t CAccnt::GetListType() const { return accountList; }

BalType CAccnt::GetEndingBalance() const {
    return IsNotNew() && GetLedgerHooks().endingBalance ? GetLedgerHooks().endingBalance(GetRecNum()) : BalFromCents(0);
}

CAccnt CAccnt::FindSpecial(std::int16_t kind, std::int32_t, std::int32_t, void*) { return CAccnt(SpecialRecord(kind)); }

const StateReset stateReset = StateReset::ToLoadTimeValue(GetLedgerHooks());
