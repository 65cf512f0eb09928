#pragma once
// Accounts of the chart of accounts. Every company has the special ones.
#include "host/corekit/baltype.h"
#include "host/corekit/tstring.h"
#include "host/recordstore/element.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

enum AccountType : std::int16_t {
    BankAccount = 0,
    OtherAssetAccount = 2,
    OtherLiabilityAccount = 7,
    EquityAccount = 9,
    ExpenseAccount = 12,
};

enum SpecialAccount : std::int16_t {
    OpeningBalances = 1,
    PayrollLiabilities = 11,
    PayrollExpenses = 12,
    DirectDepositLiabilities = 18,
    ServiceCustomerAsset = 21, // holds applied excess tax funds
};

enum EPayAccountKind : std::int32_t { EPayAccountNone = 0, EPayAccountChecking = 1, EPayAccountOther = 2 };

struct AccountRecord : ListRecord {
    std::int16_t type = BankAccount;
    std::int16_t special = 0;
    std::string number;   // up to 25 characters; never part of a name
    std::string bankName; // up to 31 characters
    std::string routingNumber;
    std::int32_t ePayKind = EPayAccountNone;
    std::uint8_t foreignCurrency = 0;

    static const RecordTable<AccountRecord>& Table();
};
extern template class Stored<AccountRecord>;

class CAccnt : public CAbstractEdListElement {
public:
    CAccnt() : CAccnt(0) {}
    explicit CAccnt(std::int32_t record, std::int32_t feature = 1);
    CAccnt(std::int16_t special, std::int32_t action, bool, std::int16_t feature); // loads that special account

    std::int32_t GetListType() const override;

    std::int16_t GetType() const { return m_account->type; }
    void SetType(std::int16_t type) { m_account.Set(&AccountRecord::type, type); }
    bool DoAccntTypesMatch(std::int16_t type, std::int16_t = 0) const { return m_account->type == type; }
    Util::TString GetAccountNumber() const { return m_account->number; }
    Util::TString GetQualifiedNameNoANum() const { return GetQualifiedName(); }
    Util::TString GetBankName() const { return m_account->bankName; }
    Util::TString GetRoutingNumber() const { return m_account->routingNumber; }
    std::int32_t GetPayrollEFPBankAccountType() const { return m_account->ePayKind; }
    BalType GetEndingBalance() const; // the sum of the account's transaction lines
    bool IsForeignCurrency() const { return m_account->foreignCurrency != 0; }
    bool IsSpecial(std::int16_t kind) const { return m_account->special == kind; }

    // Returns the account as stored in the file, without this object's unsaved changes.
    CAccnt GetStoredVersion() const { return CAccnt(GetRecNum()); }
    static CAccnt FindSpecial(std::int16_t kind, std::int32_t action = 0, std::int32_t = 0, void* currency = nullptr);

    AccountRecord& EditFields() { return m_account.Edit(); }

protected:
    RecordPart* Part(std::int32_t index) override { return index == 0 ? &m_account : nullptr; }
    void SetItemType(std::int16_t type) override { SetType(type); }

    Stored<AccountRecord> m_account;
};

#pragma GCC visibility pop
