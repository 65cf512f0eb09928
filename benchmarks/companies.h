#pragma once
// Example companies of any size, made once and kept for later runs, since large ones take a while.
#include "app/example/example.h"

#include <string>

// The path of the company file; it is not open.
std::string KeptCompany(const std::string& name, const example::Size& size);

// The bakery with 26 pay dates in 2024, the last one on December 20.
std::string PayrollYear(std::int32_t employees);

struct OpenFile {
    explicit OpenFile(const std::string& path);
    ~OpenFile();
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;
};
