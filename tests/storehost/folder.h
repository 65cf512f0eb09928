#pragma once
// A folder for one test, with the company file in it.
#include "host/storehost/companyfile.h"
#include "host/storehost/refuse.h"
#include "tests/storehost/sample.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

class OnDisk : public testing::Test {
public:
    OnDisk() {
        Samples();
        std::string pattern = (std::filesystem::temp_directory_path() / "storeXXXXXX").string();
        folder = mkdtemp(pattern.data());
        path = folder + "/Our Company.pay";
    }
    ~OnDisk() override {
        ClearRefusals();
        CompanyFile::Close();
        std::filesystem::remove_all(folder);
    }

    std::string folder;
    std::string path;
};
