#include "benchmarks/companies.h"

#include "app/host/host.h"
#include "host/storehost/companyfile.h"

#include <cstdio>
#include <filesystem>

namespace fs = std::filesystem;

fs::path CompaniesFolder() {
    fs::create_directories(COMPANIES_FOLDER);
    return COMPANIES_FOLDER;
}

std::string KeptCompany(const std::string& name, const example::Size& size,
                        void (*make)(const std::string&, const example::Size&)) {
    constexpr std::int32_t edition = 2; // raise it when the examples change, so that older files are not used
    const std::string path = CompaniesFolder() / (name + "." + std::to_string(edition));
    if (fs::exists(path)) return path;
    std::fprintf(stderr, "Making the company of %d people and %d pay dates ...\n", size.employees, size.payDates);
    fs::remove(path + ".new");
    make(path + ".new", size);
    CompanyFile::Close();
    fs::rename(path + ".new", path);
    return path;
}

std::string PayrollYear(std::int32_t employees) {
    return KeptCompany(
        "send-" + std::to_string(employees), {.employees = employees, .payDates = 26, .newest = {12, 20, 2024}});
}

OpenFile::OpenFile(const std::string& path) { CompanyFile::Open(path); }

OpenFile::~OpenFile() {
    host::CloseCompany(); // also clears the library's state for the next benchmark
}
