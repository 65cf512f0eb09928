#pragma once
// Reading and writing a file as a whole. Both throw std::filesystem::filesystem_error.
#include <filesystem>
#include <string>
#include <string_view>

namespace host {

std::string ReadFile(const std::filesystem::path& path);

// Replaces the file atomically: readers never see a partial file, and a failure leaves the old one.
void ReplaceFile(const std::filesystem::path& path, std::string_view content);

} // namespace host
