#include "service/serviceutils.h"

#include "host/companysettings/prefs.h"
#include "host/corekit/remoteconfig.h"
#include "host/small/netstate.h"
#include "host/storehost/refuse.h"
#include "tests/fixture/fixture.h"

#include <cstring>

namespace {

TEST(ServiceTexts, NamedValue) {
    struct Case {
        const char* text;
        const char* name;
        const char* value; // null if not found
    };
    constexpr char pairs[] = "first=1 a&second=\"x & y\"&third=&last=z>w v";
    for (const Case& one :
         {Case{pairs, "first", "1 a"},
          {pairs, "second", "x & y"},
          {pairs, "third", nullptr},
          {pairs, "last", "z>w"},
          {pairs, "none", nullptr},
          {"a=\"open", "a", nullptr},
          {"a=1<b>", "a", "1"},
          {"a", "a", nullptr},
          {"", "a", nullptr}}) {
        char value[16] = "kept";
        EXPECT_EQ(GetNamedValue(one.text, one.name, value, sizeof value), one.value != nullptr) << one.name;
        EXPECT_STREQ(value, one.value ? one.value : "kept") << one.name;
    }
    char small[2] = "k";
    EXPECT_FALSE(GetNamedValue("a=12", "a", small, 2));
    EXPECT_STREQ(small, "k");
    EXPECT_TRUE(GetNamedValue("a=1", "a", small, 2));
    EXPECT_FALSE(GetNamedValue("a=1", "a", small, 0));
    EXPECT_FALSE(GetNamedValue(nullptr, "a", small, 2));
}

TEST(ServiceTexts, DelimitedField) {
    struct Case {
        const char* text;
        std::int32_t field;
        bool keepSpaces, found;
        const char* out;
    };
    for (const Case& one :
         {Case{"a, b ,c", 1, false, true, "b"},
          {"a, b ,c", 1, true, true, " b "},
          {"a, b ,c", 2, false, true, "c"},
          {"a, b ,c", 3, false, false, ""},
          {"a,,c", 1, false, false, ""},
          {"a,,c", 1, true, true, ""},
          {"a,", 1, true, false, ""},
          {"", 0, true, false, ""}}) {
        Util::TString out = "before";
        EXPECT_EQ(GetDelimitedField(one.text, one.field, ',', out, one.keepSpaces), one.found) << one.text;
        EXPECT_EQ(out, one.out) << one.text;
    }
    Util::TString same = "a,b";
    EXPECT_TRUE(GetDelimitedField(same, 1, ',', same, false));
    EXPECT_EQ(same, "b");
}

TEST(ServiceTexts, NumberedArguments) {
    const auto filled = [](const char* message, const auto&... texts) {
        Util::TString out;
        FormatNumberedArgs(out, message, texts...);
        return out.str();
    };
    EXPECT_EQ(filled("%2 before %1, %2", "one", "%1"), "%1 before one, %1");
    EXPECT_EQ(filled("%0 %3 100% %x %", "one"), "%0 %3 100% %x %");
    EXPECT_EQ(filled("%1%2", static_cast<const char*>(nullptr), "b"), "%1b");
}

TEST(ServiceTexts, AppendsWhatFits) {
    char text[6] = "ab";
    EXPECT_STREQ(CopyBlockCat(text, "cdefg", sizeof text), "abcde");
    EXPECT_STREQ(CopyBlockCat(text, "x", sizeof text), "abcde");
    char open[3] = {'a', 'b', 'c'};
    CopyBlockCat(open, "x", sizeof open);
    EXPECT_EQ(std::memcmp(open, "abc", 3), 0);
}

TEST(ServiceTexts, NetworkCallbackTruncatesToItsBuffer) {
    char buffer[4] = "old";
    ZNXCallbackData data{0, buffer, sizeof buffer, "longer"};
    EXPECT_EQ(ZNXCallback(2, &data), 0u);
    EXPECT_STREQ(buffer, "old");
    EXPECT_EQ(ZNXCallback(ZNXStatusText, &data), 0u);
    EXPECT_STREQ(buffer, "lon");
}

TEST(OnlineWork, EndsItsConnections) {
    struct Connection final : OnlineConnection {
        std::int32_t released = 0;
        void Release(std::int32_t how) override { released += how; }
    } connection;
    const std::int32_t before = Disconnects();
    {
        const OnlineConnectionGuard empty;
        OnlineConnectionGuard guard;
        guard.connection = &connection;
    }
    EXPECT_EQ(connection.released, 1);
    EXPECT_EQ(Disconnects(), before + 2);
}

using Funding = GarageTest;

TEST_F(Funding, ModelAppliesOnlyWithItsSwitch) {
    ProcessFundingModel("5D");
    EXPECT_EQ(GetFundingModelFromDB(), 2);
    FileSystem::SetRemoteValue({"Payroll", "EnableNextDayPayroll"}, "1");
    EXPECT_EQ(GetFundingModelFromDB(), 2);
    for (const auto& [text, days] : {std::pair("5D", 5), {"  1D0", 1}, {"3", 3}, {"D", 2}}) {
        EXPECT_TRUE(ProcessFundingModel(text));
        EXPECT_EQ(GetFundingModelFromDB(), days) << text;
    }
    Refuse(StoreOperation::Write, {.table = "preference"});
    EXPECT_FALSE(ProcessFundingModel("5D"));
}

TEST_F(Funding, SickPayFixNeedsPreferenceAndSwitch) {
    EXPECT_FALSE(ApplySickAccrualFix());
    GetPreferences()->SetSickPaySwitchAccrualFix(1);
    EXPECT_TRUE(ApplySickAccrualFix());
    FileSystem::SetRemoteValue({"enableSickPayFeature"}, "0");
    EXPECT_FALSE(ApplySickAccrualFix());
    FileSystem::ClearRemoteValues();
    HidePreferences(true);
    EXPECT_FALSE(ApplySickAccrualFix());
    EXPECT_EQ(GetFundingModelFromDB(), 2);
    HidePreferences(false);
}

} // namespace
