// Rules of the house that no compiler checks.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <string>
#include <vector>

namespace {

namespace fs = std::filesystem;

const fs::path top = SOURCE_FOLDER;

std::vector<fs::path> Sources(const std::vector<std::string>& folders, const std::set<std::string>& endings) {
    std::vector<fs::path> found;
    for (const std::string& folder : folders) {
        if (!fs::exists(top / folder)) continue;
        for (const auto& entry : fs::recursive_directory_iterator(top / folder)) {
            if (entry.is_regular_file() && endings.contains(entry.path().extension())) found.push_back(entry.path());
        }
    }
    EXPECT_FALSE(found.empty()) << "no sources in " << top;
    return found;
}

std::string Read(const fs::path& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

// The code without comments, texts and characters; line ends stay.
std::string Bare(const std::string& code) {
    std::string bare;
    for (std::size_t i = 0; i < code.size(); ++i) {
        if (code.compare(i, 2, "//") == 0) {
            i = std::min(code.find('\n', i), code.size()) - 1;
        } else if (code.compare(i, 2, "/*") == 0) {
            i = std::min(code.find("*/", i), code.size() - 2) + 1;
        } else if (code.compare(i, 3, "R\"(") == 0) {
            i = std::min(code.find(")\"", i), code.size() - 2) + 1;
        } else if (code[i] == '"' ||
                   (code[i] == '\'' && (i == 0 || !std::isalnum(static_cast<unsigned char>(code[i - 1]))))) {
            const char quote = code[i];
            while (++i < code.size() && code[i] != quote) {
                if (code[i] == '\\') ++i;
            }
            bare += ' ';
        } else {
            bare += code[i];
        }
    }
    return bare;
}

// Lines on which the word stands by itself.
std::vector<std::string> LinesWith(const std::string& code, const std::string& word) {
    std::vector<std::string> lines;
    std::istringstream text(code);
    const auto isWord = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; };
    for (std::string line; std::getline(text, line);) {
        for (std::size_t at = line.find(word); at != std::string::npos; at = line.find(word, at + 1)) {
            const bool starts = at == 0 || !isWord(line[at - 1]);
            const bool ends = at + word.size() == line.size() || !isWord(line[at + word.size()]);
            if (starts && ends) {
                lines.push_back(line);
                break;
            }
        }
    }
    return lines;
}

const std::vector<std::string> code = {"include", "host",    "foundation", "service",     "exchange", "mapping", "sync",
                                       "updates", "wizards", "efile",      "webservices", "rules",    "app"};

} // namespace

// A long has 64 bits here and had 32 where files and partners come from. Only calls of the C and HTTP libraries, which
// ask for one, may name it.
TEST(House, NoLong) {
    for (const fs::path& path : Sources(code, {".h", ".cpp", ".inc"})) {
        const std::string name = path.lexically_relative(top).string();
        if (name == "host/corekit/format.cpp" || name == "host/windows/http.cpp") continue;
        for (const std::string& line : LinesWith(Bare(Read(path)), "long")) {
            ADD_FAILURE() << name << ": " << line;
        }
    }
}

// Code that calls the log facility itself has to name the event type and its own place, and gets them wrong.
TEST(House, CodeLogsThroughTheLogHeader) {
    for (const fs::path& path : Sources(code, {".h", ".cpp", ".inc"})) {
        const std::string name = path.lexically_relative(top).string();
        if (name == "host/corekit/log.h" || name.starts_with("host/corekit/ops.")) continue;
        const std::string text = Bare(Read(path));
        for (const char* word : {"GetOps", "Ops"}) {
            for (const std::string& line : LinesWith(text, word)) ADD_FAILURE() << name << ": " << line;
        }
    }
}

// The layer stands below the library and is included by it, never the other way round.
TEST(House, TheLayerKnowsNothingOfTheLibrary) {
    for (const fs::path& path : Sources({"host"}, {".h", ".cpp"})) {
        const std::string text = Read(path);
        for (const char* folder : {"include/", "foundation/", "service/", "exchange/", "mapping/", "sync/", "app/"}) {
            EXPECT_EQ(text.find(std::string("#include \"") + folder), std::string::npos)
                << path.lexically_relative(top).string() << " includes " << folder;
        }
    }
}

TEST(House, BareCode) { EXPECT_EQ(Bare("a // long\nb \"long\" 'l' 1'000 /* long */ c"), "a \nb     1'000  c"); }
