#pragma once
// Validates a built text with an independent SGML parser.
#include <unistd.h>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

namespace sgml {

// Returns the parser's error messages, or "" for a valid text. Everything before the first "<" is ignored.
inline std::string Errors(std::string_view text, const std::filesystem::path& grammar) {
    namespace fs = std::filesystem;
    const fs::path file = fs::temp_directory_path() / ("sgml-" + std::to_string(getpid()) + ".txt");
    std::ofstream(file, std::ios::binary) << text.substr(std::min(text.find('<'), text.size()));
    const std::string command = "onsgmls -s '" + grammar.string() + "' '" + file.string() + "' 2>&1";
    std::string errors;
    if (FILE* const pipe = popen(command.c_str(), "r")) {
        char part[4096];
        while (const std::size_t size = std::fread(part, 1, sizeof part, pipe)) errors.append(part, size);
        const int status = pclose(pipe);
        if (status != 0 && errors.empty()) errors = "onsgmls ended with " + std::to_string(status);
    } else {
        errors = "onsgmls cannot be started";
    }
    fs::remove(file);
    return errors;
}

// Validates against the grammar generated from the element table.
inline std::string Errors(std::string_view text) {
    const std::filesystem::path build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    return Errors(text, build / "generated/ofxmodel/payroll.dtd");
}

// Validates against the public DTD of the OFX standard, which has no payroll messages.
inline std::string ErrorsAgainstStandard(std::string_view text) {
    return Errors(text, "/usr/share/libofx7/libofx/dtd/ofx160.dtd");
}

} // namespace sgml
