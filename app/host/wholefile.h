#pragma once
// Reading and writing a file as a whole. Both throw std::filesystem::filesystem_error.
#include <filesystem>
#include <string>
#include <string_view>

namespace host {

std::string ReadFile(const std::filesystem::path& path);

// Nobody ever meets half of the new file, and after a failure the old one is still there.
void ReplaceFile(const std::filesystem::path& path, std::string_view content);

} // namespace host
