#include "host/hostbase/texts.h"
#include "host/hostbase/addresses.h"
#include "host/hostbase/codes.h"
#include "host/hostbase/money.h"
#include "host/hostbase/states.h"

#include <gtest/gtest.h>

namespace {

TEST(ParamString, ValuesAreNeverPatterns) {
    EXPECT_EQ(ParamString("%2 and %1, 100%%, %3%x", "a%2", 7), "7 and a%2, 100%, %x");
    char small[6];
    ParamString(small, sizeof small, "%1!", "abcdefgh");
    EXPECT_STREQ(small, "abcde");
    ParamString(small, sizeof small, "abcd%1", "\xC3\xA9"); // no half character
    EXPECT_STREQ(small, "abcd");
}

TEST(Money, IsFormattedByItsKind) {
    const BalType percent = QntyCreate(true, 7, 50000, true);
    struct Case {
        BalType amount;
        const char* shown;
        const char* asData;
    } cases[] = {
        {BalFromCents(-123456789), "-1,234,567.89", "-1234567.89"},
        {BalFromCents(-5), "-0.05", "-0.05"},
        {BalFromCents(100000), "1,000.00", "1000.00"},
        {QntyCreate(true, 1, 37500, false), "1.375", "1.375"},
        {QntyCreate(false, 40, 0, false), "-40.00", "-40.00"},
        {QntyCreate(true, 0, 1, false), "0.00001", "0.00001"},
        {percent, "7.50%", "7.50"},
        {BalType(), "0.00", "0.00"},
        {refBalEmptyDollar, "", ""},
        {{BalType::NotValid, 5}, "", ""},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(Money2Str(c.amount), c.shown);
        EXPECT_EQ(Money2Str(c.amount, 0x2400), c.shown);
        EXPECT_EQ(Money2Str(c.amount, 0x18030), c.asData);
    }
}

TEST(Money, FloatsShowTwoToFiveDecimals) {
    char text[32];
    const std::pair<float, const char*> cases[] = {
        {7.65f, "7.65"}, {3.f, "3.00"}, {0.1234567f, "0.12346"}, {1234.5f, "1234.50"}, {-2.375f, "-2.375"}};
    for (const auto& [value, expected] : cases) {
        Float2String(value, text, 3);
        EXPECT_STREQ(text, expected);
    }
}

TEST(States, NumbersFollowThePostalCodes) {
    for (VxEnumerations::StateType state = 1; state <= StateCount; ++state) {
        EXPECT_EQ(GetStateTypeFromString(StateNameFromStateType(state)), state);
        EXPECT_LT(StateNameFromStateType(state - 1), StateNameFromStateType(state));
    }
    EXPECT_EQ(GetStateTypeFromString("in"), 16);
    for (const char* none : {"", "XX", "INDIANA"}) EXPECT_EQ(GetStateTypeFromString(none), 0);
    EXPECT_EQ(StateNameFromStateType(0), "");
    EXPECT_EQ(StateNameFromStateType(53), "");
}

TEST(Codes, AreChecked) {
    for (const char* good : {"12345", "12345-6789"}) EXPECT_TRUE(IsValidZipUS(good));
    for (const char* bad : {"", "1234", "123456", "12345-", "12345-678", "1234a"}) EXPECT_FALSE(IsValidZipUS(bad));
    EXPECT_TRUE(ACHCheckDigitOK("021000021"));
    for (const char* bad : {"021000022", "000000000", "02100002", "02100002x"}) EXPECT_FALSE(ACHCheckDigitOK(bad));

    char phone[20] = "555.123 4567";
    FormatUSPhoneNumber(phone, sizeof phone);
    EXPECT_STREQ(phone, "(555) 123-4567");
    char extension[20] = "555-123-4567 x9";
    FormatUSPhoneNumber(extension, sizeof extension);
    EXPECT_STREQ(extension, "555-123-4567 x9");

    Util::TString id = "123456789";
    SSNType(id).Normalize();
    EXPECT_EQ(id, "123-45-6789");
    EXPECT_TRUE(SSNType(id).IsValid(1));
    EXPECT_FALSE(FederalIDType(id).IsValid(1));
    id = "123456789";
    FederalIDType(id).Normalize();
    EXPECT_EQ(id, "12-3456789");
    id = "12-34567";
    FederalIDType(id).Normalize();
    EXPECT_EQ(id, "12-34567");
}

TEST(Codes, NumbersMustBeWhole) {
    std::int32_t number = 5;
    std::uint32_t big = 5;
    for (const char* bad : {"", " 1", "1 ", "1.5", "x", "2147483648"}) {
        EXPECT_FALSE(StringToVXTypeConverter::StringToLong(bad, number)) << bad;
    }
    EXPECT_EQ(number, 5);
    EXPECT_TRUE(StringToVXTypeConverter::StringToLong("-12", number));
    EXPECT_EQ(number, -12);
    EXPECT_FALSE(StringToVXTypeConverter::StringToLong("-1", big));
    EXPECT_TRUE(StringToVXTypeConverter::StringToLong("4294967295", big));
    EXPECT_EQ(big, 4294967295u);
}

TEST(Addresses, BlocksAreParsedAndComposed) {
    const AddressBlockParser parsed("Acme\r\n1 Main Street\r\nSalt Lake City, UT 84101-1234\r\n\r\n");
    EXPECT_EQ(parsed.GetAddr1(), "Acme");
    EXPECT_EQ(parsed.GetAddr2(), "1 Main Street");
    EXPECT_EQ(parsed.GetCity(), "Salt Lake City");
    EXPECT_EQ(parsed.GetState(), "UT");
    EXPECT_EQ(parsed.GetZip(), "84101-1234");

    const AddressBlockParser streetOnly("1 Main Street");
    EXPECT_EQ(streetOnly.GetAddr1(), "1 Main Street");
    EXPECT_EQ(streetOnly.GetCity(), "");

    const auto lines = ComposeAddrBlockFromAddrFields({"1 Main Street", "", "Suite 5"}, "Reno", "NV", "89501");
    EXPECT_EQ(lines[1], "Suite 5");
    EXPECT_EQ(lines[2], "Reno, NV 89501");
    EXPECT_EQ(lines[3], "");
    EXPECT_EQ(GetFormalStreetAddr("1 Main Street", "", "Suite 5", "Reno", "NV", "89501"), "1 Main Street Suite 5");
}

} // namespace
