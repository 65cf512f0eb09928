/*
 * Checks the helpers that turn payroll values into the form the service expects and those that ask
 * the surroundings for a state. Conversions of amounts, dates, addresses and XML depend on their
 * arguments alone and run through tables of cases. The others need a fixture, because their result
 * comes from an ini file, the clock, a library, a permission or the preferences. Each of those
 * tests sets that state first, calls the helper, and then changes one thing at a time to see the
 * result follow.
 */
#include "service/putils.h"

#include "foundation/selectpayrollform.h"
#include "host/commandhub/desktop.h"
#include "host/companysettings/prefs.h"
#include "host/dialogkit/fields.h"
#include "host/hostshell/application.h"
#include "host/hostshell/permissions.h"
#include "host/ledgerentries/name.h"
#include "host/windows/clock.h"
#include "host/windows/libraries.h"
#include "resources/texts/employeerecords.h"
#include "resources/texts/settings.h"
#include "tests/fixture/fixture.h"

#include <stdexcept>

namespace {

// The value counts hundred-thousandths of a per cent, so 525000 stands for 5.25 per cent and
// 10000000 for 100.
BalType Percent(std::int64_t hundredThousandths) {
    return {BalType::Quantity | BalType::Percentage, hundredThousandths};
}

TEST(PayrollNumbers, AmountsAsWholeNumbers) {
    struct Case {
        BalType amount;
        std::int32_t maxDecimals;
        std::uint64_t number;
        std::uint32_t decimals;
    };
    // Quantities have five decimals, which makes 12500 the number 0.125.
    const BalType eighth{BalType::Quantity, 12500};
    // The result is number divided by ten to the power of decimals, without trailing zeros: 12.50
    // becomes 125 with 1 decimal. A maxDecimals of 0 sets no limit. Otherwise the value is rounded
    // first, so 0.125 with at most 2 gives 13 and 2, and 0.99999 becomes 1.00 and then 1 with
    // none. Negative amounts yield 0.
    for (const Case& one :
         {Case{BalFromCents(1250), 0, 125, 1},
          {BalFromCents(300), 0, 3, 0},
          {BalFromCents(110), 5, 11, 1},
          {eighth, 0, 125, 3},
          {eighth, 2, 13, 2},
          {eighth, 1, 1, 1},
          {BalFromCents(0), 0, 0, 0},
          {BalFromCents(-5), 0, 0, 0},
          {BalType(), 0, 0, 0},
          {BalFromCents(999999999999999), 0, 999999999999999, 2},
          {{BalType::Quantity, 99999}, 2, 1, 0}}) {
        // Both start at 7 so that a result of 0 proves the function has written it.
        std::uint64_t number = 7;
        std::uint32_t decimals = 7;
        EXPECT_EQ(Bal2WholeNumber(one.amount, one.maxDecimals, number, decimals), 0u);
        EXPECT_EQ(number, one.number);
        EXPECT_EQ(decimals, one.decimals);
    }
}

TEST(PayrollNumbers, RatesAreGivenInPerCent) {
    struct Case {
        BalType amount;
        std::uint64_t number;
        std::uint32_t decimals;
        std::uint32_t taxTable;
    };
    // The tax table rate is the per cent figure times 1000, so 5.25 gives 5250. A plain amount is
    // read as per cent too. The last case would give more than 32 bits can hold and ends at the
    // largest value, 4294967295.
    for (const Case& one :
         {Case{Percent(525000), 525, 2, 5250},
          {Percent(500000), 5, 0, 5000},
          {Percent(10000000), 100, 0, 100000},
          {BalFromCents(525), 525, 2, 5250},
          {BalFromCents(500000000001), 500000000001, 2, 4294967295}}) {
        std::uint64_t number = 0;
        std::uint32_t decimals = 0;
        Bal2WholeNumberRate(one.amount, 0, number, decimals);
        EXPECT_EQ(number, one.number);
        EXPECT_EQ(decimals, one.decimals);
        EXPECT_EQ(Bal2TaxTableRate(one.amount), one.taxTable);
    }
}

TEST(PayrollTexts, DatesAreReadPartByPart) {
    struct Case {
        const char* text;
        std::int32_t month, day, year;
    };
    // Month and day take at most two digits each, and a separator may be absent. In "123/4/2024"
    // the month is 12, the day is the remaining 3, and the year is 4, where the next slash stops
    // it. Parts that are missing or not numeric become 0.
    for (const Case& one :
         {Case{"12/31/2024", 12, 31, 2024},
          {"1/2/2024", 1, 2, 2024},
          {"123/4/2024", 12, 3, 4},
          {"12312024", 12, 31, 2024},
          {"5/6", 5, 6, 0},
          {"", 0, 0, 0},
          {"a/b/c", 0, 0, 0}})
        EXPECT_EQ(MakeDateFromString(one.text), DateType32(one.month, one.day, one.year)) << one.text;
    EXPECT_TRUE(MakeDateFromString(nullptr).IsZero());
}

TEST(PayrollTexts, AddressesKeepPlusSigns) {
    // The flag decides how a blank is written, as a plus sign or as %20. A real plus sign becomes
    // %2B either way, so the two stay distinguishable. Text that is already encoded is encoded
    // again, as "%20" shows.
    EXPECT_EQ(URLEncode("a b+c&d", true), "a+b%2Bc%26d");
    EXPECT_EQ(URLEncode("a b+c", false), "a%20b%2Bc");
    EXPECT_EQ(URLEncodeSignature("x+/=", true), "x%2B%2F%3D");
    EXPECT_EQ(URLEncode("%20", true), "%2520");
    EXPECT_EQ(AssembleUniqueID(12, 4294967295u), "12-4294967295");
    EXPECT_STREQ(AlphabetMap(26), "Z");
    // Letters are counted from 1, and a number outside 1 to 26 gives an empty text rather than a
    // null pointer.
    for (const std::int32_t none : {-1, 0, 27}) EXPECT_STREQ(AlphabetMap(none), "");
}

TEST(PayrollTexts, PairsComeFromTheTopElement) {
    ValuePairs pairs;
    ASSERT_TRUE(SetValuePairsFromXML(pairs, u"<a n:Fee=\"5 &amp; 6\" empty=\"\"><b y=\"2\"/></a>"));
    // The two pairs are Fee, stored without its prefix, and empty. Attributes of the inner element
    // are not taken.
    ASSERT_EQ(pairs.size(), 2u);
    EXPECT_STREQ(GetValueFromValuePairs(pairs, "Fee", 0), "5 & 6");
    EXPECT_STREQ(GetValueFromValuePairs(pairs, "FEE", 1), "5 & 6");
    // The last argument 0 makes the case of the name count, so "fee" fails where "FEE" with 1
    // succeeded. An empty value is looked up as if the pair did not exist.
    for (const char* none : {"fee", "y", "empty"}) EXPECT_EQ(GetValueFromValuePairs(pairs, none, 0), nullptr) << none;
    // Unreadable XML also removes the pairs of the earlier call, so no old values remain after a
    // failure.
    EXPECT_FALSE(SetValuePairsFromXML(pairs, u"<a x=\"1\">"));
    EXPECT_TRUE(pairs.empty());
    EXPECT_FALSE(SetValuePairsFromXML(pairs, nullptr));
}

using PayrollEnvironment = PayrollTest;

TEST_F(PayrollEnvironment, TestDateNeedsEightCharacters) {
    EXPECT_TRUE(GetPayrollTestDate().IsZero());
    // The file is rewritten in each round and the new text must take effect, so the date may not
    // be remembered between calls. Seven characters give the zero date.
    for (const auto& [text, date] : {std::pair("20240131", DateType32(1, 31, 2024)), {"2024013", DateType32()}}) {
        WriteFile("VXData.ini", std::string("[debugging]\nPayrollTestDateYYYYMMDD=") + text);
        EXPECT_EQ(GetPayrollTestDate(), date);
    }
    Clock::Stop(SystemTime{2024, 2, 3, 4, 5, 6, 7});
    EXPECT_EQ(GetDateTimeStamp(), "2024-02-03T04:05:06");
}

TEST_F(PayrollEnvironment, RealmCountsAsUnhealthyIfTheCheckCannotRun) {
    EXPECT_EQ(CheckRealmUnhealthy(), 0);
    LibraryTable::Set<std::uint8_t()>(
        "tenancy.dll", "CheckForLegacyRealm", []() -> std::uint8_t { throw std::runtime_error("broken"); });
    EXPECT_EQ(CheckRealmUnhealthy(), 1);
    EXPECT_TRUE(log.Has("CheckRealmUnhealthy: Error while calling CheckForLegacyRealm. Exception: broken"));
    // The function is removed before its library, so that a missing function and a missing library
    // are tested separately.
    LibraryTable::Remove("tenancy.dll", "CheckForLegacyRealm");
    EXPECT_EQ(CheckRealmUnhealthy(), 1);
    LibraryTable::Remove("tenancy.dll");
    EXPECT_EQ(CheckRealmUnhealthy(), 1);
}

TEST_F(PayrollEnvironment, ContradictingDatesAreWarnedAbout) {
    const DateType32 early(1, 1, 2020), late(2, 1, 2020);
    desk.Answer(text::OriginalHireDateTooLate);
    desk.Answer(text::LeaveDatesInWrongOrder);
    EXPECT_EQ(HrWarnEmployeeHireOrigHireDates(early, late), 1);
    EXPECT_EQ(HrWarnEmployeeLeaveDates(late, early), 1);
    // A warning returns 1, so a sum of 0 means that none of the four calls warned: dates in the
    // right order, equal dates, and a missing date on either side.
    EXPECT_EQ(HrWarnEmployeeHireOrigHireDates(late, early) + HrWarnEmployeeHireOrigHireDates(late, late) +
                  HrWarnEmployeeHireOrigHireDates({}, late) + HrWarnEmployeeLeaveDates(early, {}),
              0);
}

TEST(SelectedForm, IsBoundToAField) {
    SelectPayrollForm form;
    // The binder works on the form itself and the test owns it. It is declared after the form, so
    // it is destroyed first.
    const std::unique_ptr<FOBinder<std::int16_t>> binder(form.GetFormBinder());
    EXPECT_EQ(binder->getter(), 6);
    EXPECT_EQ(binder->setter(9, {}), 0);
    EXPECT_EQ(form.GetFormA(), 9);
}

using PayrollSwitch = GarageTest;

TEST_F(PayrollSwitch, TurnsPayrollOnUnlessSomethingForbidsIt) {
    GetPreferences()->SetPayrollSetting(PayrollOff);
    PrefsWriteAll(PrefGroupCompany);
    // Multi-user mode and the refused approval are tried one after the other; each must keep
    // payroll off by itself.
    GetApplicationState().multiUser = true;
    TurnOnPayrollPrefIfNecessary();
    EXPECT_FALSE(PayrollIsIntegrated());
    desk.Answer(text::TurnOnPayrollInSingleUserMode);
    ShowMUMessageIfNecessary();
    GetApplicationState().multiUser = false;
    SetLaunchApproval(ProgramFeature::Payroll, false);
    TurnOnPayrollPrefIfNecessary();
    EXPECT_FALSE(PayrollIsIntegrated());
    SetLaunchApproval(ProgramFeature::Payroll, true);
    TurnOnPayrollPrefIfNecessary();
    EXPECT_TRUE(PayrollIsIntegrated());
    ShowMUMessageIfNecessary(); // shows nothing once payroll is on
}

TEST_F(PayrollSwitch, EmployerIDGuideButtonsAndToolBar) {
    GetPreferences()->SetEmpID("12-34 56789");
    EXPECT_EQ(GetEmpIDDigits(), "123456789");
    CName fresh;
    EXPECT_FALSE(ShouldHrGuideButtonsBeEnabled(nullptr));
    EXPECT_EQ(log.checks, std::vector<std::string>{"pName"});
    const std::vector<std::int32_t> before = PowerBar();
    // Switching on adds two entries. Switching off must restore the whole list in its old order,
    // not just its length.
    ModifyToolBarPayroll(1);
    EXPECT_EQ(PowerBar().size(), before.size() + 2);
    ModifyToolBarPayroll(0);
    EXPECT_EQ(PowerBar(), before);
}

} // namespace
