#pragma once
// The bank account of a vendor who is paid by direct deposit.
#include "host/corekit/status.h"
#include "host/corekit/tstring.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

struct VendorAccount {
    std::string guid;
    std::string referenceName;
    std::string routingNumber;
    std::string accountNumber;
    std::int16_t accountType = 0;
};

class DMEDLVendorBankAccountEditElement {
public:
    // Returns Status::NotStored, a success, if there is no such account. The getters are usable after any other
    // success.
    Util::Status Load(std::int32_t id);
    Util::TString GetGuid() const { return m_account.guid; }
    Util::TString GetReferenceName() const { return m_account.referenceName; }
    Util::TString GetRoutingNumber() const { return m_account.routingNumber; }
    Util::TString GetAccountNumber() const { return m_account.accountNumber; }
    std::int16_t GetAccountType() const { return m_account.accountType; }

private:
    VendorAccount m_account;
};

std::int32_t StoreVendorAccount(const VendorAccount& account); // for the program; returns the ID, 0 on failure

#pragma GCC visibility pop
