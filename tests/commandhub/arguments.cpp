#include "host/commandhub/arguments.h"

#include <gtest/gtest.h>

namespace {

std::string AllOf(const char* text) {
    const CArguments arguments{Util::TString(text)};
    std::string all;
    Util::TString name, value;
    for (std::int32_t i = 0; arguments.GetArgument(i, &name, &value); ++i)
        all += "[" + name.str() + "|" + value.str() + "]";
    return all;
}

TEST(Arguments, AreReadFromText) {
    const struct {
        const char* text;
        const char* read;
    } cases[] = {
        {"", ""},
        {"a=b&c=d", "[a|b][c|d]"},
        {"action=show&&scope=topic&", "[action|show][scope|topic]"},
        {"url=a%3Fb%3Dc%26d&t=x=y", "[url|a?b=c&d][t|x=y]"},
        {"one+two=3+4", "[one two|3 4]"},
        {"flag", "[flag|]"},
        {"a=100%&b=%4&c=%zz&d=%2B", "[a|100%][b|%4][c|%zz][d|+]"},
    };
    for (const auto& one : cases) EXPECT_EQ(AllOf(one.text), one.read) << one.text;
}

TEST(Arguments, RoundTripThroughText) {
    CArguments arguments;
    arguments.PutString("text", "a&b=c +%");
    arguments.PutInt("number", -600);
    arguments.PutBool("yes", true);
    arguments.PutDate("day", DateType32(2, 29, 2024));
    const CArguments again{Util::TString(arguments.ToText())};
    EXPECT_EQ(again, arguments);

    std::int32_t number = 0;
    bool yes = false;
    DateType32 day;
    EXPECT_EQ(again.GetString("text"), "a&b=c +%");
    EXPECT_TRUE(again.GetInt("number", &number) && again.GetBool("yes", &yes) && again.GetDate("day", &day));
    EXPECT_EQ(number, -600);
    EXPECT_TRUE(yes);
    EXPECT_EQ(day, DateType32(2, 29, 2024));
}

TEST(Arguments, AnAbsentOneLeavesTheOutputUnchanged) {
    const CArguments arguments{Util::TString("Text=x&number=12x")};
    Util::TString text("kept");
    std::int32_t number = 7;
    bool yes = true;
    EXPECT_FALSE(arguments.GetString("text", &text)); // names compare exactly
    EXPECT_FALSE(arguments.GetInt("number", &number));
    EXPECT_FALSE(arguments.GetBool("yes", &yes));
    EXPECT_EQ(text, "kept");
    EXPECT_EQ(number, 7);
    EXPECT_TRUE(yes);
    EXPECT_EQ(arguments.FindAnyCase("text"), "x");
}

} // namespace
