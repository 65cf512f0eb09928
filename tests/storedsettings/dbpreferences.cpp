#include "host/storedsettings/dbpreferences.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/filemgr.h"
#include "host/storehost/refuse.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace {
TEST(Preferences, DistinguishAbsentFromEmpty) {
    CompanyFile::Create(":memory:", "Anna");
    std::string value = "before";
    EXPECT_FALSE(DBPreferences::GetCompanyDBPreference("NON_DD_STATE", value).Succeeded());
    EXPECT_EQ(value, "before");
    EXPECT_TRUE(DBPreferences::SetCompanyDBPreference("NON_DD_STATE", "").Succeeded());
    EXPECT_TRUE(DBPreferences::GetCompanyDBPreference("NON_DD_STATE", value).Succeeded());
    EXPECT_EQ(value, "");
    EXPECT_FALSE(DBPreferences::GetCompanyDBPreference("non_dd_state", value).Succeeded());

    Refuse(StoreOperation::Read, {.table = "preference"});
    EXPECT_FALSE(DBPreferences::GetCompanyDBPreference("NON_DD_STATE", value).Succeeded());
    Refuse(StoreOperation::Write, {.table = "preference"});
    EXPECT_FALSE(DBPreferences::SetCompanyDBPreference("NON_DD_STATE", "x").Succeeded());
    Refuse(StoreOperation::Read, {.table = "preference"}, 1, refuseByThrowing);
    EXPECT_THROW(DBPreferences::GetCompanyDBPreference("NON_DD_STATE", value), std::runtime_error);
    CompanyFile::Close();
    EXPECT_FALSE(DBPreferences::SetCompanyDBPreference("NON_DD_STATE", "x").Succeeded());
    EXPECT_FALSE(DBPreferences::GetCompanyDBPreference("NON_DD_STATE", value).Succeeded());
}

TEST(Preferences, AreSeparateForEachUser) {
    std::string folder = (std::filesystem::temp_directory_path() / "prefXXXXXX").string();
    ASSERT_NE(mkdtemp(folder.data()), nullptr);
    const std::string path = folder + "/company";
    Util::TString value;
    CompanyFile::Create(path, "Anna");
    DBPreferences::SetUserDBPreference("MTL_PLUGIN_LAST_SEEN_IN_PAYEE", "01/02/2024");
    EXPECT_FALSE(DBPreferences::GetCompanyDBPreference("MTL_PLUGIN_LAST_SEEN_IN_PAYEE", value).Succeeded());
    CompanyFile::Open(path, "Bert");
    EXPECT_FALSE(DBPreferences::GetUserDBPreference("MTL_PLUGIN_LAST_SEEN_IN_PAYEE", value).Succeeded());
    CompanyFile::Open(path, "Anna");
    EXPECT_TRUE(DBPreferences::GetUserDBPreference("MTL_PLUGIN_LAST_SEEN_IN_PAYEE", value).Succeeded());
    EXPECT_EQ(value, "01/02/2024");
    CompanyFile::Close();
    std::filesystem::remove_all(folder);
}

TEST(FileManager, DescribesTheOpenFile) {
    EXPECT_EQ(DBMgr::DBManager::GetActiveFileMgr(), nullptr);
    DBMgr::SetRealmId("lost");
    CompanyFile::Create(":memory:", "Anna");
    DBMgr::IDBFileMgr* manager = DBMgr::DBManager::GetActiveFileMgr();
    ASSERT_NE(manager, nullptr);
    Util::TString text = "x";
    EXPECT_TRUE(manager->GetRealmId(text).Succeeded());
    EXPECT_EQ(text, "");
    DBMgr::SetRealmId("9130350");
    manager->GetRealmId(text);
    EXPECT_EQ(text, "9130350");

    char id[256];
    EXPECT_TRUE(manager->GetProperty(DBMgr::FileIdProperty, id, sizeof id).Succeeded());
    EXPECT_EQ(id, CompanyFile::Active()->Guid());
    char cut[5];
    EXPECT_TRUE(manager->GetProperty(DBMgr::FileIdProperty, cut, sizeof cut).Succeeded());
    EXPECT_EQ(std::string(cut), std::string(id, 4));
    EXPECT_FALSE(manager->GetProperty(21, id, sizeof id).Succeeded());

    DBMgr::FileMetaData data;
    EXPECT_TRUE(DBMgr::IDBFileMgr::GetFileMetaData(GlueFSSpecTag(), data));
    EXPECT_EQ(data.GetGuid(), id);
    EXPECT_FALSE(DBMgr::IDBFileMgr::GetFileMetaData(GlueFSSpecTag("/nowhere"), data));
    DBMgr::TheConnection().kind = DBMgr::OldIndexFile;
    EXPECT_EQ(manager->GetKind(), DBMgr::OldIndexFile);
    CompanyFile::Create(":memory:");
    EXPECT_EQ(manager->GetKind(), DBMgr::DatabaseFile);
    EXPECT_EQ(manager->GetServerMode(), DBMgr::NoServer);
    CompanyFile::Close();
}
} // namespace
