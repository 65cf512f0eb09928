/*
 * Checks a yes/no company preference: how it is stored, read back and handled when the store
 * throws.
 */
#include "foundation/brantelhelper.h"

#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"
#include "tests/fixture/fixture.h"

using BrantelEdition = GarageTest;

TEST_F(BrantelEdition, IsOnOnlyWhenStoredAsYes) {
    EXPECT_FALSE(BrantelHelper::GetIsBrantelPref());
    DBPreferences::SetCompanyDBPreference("IsBrantelOstrelPayroll", "Yes");
    // "Yes" in mixed case does not count as on, but the value written by the setter does.
    EXPECT_FALSE(BrantelHelper::GetIsBrantelPref());
    EXPECT_TRUE(BrantelHelper::SetIsBrantelPref(true));
    EXPECT_TRUE(BrantelHelper::GetIsBrantelPref());

    // Both helpers must catch what the store throws, return false and log it.
    Refuse(StoreOperation::Read, {.table = "preference"}, 1, refuseByThrowing);
    EXPECT_FALSE(BrantelHelper::GetIsBrantelPref());
    Refuse(StoreOperation::Write, {.table = "preference"}, 1, refuseByThrowing);
    EXPECT_FALSE(BrantelHelper::SetIsBrantelPref(false));
    EXPECT_TRUE(log.Has("BrantelSKU::Failed to get") && log.Has("BrantelSKU::Failed to set"));

    EXPECT_TRUE(BrantelHelper::SetIsBrantelPref(false));
    std::string stored;
    DBPreferences::GetCompanyDBPreference("IsBrantelOstrelPayroll", stored);
    EXPECT_EQ(stored, "NO");
}
