/*
 * Checks the conversions between the values of the company file and the elements of OFX messages.
 * Most tests convert a value, compare the text and convert it back, so a loss in either direction
 * shows. Others cover input that has no exact counterpart: empty and missing values, numbers that
 * are too large, unknown codes and texts that do not fit their field. The tests of plain texts,
 * amounts and dates need no fixture, while the rest use one for its clock and log.
 */
#include "mapping/pscutil.h"

#include "foundation/ofxtext.h"
#include "host/ledgerentries/account.h"
#include "host/ofxmodel/ofxmodel.h"
#include "host/wagecalc/employee.h"
#include "tests/fixture/fixture.h"

#include <cstring>

namespace {

// Only blanks at the start or end of a text need the mark "[~", as in " a", which becomes "[~ a".
// Blanks inside, as in "a  b", are sent as they are.
TEST(OfxTexts, RoundTripWithTheirBlanks) {
    const struct {
        const char *vx, *ofx;
    } cases[] = {{"", ""},       {"a", "a"},     {" ", "[~ [~"},         {"   ", "[~   [~"},
                 {" a", "[~ a"}, {"a ", "a [~"}, {" a b ", "[~ a b [~"}, {"a  b", "a  b"}};
    for (const auto& one : cases) {
        EXPECT_EQ(VXStringToOfxString(one.vx), one.ofx);
        EXPECT_EQ(UnwrapOfxString(one.ofx), one.vx);
    }
    EXPECT_EQ(UnwrapOfxString("[~ a"), " a");
    // A mark in the middle ends the text, so what follows it is dropped.
    EXPECT_EQ(UnwrapOfxString("a[~b"), "a");
    EXPECT_EQ(ReadOfxText("^@~*"), "");
    EXPECT_EQ(ReadOfxText("__OFX_EMPTY_STRING__"), "");
    // Reads the number at the start and stops at the first other character. Text without a number
    // gives 0, and a number that is too large becomes the largest 32-bit value.
    EXPECT_EQ(OfxStringToLong(" -12x"), -12);
    EXPECT_EQ(OfxStringToLong("^@~*"), 0);
    EXPECT_EQ(OfxStringToLong("99999999999"), INT32_MAX);
}

TEST(OfxAmounts, RoundTrip) {
    // Amounts of money have two decimals. Quantities have up to five, given as hundred-thousandths
    // without their trailing zeros: 1 and 50000 give "1.5". The first argument is false for a
    // negative value, and the last is true for a percentage.
    const struct {
        BalType amount;
        const char* text;
    } cases[] = {
        {BalFromCents(0), "0.00"},
        {BalFromCents(-1234), "-12.34"},
        {BalFromCents(4'294'967'296), "42949672.96"}, // more than 32 bits of cents
        {BalFromCents(90'071'992'547'409'91), "90071992547409.91"},
        {QntyCreate(true, 1, 50000, false), "1.5"},
        {QntyCreate(false, 0, 1, false), "-0.00001"},
        {QntyCreate(true, 5, 50000, true), "5.5%"},
    };
    for (const auto& one : cases) {
        const OEPayrollAmount amount = VXBalTypeToOfxPayrollAmount(one.amount);
        EXPECT_EQ(amount.GetText(), one.text);
        const BalType back = OfxPayrollAmountToVXBalType(amount);
        EXPECT_EQ(back.value, one.amount.value) << one.text;
        // The flags are compared too, because the same number may be money, a quantity or a
        // percentage.
        EXPECT_EQ(back.flags, one.amount.flags) << one.text;
    }
    // An empty amount stays empty in both directions and does not turn into 0.00.
    EXPECT_TRUE(VXBalTypeToOfxPayrollAmount(refBalEmptyDollar).IsEmpty());
    EXPECT_TRUE(OfxPayrollAmountToVXBalType(VXBalTypeToOfxPayrollAmount(refBalEmptyDollar)).IsEmpty());
    EXPECT_EQ(VXBalTypeToOfxPayrollAmount(BalType()).GetText(), "0.00"); // never entered
    // One hour, one minute and one second must come back exact to the second, although it is sent
    // as an amount.
    EXPECT_EQ(OfxPayrollAmountToVXTime(VXBalTypeToOfxPayrollAmount(TimeType2BalType({3661, 0}))).seconds, 3661);
}

TEST(OfxDates, KeepTheDayInAnyTimeZone) {
    const DateType32 day(12, 31, 2024);
    EXPECT_EQ(VXDateToOfxPayrollDateTime(day).GetText(), "20241231000000[0:PST]");
    EXPECT_EQ(OfxPayrollDateTimeToVXDate(VXDateToOfxPayrollDateTime(day)), day);
    // This moment is already the next day in UTC. The day is taken as it is written, without
    // converting the time zone.
    EXPECT_EQ(OfxPayrollDateTimeToVXDate(*OEDateTimeBase::Read("20241231235959[-8:PST]")), day);
    EXPECT_TRUE(VXDateToOfxPayrollDateTime({}).IsEmpty());
    EXPECT_TRUE(OfxPayrollDateTimeToVXDate(OEDateTimeBase()).IsZero());
}

class OfxValues : public PayrollTest {};

TEST_F(OfxValues, QuartersOfTheYear) {
    StopClockAt(DateType32(8, 15, 2024));
    // A null date stands for today, and August is in the third quarter.
    EXPECT_EQ(DateToQuarterNumber(NullDate), 3);
    EXPECT_EQ(DateToQuarterNumber(DateType32(12, 31, 1999)), 4);
    DateType32 date(2, 3, 2001);
    // There is no quarter 5, so month and day stay and only the year moves to the current one. For
    // a real quarter, the last argument chooses its last day over its first.
    EXPECT_EQ(GetQuarterDateOfCurrentYear(date, 5, true), DateType32(2, 3, 2024));
    EXPECT_EQ(GetQuarterDateOfCurrentYear(date, 1, false), DateType32(1, 1, 2024));
    EXPECT_EQ(GetQuarterDateOfCurrentYear(date, 1, true), DateType32(3, 31, 2024));
    EXPECT_EQ(GetQuarterDateOfCurrentYear(date, 4, true), DateType32(12, 31, 2024));
    // The function also changes the date that it is given, so the variable holds the result of the
    // last call.
    EXPECT_EQ(date, DateType32(12, 31, 2024));
}

TEST_F(OfxValues, TrackingTypesHaveLinesOnForms) {
    const std::pair<std::int32_t, std::int32_t> cases[] = {
        {0, 0}, {4, 4}, {6, 5}, {15, 14}, {17, 15}, {19, 16}, {29, 17}, {45, 18}, {57, 30}, {99, 72}};
    for (const auto& [tracking, line] : cases) {
        EXPECT_EQ(VXW2TrackingToOfxTaxFormLine(tracking), line);
        EXPECT_EQ(OfxTaxFormLineToVXW2Tracking(static_cast<OETaxFormLine>(line)), tracking);
    }
    EXPECT_EQ(log.Count(Util::LogError), 0);
    std::int64_t errors = 0;
    // Each of these gives 0 and logs one error. Tracking type 0 also gives 0, but without an
    // error.
    for (const std::int32_t without : {5, 16, 18, 20, 28, 30, 44, 100}) {
        EXPECT_EQ(VXW2TrackingToOfxTaxFormLine(without), 0);
        EXPECT_EQ(log.Count(Util::LogError), ++errors) << without;
    }
    // One more than the highest line in the table above, so no tracking type belongs to it.
    EXPECT_EQ(OfxTaxFormLineToVXW2Tracking(73), 0);
    EXPECT_TRUE(log.Has("PS_ERROR: Cannot convert OFX TAXFORMLINE to VX w2 tracking type.\n"));
}

TEST_F(OfxValues, PairsAreFoundFromBothSides) {
    std::uint16_t found = 0;
    // The first argument selects the side to search: true finds 3 for 24, and false finds 365 for
    // 0.
    EXPECT_TRUE(LookupPairTable(true, ofxPayPeriods, 24, 9, found));
    EXPECT_EQ(found, 3);
    EXPECT_TRUE(LookupPairTable(false, ofxPayPeriods, 0, 9, found));
    EXPECT_EQ(found, 365);
    // Without a match the result is false, and the output gets the default, here 9, instead of
    // keeping its old value.
    EXPECT_FALSE(LookupPairTable(true, ofxPayPeriods, 13, 9, found));
    EXPECT_EQ(found, 9);
    EXPECT_FALSE(LookupPairTable(true, ofxPayPeriods, 0xFFFF, 9, found));
    EXPECT_FALSE(LookupPairTable(true, nullptr, 24, 8, found));
    EXPECT_EQ(found, 8);
}

TEST_F(OfxValues, DepositAccountsRoundTrip) {
    DirDepAcctTag account;
    std::memcpy(account.routingNumber, "0123456789", 10); // fills its field
    std::strcpy(account.accountNumber, "77");
    const auto sent = VXDirectDepositAccountInfoToOfx(BalFromCents(250), "Bank ", "0123456789", "778899", 2);
    ASSERT_TRUE(sent);
    DirDepAcctTag back;
    ASSERT_TRUE(OfxDirectDepositAccountToVX(*sent, back));
    EXPECT_STREQ(back.name, "Bank ");
    // Ten digits leave no room for a terminator, so the field is compared as bytes and not as a
    // string.
    EXPECT_EQ(std::memcmp(back.routingNumber, account.routingNumber, 10), 0);
    EXPECT_STREQ(back.accountNumber, "778899");
    EXPECT_EQ(back.kind, 2);
    EXPECT_EQ(back.amount.value, 250);

    // An account number that doesn't fit is rejected, because truncating it would give a different account.
    OEDirectDepositAccount other;
    other.SetAccountName("Other");
    other.SetBankAccountTo(new OEBankAccount);
    other.GetBankAccountTo()->SetAccountID(std::string(28, '9'));
    EXPECT_FALSE(OfxDirectDepositAccountToVX(other, back));
    // The name still being the old one shows that a rejected account writes nothing, not even the
    // fields that would fit.
    EXPECT_STREQ(back.name, "Bank ");
    // Absent elements leave their fields unchanged, and names are truncated at a character boundary.
    other.GetBankAccountTo()->SetAccountID("5");
    // In UTF-8 the last character takes two bytes, so the name has 33. It is dropped whole, which
    // leaves 31 and no half character.
    other.SetAccountName(std::string(31, 'x') + "\u00e9");
    EXPECT_TRUE(OfxDirectDepositAccountToVX(other, back));
    EXPECT_EQ(std::string(back.name), std::string(31, 'x'));
    EXPECT_STREQ(back.accountNumber, "5");
    EXPECT_EQ(std::memcmp(back.routingNumber, account.routingNumber, 10), 0);
    other.GetBankAccountTo()->SetAccountType(0);
    EXPECT_TRUE(OfxDirectDepositAccountToVX(other, back));
    // Type 0 is accepted, but it becomes -1, unlike the 2 that came back unchanged above.
    EXPECT_EQ(back.kind, -1);
}

} // namespace
