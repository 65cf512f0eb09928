#pragma once
// Writes a signed payroll package as an update disk: the description "update3.dat", and the package in the folder
// "Payroll" beside it.
#include <filesystem>
#include <string>

// `date` is such as "03/04/2025". Throws if a file cannot be written.
void WriteUpdateDisk(const std::filesystem::path& folder, const std::string& package, const std::string& version,
                     const std::string& date);
