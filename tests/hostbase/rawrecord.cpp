#include "host/hostbase/rawrecord.h"

#include "host/corekit/baltype.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"

#include <gtest/gtest.h>

#include <array>
#include <cstddef>
#include <cstdlib>
#include <cstring>

namespace {
class RawRecords : public testing::Test {
protected:
    RawRecords() { CompanyFile::Create(":memory:"); }
    ~RawRecords() override {
        ClearRefusals();
        CompanyFile::Close();
    }
};

#pragma pack(push, 2)
struct Entry {
    std::int16_t unused;
    char code[3];
    std::int32_t state;
};
struct Image {
    std::uint8_t unused;
    char key[5];
    std::int32_t count;
    std::uint8_t gap;
    Entry* entries;
    std::array<std::uint8_t, 3> bits;
    std::uint8_t amount[9];
};
#pragma pack(pop)

int lists = 0; // the number of lists currently allocated

void* AllocateEntries(std::int32_t count, void* old) {
    if (old) --lists;
    std::free(old);
    if (count < 1) return nullptr;
    ++lists;
    return std::calloc(static_cast<std::size_t>(count), sizeof(Entry));
}

const DataDictInfo& Layout() {
    static const VXDataDict table[] = {
        {dictText, 5, offsetof(Image, key)},
        {dictLong, 0, offsetof(Image, count)},
        {dictAllocator, static_cast<std::int64_t>(reinterpret_cast<std::uintptr_t>(&AllocateEntries)), 0},
        {dictList, offsetof(Image, count), offsetof(Image, entries)},
        {dictText, 3, offsetof(Entry, code)},
        {dictLong, 0, offsetof(Entry, state)},
        {dictEndOfElement, sizeof(Entry), 0},
        {dictArray, 3, offsetof(Image, bits)},
        {dictByte, 0, 0},
        {dictEndOfElement, 1, 0},
        {dictAmount, 0, offsetof(Image, amount)},
        {dictEnd, 0, 0},
    };
    static const DataDictInfo layout(table, 5526);
    return layout;
}

class ImageWithLists {
public:
    Image image{};
    DataDictRecordBuffer buffer{&image, Layout()};
    ~ImageWithLists() { AllocateEntries(0, image.entries); }
};

TEST_F(RawRecords, KeepAnImageFieldByField) {
    ImageWithLists written, read;
    std::strcpy(written.image.key, "KEY1");
    written.image.count = 2;
    written.image.entries = static_cast<Entry*>(AllocateEntries(2, nullptr));
    written.image.entries[1] = {9, "ab", -5};
    written.image.bits = {1, 2, 3};
    written.image.amount[0] = 'A';
    written.image.unused = 7;
    ASSERT_TRUE(DBRecord(1, 48, 1000).Write(written.buffer));
    EXPECT_EQ(DBRecord(1, 48, 1000).GetSize(), 5u + 4 + 2 * 7 + 3 + 9); // no gaps, no addresses

    read.image.count = 1;
    read.image.entries = static_cast<Entry*>(AllocateEntries(1, nullptr));
    ASSERT_EQ(DBRecord(1, 48, 1000).Read(read.buffer), dbFound);
    EXPECT_STREQ(read.image.key, "KEY1");
    EXPECT_EQ(+read.image.count, 2);
    EXPECT_STREQ(read.image.entries[1].code, "ab");
    EXPECT_EQ(+read.image.entries[1].state, -5);
    EXPECT_EQ(+read.image.entries[1].unused, 0);
    EXPECT_EQ(read.image.bits, written.image.bits);
    EXPECT_EQ(read.image.amount[0], 'A');
    EXPECT_EQ(read.image.unused, 0);
}

TEST_F(RawRecords, ThatDoNotFitLeaveTheImageAsItWas) {
    ImageWithLists read;
    std::strcpy(read.image.key, "old");
    read.image.count = 1;
    read.image.entries = static_cast<Entry*>(AllocateEntries(1, nullptr));
    const std::string head = std::string("KEYXX", 5);
    for (const std::string& bytes : {
             std::string(), head, head + std::string("\2\0\0\0", 4),
             head + "\xFF\xFF\xFF\x7F" + std::string(26, 'x'),         // the count exceeds the record's size
             head + std::string("\0\0\0\0", 4) + std::string(13, 'x'), // one byte too many
         }) {
        ASSERT_TRUE(DBRecord(1, 48, 1).Write(bytes.data(), static_cast<std::uint32_t>(bytes.size())));
        EXPECT_EQ(DBRecord(1, 48, 1).Read(read.buffer), dbUnreadable) << bytes.size();
        EXPECT_STREQ(read.image.key, "old");
        EXPECT_EQ(+read.image.count, 1);
        EXPECT_TRUE(+read.image.entries);
    }
    const std::string empty = head + std::string("\0\0\0\0", 4) + std::string(12, 'x');
    DBRecord(1, 48, 1).Write(empty.data(), static_cast<std::uint32_t>(empty.size()));
    EXPECT_EQ(DBRecord(1, 48, 1).Read(read.buffer), dbFound);
    EXPECT_STREQ(read.image.key, "KEYX"); // a text is terminated within its width
    EXPECT_FALSE(+read.image.entries);
}

TEST_F(RawRecords, OfOldFilesAreConvertedToWiderAmounts) {
    static const VXDataDict oldTable[] = {{dictInteger, 4, 0}, {dictOldAmount, 6, 4}, {dictDate, 0, 22}, {0, 0, 0}};
    static const VXDataDict newTable[] = {{dictInteger, 4, 0}, {dictAmount, 0, 4}, {dictDate, 0, 32}, {0, 0, 0}};
    const DataDictInfo old(oldTable, 36), now(newTable, 36);
    const std::uint8_t stored[] = {0xFE, 0xFF, 0xFF, 0xFF, 0, 0x85, 0xFF, 0xFF, 0xFF, 0xFF, 1, 2, 3, 4};
    DBRecord(1, 326, 1).Write(stored, sizeof stored);

    std::array<std::uint8_t, 36> image{};
    EXPECT_EQ(DBRecord(1, 326, 1).Read(DataDictRecordBuffer(image.data(), now)), dbUnreadable);
    ASSERT_EQ(DBRecord(1, 326, 1).Read(DataDictRecordBuffer(image.data(), now, &old)), dbFound);
    std::int32_t item;
    std::memcpy(&item, image.data(), sizeof item);
    EXPECT_EQ(item, -2);
    EXPECT_EQ(BalToCents(BalLoad(image.data() + 4)), -123);
    EXPECT_EQ(image[35], 4);
}

TEST_F(RawRecords, AreWalkedInTheirOrder) {
    const std::uint8_t byte = 1;
    for (const std::uint32_t record : {5u, 1u, 4294967295u, 3u}) {
        EXPECT_TRUE(DBRecord(1, 325, record).Write(&byte, 1));
    }
    DBRecord(1, 326, 2).Write(&byte, 1);
    DBRecord(6, 325, 2).Write(&byte, 1);

    DBKey key(325);
    EXPECT_EQ(key.GetLastRecNum(), 4294967295u);
    ASSERT_EQ(key.First(), dbFound);
    DBKey copy = key;
    std::vector<std::uint32_t> met;
    for (std::int32_t found = dbFound; found == dbFound; found = key.Next()) {
        met.push_back(key.GetRecNum());
        EXPECT_TRUE(DBRecord(1, 325, key.GetRecNum()).Delete());
        EXPECT_FALSE(DBRecord(1, 325, key.GetRecNum()).Delete());
    }
    EXPECT_EQ(met, (std::vector{1u, 3u, 5u, 4294967295u}));
    EXPECT_EQ(copy.GetRecNum(), 1u);
    EXPECT_EQ(copy.Next(), dbNone);
    EXPECT_EQ(key.GetLastRecNum(), 0u); // numbering restarts
    EXPECT_TRUE(DBRecord(6, 325, 2).Exists());
}

TEST_F(RawRecords, PassThroughTheirCallback) {
    struct Flip : DBCallback {
        bool OnRead(std::uint8_t* bytes, std::uint32_t length) override { return Turn(bytes, length); }
        bool OnWrite(std::uint8_t* bytes, std::uint32_t length) override { return Turn(bytes, length); }
        bool Turn(std::uint8_t* bytes, std::uint32_t length) {
            for (std::uint32_t i = 0; i < length; ++i) bytes[i] ^= static_cast<std::uint8_t>(i);
            return succeeds;
        }
        bool succeeds = true;
    } flip;
    const DBRecord record(1, 48, 7, &flip);
    EXPECT_TRUE(record.Write("abc", 3));
    char read[4] = "...";
    EXPECT_EQ(DBRecord(1, 48, 7).Read(read, 2), dbFound);
    EXPECT_STREQ(read, "ac.");
    EXPECT_EQ(record.Read(read, 99), dbFound);
    EXPECT_STREQ(read, "abc");
    flip.succeeds = false;
    EXPECT_FALSE(record.Write("xyz", 3));
    EXPECT_EQ(record.Read(read, 3), dbUnreadable);
    EXPECT_STREQ(read, "abc");
}

TEST_F(RawRecords, DistinguishAbsentFromUnreadable) {
    std::uint8_t byte = 1;
    EXPECT_EQ(DBRecord(6, 74).Read(&byte, 1), dbNone);
    EXPECT_TRUE(DBRecord(6, 74).Write(&byte, 1));
    Refuse(StoreOperation::Read, {.table = "raw", .record = 74});
    EXPECT_EQ(DBRecord(6, 74).Read(&byte, 1), dbUnreadable);
    Refuse(StoreOperation::Write, {.table = "raw"});
    EXPECT_FALSE(DBRecord(6, 74).Write(&byte, 1));
    CompanyFile::Close();
    EXPECT_EQ(DBRecord(6, 74).Read(&byte, 1), dbNone);
    EXPECT_FALSE(DBRecord(6, 74).Write(&byte, 1));
    EXPECT_EQ(DBKey(325).First(), dbNone);
}
} // namespace
