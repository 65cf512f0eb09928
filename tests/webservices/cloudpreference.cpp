#include "webservices/cloudpreference.h"

#include "host/filingbridge/blobs.h"
#include "host/storehost/refuse.h"
#include "tests/fixture/fixture.h"

namespace {

using CloudPreferences = GarageTest;

std::unique_ptr<CloudPreference> Load(const char* key) {
    return std::unique_ptr<CloudPreference>(CloudPreference::Load(key));
}

TEST_F(CloudPreferences, TheTypeFollowsFromTheStoredText) {
    EXPECT_EQ(Load("Mode"), nullptr);
    CloudPreference setting;
    setting.SetKey("Mode");
    setting.SetBooleanValue(true);
    EXPECT_FALSE(setting.IsDirty());
    ASSERT_TRUE(setting.Save());
    std::uint64_t size = 0;
    BlobUnprotectedStorage::GetSize("Cloud_Pref_Mode", size);
    EXPECT_EQ(size, 4u);
    EXPECT_EQ(Load("Mode")->GetType(), CloudPreferenceBoolean);
    EXPECT_TRUE(Load("Mode")->GetBooleanValue());
    setting.SetBooleanValue(false);
    EXPECT_TRUE(setting.IsDirty());

    setting.SetStringValue("true");
    EXPECT_TRUE(setting.IsDirty());
    ASSERT_TRUE(setting.Save());
    EXPECT_FALSE(setting.IsDirty());
    EXPECT_EQ(Load("Mode")->GetStringValue(), "true");

    setting.SetStringValue("");
    ASSERT_TRUE(setting.Save());
    EXPECT_EQ(Load("Mode"), nullptr);
}

TEST_F(CloudPreferences, SaveFailsWhenNothingIsStored) {
    CloudPreference setting;
    setting.SetKey(std::string(28, 'k'));
    EXPECT_FALSE(setting.Save());
    setting.SetStringValue("x");
    Refuse(StoreOperation::Write, {.table = "blob"});
    EXPECT_FALSE(setting.Save());
    EXPECT_TRUE(setting.Save());
    for (const std::size_t length : {0u, 29u}) {
        setting.SetKey(std::string(length, 'k'));
        EXPECT_FALSE(setting.Save());
    }
}

} // namespace
