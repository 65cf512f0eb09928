// What a host transaction promises, tried with crashes and full disks.
#include "host/storehost/statement.h"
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
    file.Abort(); // also what ended well inside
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
    EXPECT_TRUE(RollbackOnExit()); // undone at the end of its scope
    EXPECT_EQ(file.Depth(), 0);
}

TEST_F(Transactions, OfOneUserHoldUpTheOthersForAMoment) {
    CompanyFile& file = CompanyFile::Create(path);
    OtherUser other;
    other.Ask("open Bert " + path);
    file.Begin();
    Store("a");
    EXPECT_EQ(other.Ask("count"), "0");
    other.Ask("impatient");
    EXPECT_EQ(other.Ask("begin"), "no");
    EXPECT_EQ(other.Ask("insert 1 1"), "Another user is changing the company file. Try again in a moment.");

    other.Ask("patient");
    other.Tell("insert 1 1"); // waits, and gets its turn
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EXPECT_TRUE(file.End());
    EXPECT_EQ(other.Ask("count"), "yes");
    EXPECT_EQ(other.Ask("begin"), "2");
}

TEST_F(Transactions, WaitForAnotherUsersLongOne) {
    CompanyFile& file = CompanyFile::Create(path);
    OtherUser other;
    other.Ask("open Bert " + path);
    ASSERT_EQ(other.Ask("begin"), "yes");
    other.Tell("endlater");
    EXPECT_TRUE(file.Begin());
}

// The process dies with thousands of changed pages already in the log.
TEST_F(Transactions, OfACrashedProcessNeverHappened) {
    CompanyFile::Create(path);
    Store("before");
    CompanyFile::Close();
    {
        OtherUser other;
        other.Ask("open Bert " + path);
        other.Ask("begin");
        other.Ask("rename");
        other.Ask("begin");
        ASSERT_EQ(other.Ask("insert 5000 2000"), "yes");
        other.Ask("end");
        EXPECT_GT(std::filesystem::file_size(path + "-wal"), 1000000u);
        other.Kill();
    }
    CompanyFile& file = CompanyFile::Open(path);
    EXPECT_EQ(Names(), "before");
    EXPECT_EQ(file.CheckIntegrity(), "");
    EXPECT_TRUE(file.Begin()); // nobody holds the file any more
}

TEST_F(Transactions, AreWholeWheneverTheProcessDies) {
    CompanyFile::Create(path);
    CompanyFile::Close();
    std::mt19937 random(20240229);
    std::uint32_t last = 0;
    const auto isDone = [&](int rounds) { return rounds >= 1000 || (rounds >= 8 && last > 0); };
    for (int round = 0; !isDone(round); ++round) { // a busy machine may store nothing at first
        OtherUser other;
        ASSERT_EQ(other.Ask("open Bert " + path), "yes");
        other.Tell("pairs");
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
    other.Ask("open Bert " + path);
    ASSERT_EQ(other.Ask("limit 500000"), "yes");
    EXPECT_EQ(other.Ask("insert 1000 100000"), full); // each stored by itself
    const std::string stored = other.Ask("count");

    // What was lost with the transaction is not followed by single writes of the rest.
    other.Ask("begin");
    other.Ask("begin");
    EXPECT_EQ(other.Ask("insert 1000 100000"), full);
    EXPECT_NE(other.Ask("insert 1 1"), "yes");
    EXPECT_EQ(other.Ask("end"), "no");
    EXPECT_EQ(other.Ask("end"), "no");
    EXPECT_EQ(other.Ask("count"), stored);
    other.Kill();

    CompanyFile& file = CompanyFile::Open(path);
    EXPECT_EQ(std::to_string(Samples().Count()), stored);
    EXPECT_EQ(file.CheckIntegrity(), "");
}
} // namespace
