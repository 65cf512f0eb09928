#include "host/storehost/recordtable.h"

#include "host/storehost/statement.h"
#include "tests/storehost/sample.h"

#include <gtest/gtest.h>

#include <limits>

namespace {
struct InMemory : testing::Test {
    InMemory() {
        Samples();
        CompanyFile::Create(":memory:");
    }
    ~InMemory() override {
        ClearRefusals();
        CompanyFile::Close();
    }
};
using RecordTables = InMemory;

SampleRecord Full() {
    SampleRecord record;
    record.name = "Müller \"x\"'; DROP TABLE sample;";
    record.code = std::string("a\0b", 3);
    record.serviceId = std::numeric_limits<std::uint32_t>::max();
    record.small = -32768;
    record.big = std::numeric_limits<std::int64_t>::min();
    record.colour = Colour::Blue;
    record.hidden = true;
    record.amount = {BalType::Quantity | BalType::Percentage, -123456789012345};
    record.hours = {-1, 0};
    record.bits = {1, 0, 255, 0, 0, 0, 0, 0, 0, 7};
    record.entries = {{-1, {0, 12345}, "one", {}, std::numeric_limits<std::int64_t>::min()},
                      {std::numeric_limits<std::int32_t>::max(), {}, std::string(300, 'x'), {}, 1}};
    return record;
}

TEST_F(RecordTables, WhatIsStoredComesBack) {
    for (const SampleRecord& record : {Full(), SampleRecord{}}) {
        const std::uint32_t number = Samples().Insert(record);
        SampleRecord back = Full();   // nothing of what stood there may stay
        ASSERT_TRUE(Samples().Load(number, back));
        EXPECT_TRUE(Samples().Equal(record, back));
        EXPECT_EQ(back.code, record.code);
        EXPECT_EQ(back.entries.size(), record.entries.size());
    }
}
} // namespace
