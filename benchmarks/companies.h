#pragma once
// Example companies of any size, made once and kept for later runs, since large ones take a while.
#include "app/example/example.h"

#include <string>

// The path of the company file; it is not open.
std::string KeptCompany(const std::string& name, const example::Size& size);

struct OpenFile {
    explicit OpenFile(const std::string& path);
    ~OpenFile();
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;
};
