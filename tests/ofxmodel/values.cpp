// Amounts, dates and report texts.
#include "tests/ofxmodel/sample.h"

#include <gtest/gtest.h>

namespace {

TEST(OfxValues, AmountsReadAndWrite) {
    const struct {
        const char* text;
        const char* again; // null = cannot be read
        bool dollar = true;
    } cases[] = {
        {"12.34", "12.34"},
        {"-0.5", "-0.50"},
        {"7", "7.00"},
        {"-.25", "-0.25"},
        {"3.", "3.00"},
        {"+1", "1.00"},
        {"5.50%", "5.5%", false},
        {"1.2345", "1.2345", false},
        {"40.000", "40", false},
        {"^@~*", ""},
        {"", ""},
        {"92233720368547758.07", "92233720368547758.07"},
        {"9223372036854775808", nullptr},
        {"1,000", nullptr},
        {".", nullptr},
        {"-", nullptr},
        {"%", nullptr},
        {"1.2.3", nullptr},
        {"1e5", nullptr},
        {" 1", nullptr},
    };
    for (const auto& one : cases) {
        const std::optional<OEPayrollAmount> amount = OEPayrollAmount::Read(one.text);
        ASSERT_EQ(amount.has_value(), one.again != nullptr) << one.text;
        if (!amount) continue;
        EXPECT_EQ(amount->GetText(), one.again) << one.text;
        EXPECT_EQ(amount->IsDollar(), one.dollar) << one.text;
    }
}

TEST(OfxValues, AmountsCompareAndAdd) {
    OEPayrollAmount none, none2;
    none.SetEmpty();
    none2.SetEmpty();
    EXPECT_FALSE(none == OEPayrollAmount(OEPayrollAmount::DollarType));
    EXPECT_TRUE(none == none2);
    EXPECT_EQ(OEPayrollAmount(12, OEPrecisionInteger(50, 2)), OEPayrollAmount(12, OEPrecisionInteger(500000, 6)));

    OEPayrollAmount sum = none;
    sum.Add(none2);
    EXPECT_TRUE(sum.IsEmpty());
    sum.Add(sample::Dollars(1050));
    sum.Add(none);
    sum.Negate();
    sum.Add(OEPayrollAmount(0, OEPrecisionInteger(12500, 5)));
    EXPECT_EQ(sum.GetText(), "-10.375");
    EXPECT_EQ(sum.GetSign(), -1);
    EXPECT_EQ(sum.GetDigits(), 1037500);
    EXPECT_EQ(sum.GetDecimals(), 5);
}

TEST(OfxValues, DatesReadAndWrite) {
    const struct {
        const char* text;
        const char* again; // null = cannot be read
        std::int64_t seconds = 0;
    } cases[] = {
        {"20240131000000[0:PST]", "20240131000000[0:PST]", 1706659200},
        {"20240131", "20240131000000[0:GMT]", 1706659200},
        {"20240131101530.123[-5:EST]", "20240131101530[-5:EST]", 1706714130},
        {"20240131101530.4000000000[-5:EST]", "20240131101530[-5:EST]", 1706714130},
        {"202401311015[+5.5:IST]", "20240131101500[5.5:IST]", 1706676300},
        {"19691231235959[0]", "19691231235959[0:]", -1},
        {"^@~*", "^@~*"},
        {"", "^@~*"},
        {"20230229", nullptr},
        {"20241301", nullptr},
        {"2024-1-1", nullptr},
        {"20240131250000", nullptr},
        {"2024013110", nullptr},
        {"20240131000000[0:PST", nullptr},
        {"20240131000000[x:PST]", nullptr},
        {"today", nullptr},
    };
    for (const auto& one : cases) {
        const std::optional<OEDateTimeBase> date = OEDateTimeBase::Read(one.text);
        ASSERT_EQ(date.has_value(), one.again != nullptr) << one.text;
        if (!date) continue;
        EXPECT_EQ(date->GetText(), one.again);
        EXPECT_EQ(date->GetTimeT(), one.seconds) << one.text;
    }
}

TEST(OfxValues, ReportTexts) {
    EXPECT_EQ(OEDataConversion::DateTimeToString(sample::Day(5)), "06/06/2024");
    EXPECT_EQ(OEPayrollDataConversion::DirectDepositModeToString(4), "Verified");
    EXPECT_EQ(OEPayrollDataConversion::TaxServiceModeToString(0), "");
    EXPECT_EQ(OEPayrollDataConversion::TaxServiceModeToString(5), "");
}

} // namespace
