// Coding rules of this repository that the compiler does not check.
#include "tests/house/sources.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>
#include <string>
#include <vector>

namespace {

namespace fs = std::filesystem;

// Returns the code without comments, string literals and character literals. Line ends are kept.
std::string Strip(const std::string& code) {
    std::string stripped;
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
            stripped += ' ';
        } else {
            stripped += code[i];
        }
    }
    return stripped;
}

// Returns the lines that contain `word` as a whole word.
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

} // namespace

// A long has 64 bits here but 32 on the platform that the file formats and protocols come from. Only calls of the C
// and HTTP libraries, which require the type, may use it.
TEST(Repository, NoLong) {
    for (const fs::path& path : Sources(LibraryAnd({"host", "app", "examples"}))) {
        const std::string name = NameOf(path);
        if (name == "host/corekit/format.cpp" || name == "host/windows/http.cpp") continue;
        for (const std::string& line : LinesWith(Strip(Read(path)), "long")) {
            ADD_FAILURE() << name << ": " << line;
        }
    }
}

// Code that calls the log facility itself has to name the event type and its own place, and gets them wrong.
TEST(Repository, CodeLogsThroughTheLogHeader) {
    for (const fs::path& path : Sources(LibraryAnd({"host", "app", "examples"}))) {
        const std::string name = NameOf(path);
        if (name == "host/corekit/log.h" || name.starts_with("host/corekit/ops.")) continue;
        const std::string text = Strip(Read(path));
        for (const char* word : {"GetOps", "Ops"}) {
            for (const std::string& line : LinesWith(text, word)) ADD_FAILURE() << name << ": " << line;
        }
    }
}

// A host path such as "C:\VXData.ini" that is opened without the host layer's file functions becomes the name of a file
// in the working folder: that of ./run, or the one that all tests share.
TEST(Repository, NoFileIsNamedLikeAHostPath) {
    for (const fs::path& folder : {top, fs::current_path()}) {
        for (const fs::directory_entry& entry : fs::directory_iterator(folder))
            EXPECT_EQ(entry.path().filename().string().find('\\'), std::string::npos) << entry.path();
    }
}

TEST(Repository, StripRemovesCommentsAndLiterals) {
    EXPECT_EQ(Strip("a // long\nb \"long\" 'l' 1'000 /* long */ c"), "a \nb     1'000  c");
}
