#include "host/corekit/text.h"

#include "host/corekit/format.h"
#include "host/corekit/memory.h"

#include <gtest/gtest.h>
#include <cstdarg>

using Util::CompareStrings;
using Util::FindString;
using Util::FormatText;
using Util::TString;

TEST(Format, WidthsOfTheSpecifiers) {
    const std::int64_t stamp = 0x1'8000'0001;
    const std::pair<std::string, std::string> cases[] = {
        {FormatText("%d", stamp), "-2147483647"},
        {FormatText("%ld %lu", stamp, stamp), "-2147483647 2147483649"},
        {FormatText("%I64d %lld %I64u", stamp, stamp, stamp), "6442450945 6442450945 6442450945"},
        {FormatText("%lX|%08lx|%#x", -1, 0xABC, 255), "FFFFFFFF|00000abc|0xff"},
        {FormatText("%5.5ld|%5.5d|%1.1d|%-4d|%+d|%02d", 42, -7, 3, 5, 6, 7), "00042|-00007|3|5   |+6|07"},
        {FormatText("%hd %hhd", 70000, 300), "4464 44"},
        {FormatText("%*d|%-*d|%.*f", 4, 1, 3, 2, 2, 1.005), "   1|2  |1.00"},
        {FormatText("%1.2f %g %.2f", 1.239, 0.5, 2), "1.24 0.5 2.00"},
        {FormatText("%c%c", 'a', 66), "aB"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
}

TEST(Format, TextsOfAnyType) {
    const char* none = nullptr;
    EXPECT_EQ(FormatText("%s %s %s %s", "a", std::string("b"), TString("c"), none), "a b c (null)");
    EXPECT_EQ(
        FormatText("[%-6.3s|%6s|%.2s]", "abcdef", "xyz", std::string_view("12345").substr(1)), "[abc   |   xyz|23]");
    const char unterminated[] = {'a', 'b', 'c'};
    EXPECT_EQ(FormatText("%.3s", static_cast<const char*>(unterminated)), "abc");
}

// Formats also come from the text tables, so a wrong format must not read beyond the arguments.
TEST(Format, WrongFormats) {
    EXPECT_EQ(FormatText("%s and %d", "one"), "one and %d");
    EXPECT_EQ(FormatText("%s", 5), "5");
    EXPECT_EQ(FormatText("%d", "five"), "five");
    EXPECT_EQ(FormatText("100%% %n %q %", 1), "100% %n %q %");
    EXPECT_EQ(FormatText(nullptr), "");
    EXPECT_EQ(FormatText("%999999999d", 1).size(), 65535u);
}

namespace {
char* FormatVariadic(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    char* text = Util::FormatStringV(format, arguments);
    va_end(arguments);
    return text;
}
} // namespace

TEST(Format, ArgumentList) {
    char* text = FormatVariadic("%ld %s %I64d %.1f %*d", std::int32_t{-5}, "x", std::int64_t{1} << 40, 2.5, 3, 7);
    EXPECT_STREQ(text, "-5 x 1099511627776 2.5   7");
    Util::GetMemoryManager()->Free(text);
    EXPECT_EQ(FormatVariadic(nullptr), nullptr);
}

TEST(Text, Compare) {
    EXPECT_EQ(CompareStrings("a", "a"), 0);
    EXPECT_NE(CompareStrings("a", "A"), 0);
    EXPECT_EQ(CompareStrings("Federal Unemployment", "federal unemployment", Util::CaseIgnored), 0);
    EXPECT_LT(CompareStrings("ab", "ABC", Util::CaseIgnored), 0);
    EXPECT_GT(CompareStrings("\xC3", "z"), 0);
    EXPECT_GT(CompareStrings("\xC3", "z", Util::CaseIgnored), 0);
    EXPECT_EQ(CompareStrings(nullptr, ""), 0);
}

TEST(Text, Find) {
    EXPECT_EQ(FindString("a%1b%2", "%"), 1);
    EXPECT_EQ(FindString("a%1b%2", "%", 2), 4);
    EXPECT_EQ(FindString("a%1b%2", "%", 5), -1);
    EXPECT_EQ(FindString("a", "a", 9), -1);
    EXPECT_EQ(FindString("Payroll Service", "SERVICE"), -1);
    EXPECT_EQ(FindString("Payroll Service", "SERVICE", 0, Util::CaseIgnored), 8);
    EXPECT_EQ(FindString("abc", "abcd", 0, Util::CaseIgnored), -1);
}

TEST(Text, Encodings) {
    EXPECT_EQ(Util::EncodeURIComponent("a b+c/\xC3\xA9~", Util::UriKeepPlus), "a%20b+c%2F%C3%A9~");
    EXPECT_EQ(Util::EncodeURIComponent("a+b", Util::UriEncodePlus), "a%2Bb");
    EXPECT_EQ(Util::XMLEncode("Jos\xC3\xA9 Jos\xE9 \xE2\x82<\xEF\xBF\xBF"), "Jos\xC3\xA9 Jos    &lt; "); // not UTF-8
    EXPECT_EQ(Util::XMLEncode("<a b=\"1\">'&'\x01\n"), "&lt;a b=&quot;1&quot;&gt;&apos;&amp;&apos; \n");

    const std::pair<const char*, const char*> cases[] = {
        {"&lt;&amp;&gt;&quot;&apos;", "<&>\"'"},
        {"&#65;&#x42;&#8364;&#x1F600;", "AB\xE2\x82\xAC\xF0\x9F\x98\x80"},
        {"&amp;lt;", "&lt;"},
        {"a & b; &nbsp; &", "a & b; &nbsp; &"},
        {"&#0;&#xD800;&#x110000;&#;&#x;&#6 5;", "&#0;&#xD800;&#x110000;&#;&#x;&#6 5;"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(Util::XMLDecode(text), expected);
}

TEST(Text, WideAndLines) {
    const BSTR wide = Util::AllocBSTRFromString("Zo\xC3\xAB");
    char* narrow = Util::AllocStringFromBSTR(wide);
    EXPECT_STREQ(narrow, "Zo\xC3\xAB");
    Util::GetMemoryManager()->Free(narrow);
    SysFreeString(wide);

    TString lines("a\r\nb");
    StringConvertCRAndLFToSpaces(lines);
    EXPECT_EQ(lines, "a  b");
}
