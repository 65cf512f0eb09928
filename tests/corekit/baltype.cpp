#include "host/corekit/baltype.h"

#include "host/corekit/timetype.h"

#include <gtest/gtest.h>
#include <random>

namespace {

constexpr BalType Dollars(std::int64_t cents) { return BalFromCents(cents); }
constexpr BalType Pieces(std::int64_t hundredThousandths) { return {BalType::Quantity, hundredThousandths}; }
constexpr BalType Percent(std::int64_t hundredThousandths) {
    return {BalType::Quantity | BalType::Percentage, hundredThousandths};
}
bool Same(BalType a, BalType b) { return a.flags == b.flags && a.value == b.value; }

} // namespace

void PrintTo(BalType amount, std::ostream* out) { *out << "flags " << int{amount.flags} << " value " << amount.value; }

TEST(BalType, UnsetAndEmptyAmountsCompareAsZero) {
    EXPECT_TRUE(Same(BalType(), {0x20, 0}));
    EXPECT_TRUE(Same(refBalEmptyDollar, {0x30, 0}));
    EXPECT_FALSE(BalType().HasValue());
    EXPECT_FALSE(BalType().IsEmpty());
    EXPECT_EQ(BalType(), Dollars(0));
    EXPECT_EQ((BalType{BalType::NoValue, 500}), Dollars(0));
    EXPECT_FALSE((BalType{BalType::NoValue, 500}).IsNonZero());
}

TEST(BalType, ComparesNumbersAcrossKinds) {
    EXPECT_EQ(Dollars(150), Pieces(150000));
    EXPECT_LT(Dollars(150), Pieces(150001));
    EXPECT_EQ(Percent(500000), Pieces(5000)); // 5% is 0.05
    EXPECT_LT(Dollars(INT64_MAX - 1), BalType_MAX);
    EXPECT_GT(Dollars(INT64_MAX), Pieces(INT64_MAX));
    EXPECT_LT(Dollars(INT64_MIN), Dollars(INT64_MAX));
}

TEST(BalType, SumsHaveAValueAsSoonAsOnePartHas) {
    EXPECT_TRUE(Same(BalAdd(refBalEmptyDollar, Dollars(250)), Dollars(250)));
    EXPECT_TRUE(Same(BalAdd(BalType(), Pieces(5)), Pieces(5)));
    EXPECT_TRUE(Same(BalAdd(Dollars(250), refBalEmptyDollar), Dollars(250)));
    EXPECT_TRUE(Same(BalAdd(refBalEmptyDollar, refBalEmptyDollar), refBalEmptyDollar));
    EXPECT_TRUE(Same(BalSubtract(refBalEmptyDollar, Dollars(250)), Dollars(-250)));
    EXPECT_TRUE(Same(BalAdd(Dollars(100), Pieces(150500)), Dollars(251)));
    EXPECT_TRUE(Same(BalAdd(Percent(500000), Percent(300000)), Percent(800000)));
    EXPECT_TRUE(Same(BalAdd(BalType_MAX, Dollars(1)), BalType_MAX));
    EXPECT_TRUE(Same(-refBalEmptyDollar, refBalEmptyDollar));
    EXPECT_TRUE(Same(BalAbs(Dollars(-5)), Dollars(5)));
    EXPECT_TRUE(Same(-Dollars(INT64_MIN), BalType_MAX));
}

TEST(BalType, ProductsAreRoundedOnce) {
    EXPECT_TRUE(Same(BalMultiply(Dollars(1001), Pieces(50000)), Dollars(501))); // 5.005
    EXPECT_TRUE(Same(BalMultiply(Dollars(-1001), Pieces(50000)), Dollars(-501)));
    EXPECT_TRUE(Same(BalMultiply(Dollars(10000), Percent(620000)), Dollars(620))); // 6.2%
    EXPECT_TRUE(Same(BalMultiply(Dollars(6200), BalDivide(Dollars(20000), Dollars(100000))), Dollars(1240)));
    EXPECT_TRUE(Same(BalMultiply(Dollars(900'000'000'000'000'000), BalDivide(Dollars(100), Dollars(300))),
                     Dollars(300'000'000'000'000'000)));
    EXPECT_TRUE(Same(BalMultiply(Dollars(1), BalDivide(Dollars(1), Dollars(-2))), Dollars(-1)));
    EXPECT_TRUE(Same(BalMultiply(refBalEmptyDollar, Pieces(5)), refBalEmptyDollar));
    EXPECT_TRUE(Same(BalMultiply(Dollars(5), BalType()), Dollars(0)));
    EXPECT_EQ(BalMultiply(Dollars(5), BalDivide(Dollars(1), Dollars(0))).flags, BalType::NotValid);
    EXPECT_EQ(BalMultiply(BalType_MAX, Pieces(200000)).flags, BalType::NotValid);
}

TEST(BalType, Doubles) {
    EXPECT_DOUBLE_EQ(Bal2Double(Dollars(-12345)), -123.45);
    EXPECT_DOUBLE_EQ(Bal2Double(Percent(620000)), 0.062);
    EXPECT_EQ(Bal2Double({BalType::NoValue, 5}), 0);
    EXPECT_TRUE(Same(Double2Bal(1.005, BalDollar), Dollars(101)));
    EXPECT_TRUE(Same(Double2Bal(-2.675, BalDollar), Dollars(-268)));
    EXPECT_TRUE(Same(Double2Bal(1.00499, BalDollar), Dollars(100)));
    EXPECT_TRUE(Same(Double2Bal(1.5, BalQuantity), Pieces(150000)));
    EXPECT_EQ(Double2Bal(1e300, BalDollar).flags, BalType::NotValid);
    EXPECT_EQ(Double2Bal(NAN, BalQuantity).flags, BalType::Quantity | BalType::NotValid);
    std::mt19937_64 random(7);
    for (std::int32_t i = 0; i < 20000; ++i) {
        const BalType amount = Dollars(static_cast<std::int64_t>(random() % 2'000'000'000'000) - 1'000'000'000'000);
        ASSERT_TRUE(Same(Double2Bal(Bal2Double(amount), BalDollar), amount)) << amount.value;
    }
}

TEST(BalType, Decimals) {
    EXPECT_TRUE(Same(BalFromDecimal(1005, 3, BalDollar), Dollars(101)));
    EXPECT_TRUE(Same(BalFromDecimal(-2'674'999, 6, BalDollar), Dollars(-267)));
    EXPECT_TRUE(Same(BalFromDecimal(15, 1, BalQuantity), Pieces(150000)));
    EXPECT_TRUE(Same(BalFromDecimal(INT64_MAX, 2, BalDollar), Dollars(INT64_MAX))); // a double has fewer digits
    EXPECT_TRUE(Same(BalFromDecimal(INT64_MAX, 18, BalDollar), Dollars(922)));
    EXPECT_EQ(BalFromDecimal(INT64_MAX, 1, BalDollar).flags, BalType::NotValid);
    EXPECT_EQ(BalFromDecimal(INT64_MAX, 2, BalQuantity).flags, BalType::Quantity | BalType::NotValid);
}

TEST(BalType, Digits) {
    std::int64_t whole = 0;
    std::uint32_t fraction = 0;
    BalKind kind{};
    ExtractBal(Dollars(-1205), whole, fraction, kind);
    EXPECT_EQ(std::tuple(whole, fraction, kind), std::tuple(12, 5u, BalDollar));
    ExtractBal(Percent(620001), whole, fraction, kind);
    EXPECT_EQ(std::tuple(whole, fraction, kind), std::tuple(6, 20001u, BalQuantity));
    EXPECT_TRUE(Same(QntyCreate(true, 1, 50000, false), Pieces(150000)));
    EXPECT_TRUE(Same(QntyCreate(false, 100, 0, true), Percent(-10000000)));
    BalType rate{0x39, 0};
    rate.SetQty(2, 5);
    EXPECT_TRUE(Same(rate, Pieces(200005)));
}

TEST(BalType, StoredForms) {
    std::uint8_t bytes[10] = {};
    BalStore({0x39, -2}, bytes + 1);
    EXPECT_EQ(bytes[1], 0x39);
    EXPECT_EQ(bytes[2], 0xFE);
    EXPECT_TRUE(Same(BalLoad(bytes + 1), {0x39, -2}));
    const std::uint8_t old[] = {0, 0x9C, 0xFF, 0xFF, 0xFF, 0xFF};
    EXPECT_TRUE(Same(BalLoadOld(old), Dollars(-100)));
}

TEST(TimeType, ConversionToHoursAndBackIsExact) {
    for (std::int32_t seconds = -5000; seconds < 200000; seconds += 7) {
        const TimeType time{seconds, 0};
        ASSERT_EQ(BalType2TimeType(TimeType2BalType(time)).seconds, seconds);
    }
    EXPECT_EQ(TimeType2BalType({5400, 0}).value, 150000);
    EXPECT_TRUE(TimeType2BalType({}).IsEmpty());
    EXPECT_EQ(BalType2TimeType(refBalEmptyDollar), TimeType());
}
