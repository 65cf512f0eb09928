/*
 * Checks the payroll lock and the named blob storage against an in-memory company file. The
 * fixture opens that file before a test and closes it afterwards, and refusals set up with Refuse
 * make the store deny chosen operations. The lock tests watch what reaches the user through a
 * scripted desk and what the process holds through HeldLocks. The blob test is one sequence, in
 * which later steps depend on what earlier ones saved.
 */
#include "host/filingbridge/blobs.h"
#include "host/filingbridge/payrolllock.h"
#include "host/hostbase/query.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "resources/texts/multiuser.h"
#include "tests/fixture/scripteddesk.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

class FilingBridge : public testing::Test {
protected:
    FilingBridge() { CompanyFile::Create(":memory:"); }
    // Refusals are cleared as well, so one that a test did not use up cannot reach the next test.
    ~FilingBridge() override {
        ClearRefusals();
        CompanyFile::Close();
    }
};

TEST_F(FilingBridge, TellsWhyTheLockFileCannotBeUsed) {
    struct : ScriptedDesk {
        std::int32_t Message(const Box& box) override {
            shown += box.text;
            return 0;
        }
        std::string shown;
    } desk;
    CompanyFile::Report({StoreError::Kind::Failed, "Nothing can be locked."});
    // Two refusals, one for each call below. The text is expected once although both calls fail.
    Refuse(StoreOperation::Lock, {.lock = LockKind::Payroll}, 2, lockUnavailable);
    EXPECT_FALSE(VXPLock().LockFeature(nullptr, false));
    EXPECT_FALSE(VXPLock().LockFeature(nullptr, true));
    EXPECT_EQ(desk.shown, "Nothing can be locked.");
}

TEST_F(FilingBridge, WarnsOfALockInUseOnlyOnRequest) {
    ScriptedDesk desk;
    // Covers the next two attempts; the third one, further down, gets the lock.
    Refuse(StoreOperation::Lock, {.lock = LockKind::Payroll}, 2);
    VXPLock lock;
    LockReturnInfoType info;
    EXPECT_FALSE(lock.LockFeature(&info, false));
    EXPECT_EQ(info.lockStatus, RECORD_IN_USE);
    desk.Answer(text::LockNotTaken);
    EXPECT_FALSE(lock.LockFeature(nullptr, true));
    EXPECT_FALSE(lock.IsLocked());

    ASSERT_TRUE(lock.LockFeature(nullptr, true));
    {
        VXPLock second;
        EXPECT_TRUE(second.LockFeature(nullptr, false)); // the same process
    }
    EXPECT_EQ(HeldLocks().size(), 1u);
    lock.UnlockFeature();
    EXPECT_TRUE(HeldLocks().empty());
}

TEST_F(FilingBridge, KeepsBlobsByName) {
    using Blobs = BlobUnprotectedStorage;
    // The explicit length keeps the zero byte, at which a plain C string would end.
    const std::string bytes("a\0b\xFF", 4);
    ASSERT_EQ(Blobs::Save("SvcMsg_Paystub_12", 4, bytes.data()), 0);
    ASSERT_EQ(Blobs::Save("SvcMsg_Paystub_3", 1, "x"), 0);
    ASSERT_EQ(Blobs::Save("Cloud_Pref_1", 0, nullptr), 0);
    ASSERT_EQ(Blobs::Save("SvcMsg_Paystub_3", 2, "yz"), 0);

    std::uint64_t size = 99;
    EXPECT_EQ(Blobs::GetSize("Cloud_Pref_1", size), 0);
    EXPECT_EQ(size, 0u);
    std::string buffer(8, '-');
    size = buffer.size();
    ASSERT_EQ(Blobs::GetData("SvcMsg_Paystub_12", size, buffer.data()), 0);
    EXPECT_EQ(buffer.substr(0, size), bytes);
    size = 1;
    ASSERT_EQ(Blobs::GetData("SvcMsg_Paystub_3", size, buffer.data()), 0);
    // The buffer still held the four bytes of the previous read, so y replaces the a and the rest
    // stays.
    EXPECT_EQ(buffer, std::string("y\0b\xFF----", 8)); // only as many bytes as the given capacity

    DQEWrapper paystubs;
    paystubs.SetSelect(Col::BlobName.Of(RowKind::Blobs));
    paystubs.SetStatement(Col::BlobName.Of(RowKind::Blobs), SelectOp::BeginsWith, "SvcMsg_Paystub_");
    ASSERT_TRUE(paystubs.DoQuery().Succeeded());
    std::vector<std::string> names;
    for (bool row = paystubs.First(); row; row = paystubs.Next()) names.push_back(paystubs.GetText(0));
    EXPECT_EQ(names, (std::vector<std::string>{"SvcMsg_Paystub_12", "SvcMsg_Paystub_3"}));

    EXPECT_EQ(Blobs::Delete("SvcMsg_Paystub_12"), 0);
    // Deleting an absent name succeeds as well, while asking for its size is an error.
    EXPECT_EQ(Blobs::Delete("SvcMsg_Paystub_12"), 0);
    EXPECT_LT(Blobs::GetSize("SvcMsg_Paystub_12", size), 0);
    EXPECT_LT(Blobs::Save(std::string(40, 'n'), 1, "x"), 0);
    Refuse(StoreOperation::Write, {.table = "blob"});
    EXPECT_LT(Blobs::Save("Cloud_Pref_2", 1, "x"), 0);
}

} // namespace
