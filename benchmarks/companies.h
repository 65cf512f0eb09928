#pragma once
// Example companies of any size, created once and cached for later runs, since large ones are slow to create.
#include "app/example/example.h"

#include <filesystem>
#include <string>

// Returns the folder below build/ that holds the companies and the files of running benchmarks.
std::filesystem::path CompaniesFolder();

// Returns the path of the company file, which is left closed.
std::string KeptCompany(const std::string& name, const example::Size& size,
                        void (*make)(const std::string& path, const example::Size& size) = example::MakeBakery);

// The bakery with 26 pay dates in 2024, the last one on December 20.
std::string PayrollYear(std::int32_t employees);

struct OpenFile {
    explicit OpenFile(const std::string& path);
    ~OpenFile();
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;
};
