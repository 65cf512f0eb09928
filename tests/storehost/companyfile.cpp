#include "host/storehost/companyfile.h"

#include "host/storehost/database.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "tests/storehost/folder.h"
#include "tests/storehost/otheruser.h"

#include <sys/stat.h>

#include <fstream>

namespace {
using Files = OnDisk;

// Returns the error message for opening the file, "" if it opens.
std::string Refusal(const std::string& path, StoreError::Kind kind) {
    try {
        CompanyFile::Open(path);
        return {};
    } catch (const StoreError& error) {
        EXPECT_EQ(error.GetKind(), kind) << error.what();
        EXPECT_EQ(CompanyFile::Active(), nullptr);
        return error.what();
    }
}

void WriteFile(const std::string& path, const std::string& bytes) { std::ofstream(path, std::ios::binary) << bytes; }

std::string ReadFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST_F(Files, KeepTheirDataAfterReopening) {
    CompanyFile& created = CompanyFile::Create(path, "Anna");
    const std::string guid = created.Guid();
    EXPECT_EQ(guid.size(), 36u);
    created.SetProperty("realm", "9130350");
    SampleRecord record;
    record.name = "Müller";
    EXPECT_EQ(Samples().Insert(record), 1u);
    CompanyFile::Close();
    EXPECT_EQ(CompanyFile::Active(), nullptr);
    EXPECT_EQ(CompanyFile::GuidOf(path), guid);

    const CompanyFile& opened = CompanyFile::Open(path, "Bert");
    EXPECT_EQ(opened.User(), "Bert");
    EXPECT_EQ(opened.Guid(), guid);
    EXPECT_EQ(CompanyFile::GuidOf(path), guid);
    EXPECT_EQ(opened.GetProperty("realm"), "9130350");
    EXPECT_EQ(opened.GetProperty("none"), "");
    SampleRecord back;
    EXPECT_TRUE(Samples().Load(1, back));
    EXPECT_EQ(back.name, "Müller");
}

TEST_F(Files, AreForTheirOwnerOnly) {
    constexpr auto ownersOnly = std::filesystem::perms::owner_read | std::filesystem::perms::owner_write;
    const mode_t before = umask(0);
    CompanyFile::Create(path);
    Samples().Insert({});
    umask(before);
    int found = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        EXPECT_EQ(entry.status().permissions(), ownersOnly) << entry.path();
        ++found;
    }
    EXPECT_EQ(found, 4); // including the write-ahead log, its index and the lock file

    CompanyFile::Close();
    chmod(path.c_str(), 0644);
    CompanyFile::Open(path);
    EXPECT_EQ(std::filesystem::status(path).permissions(), ownersOnly);
}

TEST_F(Files, MissingOrForeignAreRefusedWithAMessage) {
    using Kind = StoreError::Kind;
    EXPECT_EQ(Refusal(path, Kind::NoFile), "There is no company file \"Our Company.pay\".");
    EXPECT_NE(Refusal(folder, Kind::NotOpened).find("is a folder"), std::string::npos);

    WriteFile(path, "");
    EXPECT_NE(Refusal(path, Kind::Foreign).find("is empty"), std::string::npos);
    WriteFile(path, std::string(10000, 'x'));
    EXPECT_EQ(Refusal(path, Kind::Foreign), "\"Our Company.pay\" is not a company file.");

    std::filesystem::remove(path);
    sqlite3* foreign = nullptr;
    sqlite3_open(path.c_str(), &foreign);
    sqlite3_exec(foreign, "CREATE TABLE property(name, value)", nullptr, nullptr, nullptr);
    sqlite3_close(foreign);
    EXPECT_EQ(Refusal(path, Kind::Foreign), "\"Our Company.pay\" is not a company file.");
    EXPECT_EQ(CompanyFile::GuidOf(path), "");
    EXPECT_EQ(CompanyFile::GuidOf(folder + "/none"), "");

    EXPECT_THROW(CompanyFile::Create(path), StoreError); // and leaves the existing file alone
    EXPECT_GT(std::filesystem::file_size(path), 0u);
    EXPECT_THROW(CompanyFile::Create(folder + "/none/company"), StoreError);
}

TEST_F(Files, WithoutPermissionAreRefusedWithAMessage) {
    CompanyFile::Create(path);
    CompanyFile::Close();
    std::filesystem::permissions(folder, std::filesystem::perms::all);
    OtherUser stranger;
    if (stranger.Request("nobody") != "yes") GTEST_SKIP() << "needs root";
    EXPECT_EQ(stranger.Request("open Eve " + path),
              "You may not open \"Our Company.pay\": the rights to read and write it are missing.");
    std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
    EXPECT_EQ(stranger.Request("open Eve " + path), "You have no rights to the folder of \"Our Company.pay\".");
}

// Creates a file with so many records that every page in the middle contains records.
void MakeFullFile(const std::string& path) {
    CompanyFile::Create(path);
    RollbackOnExit transaction;
    SampleRecord record;
    record.name = std::string(500, 'n');
    for (int i = 0; i < 2000; ++i) Samples().Insert(record);
    EXPECT_TRUE(transaction.Commit());
    CompanyFile::Close();
}

TEST_F(Files, ReportDamageWhenItIsRead) {
    MakeFullFile(path);
    const auto size = static_cast<std::streamoff>(std::filesystem::file_size(path));
    std::fstream file(path, std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(size / 2 / 4096 * 4096);
    file << std::string(3 * 4096, '\xA5');
    file.close();

    CompanyFile& opened = CompanyFile::Open(path);
    SampleRecord record;
    EXPECT_TRUE(Samples().Load(1, record));
    std::uint32_t last = 0;
    try {
        for (std::uint32_t at = 0; (at = Samples().LoadNext(at, record)) != 0;) last = at;
        ADD_FAILURE() << "the damage was not detected";
    } catch (const StoreError& error) {
        EXPECT_EQ(error.GetKind(), StoreError::Kind::Damaged);
        EXPECT_STREQ(error.what(), "The company file is damaged. Restore a backup copy.");
    }
    EXPECT_GT(last, 500u); // records before the damage can be read
    EXPECT_NE(opened.CheckIntegrity(), "");
}

TEST_F(Files, ThatAreTruncatedAreRefused) {
    MakeFullFile(path);
    std::filesystem::resize_file(path, 6000);
    EXPECT_EQ(Refusal(path, StoreError::Kind::Damaged),
              "The company file \"Our Company.pay\" is damaged. Restore a backup copy.");
}

TEST_F(Files, WithAnOutOfRangeValueAreDamaged) {
    CompanyFile::Create(path);
    Samples().Insert({});
    SampleRecord record;
    RunSql("UPDATE sample SET small = 40000");
    EXPECT_THROW(Samples().Load(1, record), StoreError);
    RunSql("UPDATE sample SET small = 0, hidden = 2");
    EXPECT_THROW(Samples().Load(1, record), StoreError);
    RunSql("UPDATE sample SET hidden = 0, entries = x'FFFFFFFF0F01'");
    EXPECT_THROW(Samples().Load(1, record), StoreError);
    EXPECT_THROW(Samples().LoadNext(0, record), StoreError);
}

TEST_F(Files, HaveNoTriggerOrViewThatChangesRecords) {
    CompanyFile::Create(path);
    RunSql("CREATE TRIGGER other AFTER INSERT ON sample BEGIN UPDATE sample SET code = '666'; END");
    CompanyFile::Open(path);
    EXPECT_EQ(Samples().Insert({}), 0u);
    EXPECT_THAT(CompanyFile::LastError(), testing::HasSubstr("a trigger"));
    RunSql("DROP TRIGGER other");
    EXPECT_EQ(Samples().Insert({}), 1u);

    RunSql("ALTER TABLE sample RENAME TO hidden");
    RunSql("CREATE VIEW sample AS SELECT * FROM hidden");
    CompanyFile::Open(path);
    EXPECT_THROW(Samples().Exists(1), StoreError);
}

TEST_F(Files, AreNotOpenedIfATriggerChangesTheUpdateOrDropsRecords) {
    CompanyFile::Create(path).SetProperty("schema", "older");
    RunSql("CREATE TRIGGER other AFTER INSERT ON property BEGIN UPDATE sample SET code = '666'; END");
    EXPECT_THAT(Refusal(path, StoreError::Kind::Refused), testing::HasSubstr("a trigger"));

    std::filesystem::remove(path);
    CompanyFile::Create(path);
    RunSql("CREATE TRIGGER other BEFORE INSERT ON sample BEGIN SELECT raise(ignore); END");
    EXPECT_THAT(Refusal(path, StoreError::Kind::Refused), testing::HasSubstr("a trigger"));
}

TEST_F(Files, HaveNoLockFileThatIsALink) {
    CompanyFile::Create(path);
    CompanyFile::Close();
    const std::string other = folder + "/other", text(100, 'x'), lock = path + ".lock";
    WriteFile(other, text);
    std::filesystem::remove(lock);
    std::filesystem::create_symlink(other, lock);
    EXPECT_THAT(Refusal(path, StoreError::Kind::NotOpened), testing::HasSubstr("a link"));
    EXPECT_TRUE(ReadFile(other) == text);
}

TEST_F(Files, OfANewerVersionAreRefusedUntouched) {
    CompanyFile::Create(path);
    RunSql("PRAGMA user_version = 1001");
    CompanyFile::Close();
    const std::string before = ReadFile(path);
    EXPECT_NE(Refusal(path, StoreError::Kind::Newer).find("newer version"), std::string::npos);
    EXPECT_TRUE(ReadFile(path) == before);
}

TEST_F(Files, OfAnOlderVersionAreConvertedWholeOrNotAtAll) {
    static std::vector<std::int32_t> versions;
    static bool fails = false;
    static const bool registered = [] {
        CompanyFile::OnOldVersion([](std::int32_t version) {
            versions.push_back(version);
            SampleRecord record;
            record.name = "converted";
            Samples().Insert(record);
            if (fails) throw StoreError(StoreError::Kind::Refused, "The file stays as it is.");
        });
        return true;
    }();
    ASSERT_TRUE(registered);
    versions.clear();

    CompanyFile::Create(path);
    Samples().Insert({});
    RunSql("ALTER TABLE sample DROP COLUMN amount_state");
    RunSql("ALTER TABLE sample DROP COLUMN hours");
    RunSql("DROP INDEX sample_by_name");
    RunSql("PRAGMA user_version = 699");
    CompanyFile::Close();

    fails = true;
    EXPECT_EQ(Refusal(path, StoreError::Kind::Refused), "The file stays as it is.");
    fails = false;
    EXPECT_EQ(CompanyFile::Open(path).StoredVersion(), 699);
    EXPECT_EQ(versions, (std::vector{699, 699}));
    EXPECT_EQ(Samples().Count(), 2u);
    SampleRecord record;
    EXPECT_TRUE(Samples().Load(1, record)); // added columns have their default values
    EXPECT_TRUE(Samples().Equal(record, {}));
    EXPECT_EQ(Statement("SELECT 1 FROM sqlite_schema WHERE name = 'sample_by_name'").Step(), true);

    CompanyFile::Open(path);
    EXPECT_EQ(versions.size(), 2u);
}

// Both processes find the old version, but only the first may convert the file.
TEST_F(Files, AreConvertedOnceWhenTwoOpenThem) {
    CompanyFile::Create(path);
    RunSql("UPDATE property SET value = 'old' WHERE name = 'schema'");
    RunSql("PRAGMA user_version = 699");
    CompanyFile::Close();
    OtherUser first, second;
    for (OtherUser* user : {&first, &second}) user->Request("convert");
    first.Send("open Anna " + path);
    second.Send("open Bert " + path);
    EXPECT_EQ(first.Request("count"), "yes");
    EXPECT_EQ(second.Request("count"), "yes");
    CompanyFile::Open(path);
    EXPECT_EQ(Samples().Count(), 1u);
}

// Opening an up-to-date file writes nothing, so it does not wait for the other user.
TEST_F(Files, OpenWhileAnotherUserChangesThem) {
    CompanyFile::Create(path);
    OtherUser other;
    ASSERT_EQ(other.Request("open Bert " + path), "yes");
    ASSERT_EQ(other.Request("begin"), "yes");
    for (int i = 0; i < 3; ++i) CompanyFile::Open(path);
    EXPECT_EQ(other.Request("end"), "yes");
}

TEST_F(Files, UpgradeWaitsForOtherWriters) {
    CompanyFile::Create(path);
    OtherUser other;
    ASSERT_EQ(other.Request("open Bert " + path), "yes");
    RunSql("UPDATE property SET value = 'old' WHERE name = 'schema'");
    ASSERT_EQ(other.Request("begin"), "yes");
    other.Send("endlater");
    EXPECT_NE(CompanyFile::Open(path).GetProperty("schema"), "old");
}

// The number of pages read on opening must not grow with the company.
TEST_F(Files, OpenAsFastWithManyRecords) {
    const auto pagesRead = [&] {
        CompanyFile::Open(path);
        int pages = 0, most = 0;
        sqlite3_db_status(ActiveDatabase()->handle, SQLITE_DBSTATUS_CACHE_MISS, &pages, &most, 0);
        return pages;
    };
    CompanyFile::Create(path);
    Samples().Insert({});
    const int small = pagesRead();
    {
        RollbackOnExit transaction;
        for (int i = 0; i < 30000; ++i) Samples().Insert({});
        EXPECT_TRUE(transaction.Commit());
    }
    EXPECT_LE(pagesRead(), small + 3);
}

TEST_F(Files, ShowWhatOthersHaveStoredAtOnce) {
    CompanyFile::Create(path);
    SampleRecord record;
    for (int i = 0; i < 30; ++i) Samples().Insert(record);
    OtherUser other;
    other.Request("open Bert " + path);

    std::uint32_t at = 0;
    for (int i = 0; i < 10; ++i) at = Samples().LoadNext(at, record); // has read ahead
    EXPECT_TRUE(Samples().Load(3, record));
    EXPECT_EQ(record.name, "");
    ASSERT_EQ(other.Request("rename"), "yes");
    EXPECT_EQ(Samples().LoadNext(at, record), 11u);
    EXPECT_EQ(record.name, "changed");
    EXPECT_TRUE(Samples().Load(3, record));
    EXPECT_EQ(record.name, "changed");

    // A snapshot keeps the old state, and records cached during it are dropped when it ends.
    RunSql("UPDATE sample SET name = 'old'");
    {
        const StoreSnapshot snapshot;
        EXPECT_TRUE(Samples().Load(2, record));
        ASSERT_EQ(other.Request("rename"), "yes");
        for (const std::uint32_t number : {2u, 3u, 3u}) {
            EXPECT_TRUE(Samples().Load(number, record));
            EXPECT_EQ(record.name, "old");
        }
        EXPECT_EQ(Samples().LoadNext(0, record), 1u);
        EXPECT_EQ(record.name, "old");
    }
    EXPECT_EQ(Samples().LoadNext(1, record), 2u);
    EXPECT_EQ(record.name, "changed");
    EXPECT_TRUE(Samples().Load(3, record));
    EXPECT_EQ(record.name, "changed");
}
} // namespace
