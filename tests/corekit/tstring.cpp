#include "host/corekit/tstring.h"

#include "host/corekit/memory.h"
#include "host/corekit/resources.h"
#include "host/corekit/status.h"

#include <gmock/gmock.h>
#include <cstring>
#include <map>
#include <random>

using testing::ElementsAre;
using Util::TString;

namespace {

// The fields of a string's block, read by their fixed offsets.
struct Block {
    std::uint16_t references = 0;
    std::uint8_t flags = 0;
    std::uint8_t overhead = 0;
    std::uint64_t length = 0;
    std::uint64_t size = 0;
    std::uint32_t guard = 0;
    std::uint32_t endGuard = 0;
};
Block BlockOf(const TString& text) {
    const char* start = text.c_str() - 32;
    Block block;
    std::memcpy(&block.references, start, 2);
    std::memcpy(&block.flags, start + 2, 1);
    std::memcpy(&block.overhead, start + 3, 1);
    std::memcpy(&block.length, start + 8, 8);
    std::memcpy(&block.size, start + 16, 8);
    std::memcpy(&block.guard, start + 24, 4);
    std::memcpy(&block.endGuard, start + block.size - 4, 4);
    return block;
}

} // namespace

TEST(TString, BlockLayout) {
    const Block block = BlockOf(TString("abcdef", 3));
    EXPECT_EQ(block.references, 1);
    EXPECT_EQ(block.flags, 1);
    EXPECT_EQ(block.overhead, 36);
    EXPECT_EQ(block.length, 4u);
    EXPECT_EQ(block.size, 40u);
    EXPECT_EQ(block.guard, 0xfdfdfdfdu);
    EXPECT_EQ(block.endGuard, 0xfdfdfdfdu);
    EXPECT_EQ(TString("abcdef", 3), "abc");
    EXPECT_EQ(TString("abc", 100), "abc");
    EXPECT_THROW(TString("abc", UINT64_MAX), std::bad_alloc);

    const Block empty = BlockOf(TString(""));
    EXPECT_EQ(empty.flags, 9);
    EXPECT_EQ(empty.size, 38u);
    EXPECT_EQ(TString("").c_str(), TString::GetEmptyRep());
    EXPECT_EQ(TString(nullptr).c_str(), TString::GetEmptyRep());
}

TEST(TString, SharesUntilChanged) {
    TString a("payroll");
    TString b = a;
    EXPECT_EQ(a.c_str(), b.c_str());
    EXPECT_EQ(BlockOf(a).references, 2);
    b += "!";
    EXPECT_EQ(a, "payroll");
    EXPECT_EQ(b, "payroll!");
    EXPECT_EQ(BlockOf(a).references, 1);
    EXPECT_EQ(BlockOf(b).references, 1);
    EXPECT_GE(BlockOf(b).size, BlockOf(a).size);

    const char* block = a.c_str();
    a += "";
    a += TString();
    a += static_cast<const char*>(nullptr);
    a = *&a;
    EXPECT_EQ(a.c_str(), block);

    TString c;
    c += a;
    EXPECT_EQ(c.c_str(), a.c_str());
    c.Release();
    EXPECT_EQ(BlockOf(a).references, 1);
    EXPECT_EQ(BlockOf(c).references, 1);
    EXPECT_EQ(c.c_str(), TString::GetEmptyRep());
}

TEST(TString, GrowsInSteps) {
    const std::pair<std::uint64_t, std::uint64_t> cases[] = {
        {33, 100}, {64, 100}, {65, 164}, {4095, 4132}, {4096, 4132}, {4097, 8228}, {8191, 8228}, {8192, 12324},
    };
    for (const auto& [need, size] : cases) {
        TString text("a");
        text.MakeWritable(false, need);
        EXPECT_EQ(BlockOf(text).size, size) << need;
        EXPECT_EQ(BlockOf(text).endGuard, 0xfdfdfdfdu);
        EXPECT_EQ(text, "a");
    }
    TString shared("a");
    TString other = shared;
    other.MakeWritable(false, 8192);
    EXPECT_EQ(BlockOf(other).size, 12324u);
    other = shared;
    other.MakeWritable(true, 10);
    EXPECT_EQ(BlockOf(other).size, 46u);
    EXPECT_TRUE(other.IsEmpty());
    EXPECT_EQ(shared, "a");
}

TEST(TString, AppendsItself) {
    TString text("0123456789012345678901234567");
    text += text;
    text += text.c_str() + 50;
    EXPECT_EQ(text, "01234567890123456789012345670123456789012345678901234567234567");
    TString shared = text;
    shared += shared.c_str() + 61;
    EXPECT_EQ(shared, text.str() + "7");
}

TEST(TString, CopiesWhenTheReferenceCountIsFull) {
    const TString text("abc");
    std::vector<TString> references(70000, text);
    EXPECT_EQ(BlockOf(text).references, 65535);
    EXPECT_NE(references.back().c_str(), text.c_str());
    EXPECT_EQ(references.back(), "abc");
    references.clear();
    EXPECT_EQ(BlockOf(text).references, 1);
}

TEST(TString, Format) {
    TString text("five");
    text.Format("%s and %s", text, text.c_str());
    EXPECT_EQ(text, "five and five");
    text.Format("");
    EXPECT_EQ(text.c_str(), TString::GetEmptyRep());
    text.Format("%d%%", 12);
    EXPECT_EQ(text, "12%");
}

TEST(TString, TokenizeAndTrim) {
    std::vector<TString> tokens;
    EXPECT_EQ(TString(",a,,b,").Tokenize(",", tokens), 2);
    EXPECT_THAT(tokens, ElementsAre("a", "b"));
    EXPECT_EQ(tokens[0].Tokenize(",", tokens), 1);
    EXPECT_EQ(TString(",,,").Tokenize(",", tokens), 0);
    EXPECT_TRUE(tokens.empty());

    TString text(" \t two words\r\n");
    TString same = text;
    text.TrimLeft();
    text.TrimRight();
    EXPECT_EQ(text, "two words");
    EXPECT_EQ(text.GetLength(), 9u);
    EXPECT_EQ(same, " \t two words\r\n");
    same = text;
    same.TrimRight();
    EXPECT_EQ(same.c_str(), text.c_str());
    same.Empty();
    EXPECT_TRUE(same.IsEmpty());
    EXPECT_EQ(text, "two words");
    text = "  ";
    text.TrimRight();
    EXPECT_TRUE(text.IsEmpty());
}

TEST(TString, WipeAlsoClearsStringsThatShareTheBlock) {
    TString secret("1234-5678");
    const TString other = secret;
    const char* characters = other.c_str();
    secret.Wipe();
    EXPECT_EQ(std::string(characters, 9), std::string(9, '\0'));
    EXPECT_TRUE(other.IsEmpty());
    EXPECT_TRUE(secret.IsEmpty());
}

TEST(TString, ConvertsAndCompares) {
    const TString text(std::string("Zo\xC3\xAB"));
    const std::string plain = text;
    EXPECT_EQ(plain, text);
    EXPECT_TRUE("Zo" < text && text != "Zoe" && text > std::string("Zoe")); // by unsigned bytes
    std::map<TString, int> map{{"b", 2}, {"a", 1}};
    EXPECT_EQ(map.begin()->first, "a");
    EXPECT_EQ("<" + text + std::string(">"), "<Zo\xC3\xAB>");
    EXPECT_EQ(TString(std::string("cut\0here", 8)), "cut");
}

TEST(TString, LoadsNumberedTexts) {
    Util::SetTextReader([](Module, std::int16_t list, std::int32_t entry) -> std::optional<std::string> {
        if (list == 10175 && entry == 4) return "Payroll";
        return {};
    });
    TString text("before");
    text.LoadStringA(Module::Payroll, 10175, 5);
    EXPECT_EQ(text, "before");
    EXPECT_EQ(Util::GetStatusHistory().GetLastStatus().GetStatusMessage(), "There is no text 5 in list 10175.");
    text.LoadStringA(Module::Payroll, 10175, 4);
    EXPECT_EQ(text, "Payroll");
    EXPECT_TRUE(Util::GetStatusHistory().GetLastStatus().Succeeded());
    Util::SetTextReader({});
}

// Random changes on a few strings that share blocks, against plain strings.
TEST(TString, RandomChangesMatchStdString) {
    TString::GetEmptyRep();
    const std::int64_t blocks = Util::OpenBlocks();
    {
        std::mt19937 random(20240105);
        const auto pick = [&random](std::uint32_t count) { return random() % count; };
        std::vector<TString> texts(4);
        std::vector<std::string> model(4);
        for (std::int32_t step = 0; step < 20000; ++step) {
            const auto a = pick(4), b = pick(4);
            switch (pick(9)) {
            case 0:
                texts[a] = texts[b];
                model[a] = model[b];
                break;
            case 1:
                texts[a] += texts[b];
                model[a] += model[b];
                break;
            case 2: {
                const auto from = pick(static_cast<std::uint32_t>(model[b].size()) + 1);
                texts[a] += texts[b].c_str() + from;
                model[a] += model[b].substr(from);
                break;
            }
            case 3:
                texts[a].Empty();
                model[a].clear();
                break;
            case 4:
                texts[a] = std::string(pick(100), 'x');
                model[a] = texts[a];
                break;
            case 5:
                texts[a] = std::move(texts[b]);
                texts[b] = "moved";
                model[a] = model[b];
                model[b] = "moved";
                if (a == b) model[a] = "moved";
                break;
            case 6:
                texts[a].Format("%s %s", texts[b], texts[a]);
                model[a] = model[b] + " " + model[a];
                break;
            case 7: {
                texts[a].TrimLeft();
                const auto first = model[a].find_first_not_of(' ');
                model[a] = first == std::string::npos ? "" : model[a].substr(first);
                break;
            }
            default:
                texts[a].Release();
                model[a].clear();
                break;
            }
            if (model[a].size() > 20000) {
                texts[a].Release();
                model[a].clear();
            }
            for (std::size_t i = 0; i < texts.size(); ++i) {
                ASSERT_EQ(texts[i].str(), model[i]) << step;
                ASSERT_EQ(std::strlen(texts[i].c_str()), model[i].size()) << step;
                ASSERT_EQ(BlockOf(texts[i]).endGuard, 0xfdfdfdfdu) << step;
            }
        }
    }
    EXPECT_EQ(Util::OpenBlocks(), blocks);
}
