#include "app/example/vendors.h"

#include "app/example/names.h"
#include "host/bankdetails/vendoraccount.h"
#include "host/corekit/text.h"
#include "host/ledgerentries/account.h"
#include "host/ledgerentries/name.h"
#include "host/storehost/error.h"
#include "service/featurestatuschange.h"
#include "service/fsfeatures.h"

namespace example {
namespace {

constexpr struct Vendor {
    const char* name;
    const char* routingNumber;
    const char* accountNumber;
    const char* expenses; // the account that is charged
    std::int64_t cents;
    const char* memo;
    bool sendsBills;
} vendors[] = {
    {"Flour & Grain Supply", "011000015", "7700112233", "Supplies", 84'250, "Weekly delivery", false},
    {"Old Oak Insurance", "026009593", "5500667788", "Insurance", 31'000, "Policy 4471", true},
};

bool SetUp(const Vendor& vendor) {
    constexpr std::int16_t checking = 1;
    const VendorAccount bank{
        Util::Guid().str(), "Business account", vendor.routingNumber, vendor.accountNumber, checking};
    const std::int32_t id = StoreVendorAccount(bank);
    CName name;
    if (id == 0 || !name.StringToItem(vendor.name)) return false;
    name.EditFields().directDeposit = {
        {Util::Guid().str(), 0, id, bank.guid, bank.referenceName, bank.routingNumber, bank.accountNumber, checking}};
    CAccnt expenses(CAccnt::newRecord);
    expenses.SetName(vendor.expenses);
    expenses.SetType(ExpenseAccount);
    return name.WriteToDisk(WriteChanged) && expenses.WriteToDisk(WriteNew);
}

} // namespace

void GiveVendorDeposits() {
    const bool bakery = IsOpenCompany(bakeryName);
    if (!bakery && !IsOpenCompany(floristName)) return;
    for (const Vendor& vendor : vendors) {
        if (!SetUp(vendor)) throw StoreError(StoreError::Kind::Failed, "A vendor's bank account could not be stored.");
    }
    if (bakery) PSOnStatusChange(FeatureDD4V, ESG_FS_ACTIVE, 0);
}

std::vector<host::NewVendorPayment> VendorPayments(DateType32 date) {
    std::vector<host::NewVendorPayment> payments;
    for (const Vendor& vendor : vendors) {
        CName name;
        CAccnt expenses;
        if (!name.StringToItem(vendor.name) || !name.GetDirectDepositAccount()) continue;
        expenses.StringToItem(vendor.expenses);
        payments.push_back(
            {name.GetRecNum(), expenses.GetRecNum(), date, vendor.cents, vendor.memo, vendor.sendsBills});
    }
    return payments;
}

} // namespace example
