#include "host/corekit/inifile.h"
#include "host/corekit/settingstext.h"
#include "host/windows/machine.h"
#include "host/windows/paths.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <cstdlib>
#include <fstream>
#include <random>

namespace fs = std::filesystem;

namespace {

class Settings : public testing::Test {
public:
    Settings() {
        char name[] = "/tmp/settingsXXXXXX";
        folder = mkdtemp(name);
        path = (folder / "Test.ini").string();
    }
    ~Settings() override { fs::remove_all(folder); }

    void Put(const std::string& text) const { std::ofstream(path, std::ios::binary) << text; }
    std::string Whole() const { return ReadWholeFile(path.c_str()).value_or("(none)"); }
    std::string Get(const char* section, const char* key, std::uint32_t size = 100) const {
        std::string out(size, '#');
        const std::uint32_t length =
            _UtilGetPrivateProfileString(section, key, "(default)", out.data(), size, path.c_str(), __FILE__, __LINE__);
        EXPECT_EQ(out[length], 0);
        return out.substr(0, length);
    }
    bool Set(const char* section, const char* key, const char* value) const {
        return _UtilWritePrivateProfileString(section, key, value, path.c_str(), __FILE__, __LINE__);
    }

    fs::path folder;
    std::string path;
};

using namespace std::string_literals;

} // namespace

TEST_F(Settings, Reads) {
    Put("\xEF\xBB\xBFstray=1\r\n[ Payroll ]\r\n; note=1\r\n Name = \"  Ann  \" \r\nEMPTY=\r\n"
        "name=second\r\nUrl=a=b;c\r\nno value\r\n=nameless\r\n[Other]\r\nx='1'\r\n[payroll]\r\nlate=1");
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"PAYROLL", "name", "  Ann  "},     {"Payroll", "Empty", ""},         {"Payroll", "url", "a=b;c"},
        {"Payroll", "; note", "(default)"}, {"Payroll", "late", "(default)"}, {"Other", "X", "1"},
        {"None", "x", "(default)"},         {"Other", "name", "(default)"},
    };
    for (const auto& [section, key, expected] : cases) EXPECT_EQ(Get(section, key), expected) << section << key;
    EXPECT_EQ(Get("Payroll", "name", 4), "  A");
    EXPECT_EQ(Get("Payroll", "name", 1), "");
    EXPECT_EQ(Get("Payroll", nullptr), "Name\0EMPTY\0Url\0"s);
    EXPECT_EQ(Get(nullptr, nullptr), "Payroll\0Other\0"s);
    EXPECT_EQ(Get("Payroll", nullptr, 10), "Name\0EMP"s);
    EXPECT_EQ(Get("None", nullptr), "(default)");
}

TEST_F(Settings, ListEndsWithTwoZeros) {
    Put("[a]\nkey=1\n");
    for (const std::uint32_t size : {4u, 5u}) { // truncated, and an exact fit
        char out[6];
        std::fill(std::begin(out), std::end(out), '#');
        EXPECT_EQ(GetPrivateProfileStringA("a", nullptr, "", out, size, path.c_str()), size == 4 ? 2u : 4u);
        EXPECT_EQ(std::string(out, 6), size == 4 ? "ke\0\0##"s : "key\0\0#"s);
    }
    char out[4] = {'#', '#', '#', '#'};
    EXPECT_EQ(GetPrivateProfileStringA("b", nullptr, "", out, 4, path.c_str()), 0u);
    EXPECT_EQ(std::string(out, 4), "\0\0##"s);
}

TEST_F(Settings, Numbers) {
    Put("[n]\na=17\nb=-3\nc=12 days\nd=none\ne=\nf=+4\n");
    const std::pair<const char*, std::uint32_t> cases[] = {
        {"a", 17}, {"b", 0xFFFFFFFD}, {"c", 12}, {"d", 0}, {"e", 0xFFFFFFFF}, {"f", 4}, {"g", 0xFFFFFFFF}};
    for (const auto& [key, expected] : cases)
        EXPECT_EQ(_UtilGetPrivateProfileInt("n", key, -1, path.c_str()), expected) << key;
}

TEST_F(Settings, WritesOneLine) {
    EXPECT_TRUE(Set("A", "x", "1"));
    EXPECT_EQ(Whole(), "[A]\nx=1\n");
    Put("; kept\r\n[A]\r\nX = 1\r\nY=2\r\n\r\n[B]\r\nz=3");
    EXPECT_TRUE(Set("a", "x", "one"));
    EXPECT_TRUE(Set("A", "new", ""));
    EXPECT_TRUE(Set("b", "last", " blank "));
    EXPECT_TRUE(Set("C", "c", "two\r\nlines=1"));
    EXPECT_EQ(Whole(), "; kept\r\n[A]\r\nX=one\r\nY=2\r\nnew=\r\n\r\n[B]\r\nz=3\r\nlast=\" blank \"\r\n"
                       "[C]\r\nc=two  lines=1\r\n");
    EXPECT_EQ(Get("B", "last"), " blank ");
    EXPECT_EQ(Get("A", "new"), "");
}

TEST_F(Settings, DeletesKeys) {
    Put("[A]\nx=1\ny=2\nX=3");
    EXPECT_TRUE(Set("A", "x", nullptr));
    EXPECT_EQ(Whole(), "[A]\ny=2\n");
    EXPECT_TRUE(Set("A", "none", nullptr));
    fs::remove(path);
    EXPECT_TRUE(Set("A", "none", nullptr));
    EXPECT_FALSE(fs::exists(path));
}

TEST_F(Settings, RejectsInvalidNamesAndReportsFailedWrites) {
    Put("[A]\nx=1\n");
    const std::pair<const char*, const char*> cases[] = {
        {"A", "a=b"}, {"A", "a\nb"}, {"A]", "a"}, {"A\n", "a"},   {"A", ";a"},
        {"A", "[a"},  {"A", ""},     {"", "a"},   {"A", nullptr}, {nullptr, "a"}};
    for (const auto& [section, key] : cases) EXPECT_FALSE(Set(section, key, "1"));
    EXPECT_EQ(Whole(), "[A]\nx=1\n");
    RefuseSettingWrites(1);
    EXPECT_FALSE(Set("A", "x", "2"));
    EXPECT_TRUE(Set("A", "x", "2"));
    path = (folder / "none" / "Test.ini").string();
    EXPECT_FALSE(Set("A", "x", "2"));
    EXPECT_EQ(GetLastError(), ErrorPathNotFound);
}

TEST_F(Settings, KeepsModeAndLinks) {
    Put("[A]\nx=1\n");
    chmod(path.c_str(), 0640);
    const fs::path link = folder / "Link.ini";
    fs::create_symlink("Test.ini", link);
    EXPECT_TRUE(_UtilWritePrivateProfileString("A", "x", "2", link.c_str(), "", 0));
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(Whole(), "[A]\nx=2\n");
    struct stat file;
    ASSERT_EQ(stat(path.c_str(), &file), 0);
    EXPECT_EQ(file.st_mode & 0777, 0640u);
}

// The value is overwritten in place, with the same size and within the same clock tick.
TEST_F(Settings, SeesEveryChange) {
    Put("[A]\nx=0\n");
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    for (std::int32_t i = 0; i < 2000; ++i) {
        const char digit = static_cast<char>('0' + i % 10);
        file.seekp(6);
        file.put(digit).flush();
        ASSERT_EQ(Get("A", "x"), std::string(1, digit));
    }
}

TEST_F(Settings, SeesChangesOfAnOldFile) {
    Put("[A]\nx=1\n");
    const timespec longAgo[] = {{1000000000, 0}, {1000000000, 0}};
    ASSERT_EQ(utimensat(AT_FDCWD, path.c_str(), longAgo, 0), 0);
    EXPECT_EQ(Get("A", "x"), "1");
    Put("[A]\nx=2\n");
    ASSERT_EQ(utimensat(AT_FDCWD, path.c_str(), longAgo, 0), 0);
    EXPECT_EQ(Get("A", "x"), "2");
    fs::remove(path);
    EXPECT_EQ(Get("A", "x"), "(default)");
}

// Several processes write their own keys to one file: none is lost, and readers never see a partial file.
TEST_F(Settings, ProcessesShareAFile) {
    constexpr std::int32_t processes = 4, keys = 40;
    Put("[A]\nalways=here\n");
    std::vector<pid_t> children;
    for (std::int32_t p = 0; p < processes; ++p) {
        const pid_t child = fork();
        if (child == 0) {
            bool good = true;
            for (std::int32_t k = 0; k < keys; ++k) {
                good = good && Set("A", ("k" + std::to_string(p) + "." + std::to_string(k)).c_str(), "1");
                good = good && Get("A", "always") == "here";
            }
            _exit(good ? 0 : 1);
        }
        children.push_back(child);
    }
    for (const pid_t child : children) {
        std::int32_t state = 0;
        waitpid(child, &state, 0);
        EXPECT_EQ(state, 0);
    }
    const SettingsText text(Whole());
    EXPECT_EQ(text.Keys("A").size(), 1u + processes * keys);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1); // no temporary file is left
}

// With damaged or unusual files, reading stays in bounds, a written key reads back, and other keys are unchanged.
TEST(SettingsText, EditsRandomTextWithoutChangingOtherKeys) {
    std::mt19937 random(4);
    const std::string pieces[] = {"[A]", "[", "]", "=",  "x",          "X=1",          "\n",  "\r\n",    ";",
                                  "\"",  "'", " ", "\t", "[b]\ny=2\n", "\xEF\xBB\xBF", "\0"s, "x=\"q\"", "\xFF"};
    for (std::int32_t round = 0; round < 20000; ++round) {
        std::string content;
        for (std::uint32_t i = random() % 12; i > 0; --i) content += pieces[random() % std::size(pieces)];
        const SettingsText before(content);
        const char* key = random() % 2 ? "x" : "new";
        const SettingsText after(before.With("a", key, "value"));
        ASSERT_TRUE(after.Find("A", key)) << content;
        ASSERT_EQ(*after.Find("A", key), "value") << content;
        const SettingsText gone(after.Without("a", key));
        ASSERT_FALSE(gone.Find("A", key)) << content;
        for (const auto section : before.Sections())
            for (const auto name : before.Keys(section)) {
                if (name == "x" || name == "X" || name == "new") continue;
                ASSERT_TRUE(after.Find(section, name) && gone.Find(section, name)) << content;
                ASSERT_EQ(*gone.Find(section, name), *before.Find(section, name)) << content;
            }
    }
}

TEST(Profile, PrinterNames) {
    SetPrinters("devices", {"Laser", "Label"});
    char out[20];
    EXPECT_EQ(_UtilGetProfileString("devices", nullptr, "", out, sizeof out), 12u);
    EXPECT_EQ(std::string(out, 13), "Laser\0Label\0\0"s);
    EXPECT_EQ(_UtilGetProfileString("PrinterPorts", nullptr, "", out, sizeof out), 0u);
    ResetMachine();
}
