#pragma once
// Reads a built text with an SGML parser of its own, against the grammar made from the table of elements.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>
#include <unistd.h>

namespace sgml {

// What the parser complains about, "" for a good text. Takes the text from its first "<".
inline std::string Complaints(std::string_view text) {
    namespace fs = std::filesystem;
    const fs::path grammar =
        fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "generated/ofxmodel/payroll.dtd";
    const fs::path file = fs::temp_directory_path() / ("sgml-" + std::to_string(getpid()) + ".txt");
    std::ofstream(file, std::ios::binary) << text.substr(std::min(text.find('<'), text.size()));
    const std::string command = "onsgmls -s '" + grammar.string() + "' '" + file.string() + "' 2>&1";
    std::string complaints;
    if (FILE* const pipe = popen(command.c_str(), "r")) {
        char part[4096];
        while (const std::size_t size = std::fread(part, 1, sizeof part, pipe)) complaints.append(part, size);
        const int status = pclose(pipe);
        if (status != 0 && complaints.empty()) complaints = "onsgmls ended with " + std::to_string(status);
    } else {
        complaints = "onsgmls cannot be started";
    }
    fs::remove(file);
    return complaints;
}

} // namespace sgml
