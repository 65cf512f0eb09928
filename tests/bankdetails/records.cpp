#include "host/bankdetails/keypermissions.h"
#include "host/bankdetails/vendoraccount.h"
#include "host/hostbase/enums.h"
#include "host/hostbase/query.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

namespace {

class BankDetails : public testing::Test {
protected:
    BankDetails() { CompanyFile::Create(":memory:"); }
    ~BankDetails() override {
        ClearRefusals();
        CompanyFile::Close();
    }
};

TEST_F(BankDetails, KeepsTheKeyOfEachUser) {
    DMKeyPermissions::IDBKeyPermissions permission;
    EXPECT_EQ(permission.Load(4), Util::Status::NotStored);
    permission.SetPinResetKey("a key");
    ASSERT_TRUE(permission.Update().Succeeded());
    EXPECT_EQ(permission.Load(7), Util::Status::NotStored);
    EXPECT_TRUE(permission.GetPinResetKey().IsEmpty());

    DQEWrapper stored;
    stored.SetTrans(RowKind::KeyPermissions);
    stored.SetSelect(Col::KeyPermission);
    ASSERT_TRUE(stored.DoQuery().Succeeded() && stored.First());
    ASSERT_TRUE(permission.Load(stored.GetUnsignedLong(0)).Succeeded());
    EXPECT_EQ(permission.GetPinResetKey(), "a key");
    EXPECT_FALSE(stored.Next());

    permission.SetPinResetKey("");
    Refuse(StoreOperation::Write, {.table = "key_permission"});
    EXPECT_FALSE(permission.Update().Succeeded());
    Refuse(StoreOperation::Read, {.table = "key_permission"});
    EXPECT_FALSE(permission.Load(4).Succeeded());
    ASSERT_TRUE(permission.Load(4).Succeeded());
    EXPECT_EQ(permission.GetPinResetKey(), "a key");
}

TEST_F(BankDetails, FindsTheAccountOfAVendor) {
    const std::int32_t id = StoreVendorAccount({.routingNumber = "021000021", .accountType = DepositToChecking});
    DMEDLVendorBankAccountEditElement account;
    ASSERT_EQ(account.Load(id), Util::Status::Done);
    EXPECT_EQ(account.GetRoutingNumber(), "021000021");
    EXPECT_EQ(account.Load(id + 1), Util::Status::NotStored);
    EXPECT_FALSE(account.Load(0).Succeeded());

    DQEWrapper any;
    any.SetSelect(DQE::EDLVbaVendor_bank_account_id);
    any.SetExistsOnly();
    EXPECT_TRUE(any.DoQuery().Succeeded());
    EXPECT_TRUE(any.ResultExists());
}

} // namespace
