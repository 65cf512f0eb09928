#include "tests/house/sources.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

std::vector<std::string> LibraryAnd(std::vector<std::string> others) {
    others.push_back("include");
    others.insert(others.end(), subsystems.begin(), subsystems.end());
    return others;
}

std::vector<fs::path> Sources(const std::vector<std::string>& folders) {
    const std::set<std::string> endings = {".h", ".cpp", ".inc"};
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

std::string NameOf(const fs::path& path) { return path.lexically_relative(top).string(); }

std::string Read(const fs::path& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}
