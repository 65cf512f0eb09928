// The guarantees of host transactions, tested with crashes and full disks.
#include "host/storehost/transactionguards.h"
#include "tests/storehost/folder.h"
#include "tests/storehost/otheruser.h"

#include <chrono>
#include <random>
#include <thread>

namespace {
using Transactions = OnDisk;

std::string Names() {
    std::string names;
    SampleRecord record;
    for (std::uint32_t at = 0; (at = Samples().LoadNext(at, record)) != 0;) names += record.name;
    return names;
}

void Store(const char* name) {
    SampleRecord record;
    record.name = name;
    Samples().Insert(record);
}

TEST_F(Transactions, Nest) {
    CompanyFile& file = CompanyFile::Create(":memory:");
    EXPECT_FALSE(file.End());
    Store("a");
    file.Begin();
    Store("b");
    file.Begin();
    Store("c");
    file.Begin();
    Store("d");
    EXPECT_TRUE(file.End());
    EXPECT_EQ(Names(), "abcd");
    file.Abort(); // also rolls back the inner transaction that committed
    EXPECT_EQ(Names(), "ab");
    Store("e");
    EXPECT_EQ(file.Depth(), 1);
    EXPECT_TRUE(file.End());
    EXPECT_EQ(Names(), "abe");

    file.Begin();
    Store("f");
    Refuse(StoreOperation::End);
    EXPECT_FALSE(file.End());
    EXPECT_EQ(file.Depth(), 0);
    EXPECT_EQ(Names(), "abe");
    Refuse(StoreOperation::Begin);
    EXPECT_FALSE(file.Begin());
    EXPECT_TRUE(RollbackOnExit()); // rolled back at the end of its scope
    EXPECT_EQ(file.Depth(), 0);
}

TEST_F(Transactions, OfOneUserBlockOtherWriters) {
    CompanyFile& file = CompanyFile::Create(path);
    OtherUser other;
    other.Request("open Bert " + path);
    file.Begin();
    Store("a");
    EXPECT_EQ(other.Request("count"), "0");
    other.Request("shorttimeout");
    EXPECT_EQ(other.Request("begin"), "no");
    EXPECT_EQ(other.Request("insert 1 1"), "Another user is changing the company file. Try again in a moment.");

    other.Request("longtimeout");
    other.Send("insert 1 1"); // waits, and gets its turn
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EXPECT_TRUE(file.End());
    EXPECT_EQ(other.Request("count"), "yes");
    EXPECT_EQ(other.Request("begin"), "2");
}

TEST_F(Transactions, WaitForAnotherUsersLongOne) {
    CompanyFile& file = CompanyFile::Create(path);
    OtherUser other;
    other.Request("open Bert " + path);
    ASSERT_EQ(other.Request("begin"), "yes");
    other.Send("endlater");
    EXPECT_TRUE(file.Begin());
}

// The process dies with thousands of changed pages already in the log.
TEST_F(Transactions, OfACrashedProcessAreRolledBack) {
    CompanyFile::Create(path);
    Store("before");
    CompanyFile::Close();
    {
        OtherUser other;
        other.Request("open Bert " + path);
        other.Request("begin");
        other.Request("rename");
        other.Request("begin");
        ASSERT_EQ(other.Request("insert 5000 2000"), "yes");
        other.Request("end");
        EXPECT_GT(std::filesystem::file_size(path + "-wal"), 1000000u);
        other.Kill();
    }
    CompanyFile& file = CompanyFile::Open(path);
    EXPECT_EQ(Names(), "before");
    EXPECT_EQ(file.CheckIntegrity(), "");
    EXPECT_TRUE(file.Begin()); // the write lock was released
}

TEST_F(Transactions, AreAtomicWheneverTheProcessDies) {
    CompanyFile::Create(path);
    CompanyFile::Close();
    std::mt19937 random(20240229);
    std::uint32_t last = 0;
    const auto isDone = [&](int rounds) { return rounds >= 1000 || (rounds >= 8 && last > 0); };
    for (int round = 0; !isDone(round); ++round) { // a busy machine may store nothing at first
        OtherUser other;
        ASSERT_EQ(other.Request("open Bert " + path), "yes");
        other.Send("pairs");
        std::this_thread::sleep_for(std::chrono::microseconds(std::uniform_int_distribution(1000, 60000)(random)));
        other.Kill();
        CompanyFile& file = CompanyFile::Open(path);
        const std::uint32_t count = Samples().Count();
        EXPECT_EQ(count % 2, 0u);
        EXPECT_GE(count, last);
        EXPECT_EQ(file.CheckIntegrity(), "");
        last = count;
        CompanyFile::Close();
    }
    EXPECT_GT(last, 0u);
}

TEST_F(Transactions, OnAFullDiskLeaveTheFileAsItWas) {
    constexpr const char* full =
        "The disk that holds the company file is full. The change was not stored. Free some space and try again.";
    CompanyFile::Create(path);
    Store("before");
    CompanyFile::Close();
    OtherUser other;
    other.Request("open Bert " + path);
    ASSERT_EQ(other.Request("limit 500000"), "yes");
    EXPECT_EQ(other.Request("insert 1000 100000"), full); // one transaction for each insert
    const std::string stored = other.Request("count");

    // After SQLite has rolled back the transaction, its remaining writes must not be stored on their own.
    other.Request("begin");
    other.Request("begin");
    EXPECT_EQ(other.Request("insert 1000 100000"), full);
    EXPECT_NE(other.Request("insert 1 1"), "yes");
    EXPECT_EQ(other.Request("end"), "no");
    EXPECT_EQ(other.Request("end"), "no");
    EXPECT_EQ(other.Request("count"), stored);
    other.Kill();

    CompanyFile& file = CompanyFile::Open(path);
    EXPECT_EQ(std::to_string(Samples().Count()), stored);
    EXPECT_EQ(file.CheckIntegrity(), "");
}
} // namespace
