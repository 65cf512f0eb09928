#include "host/storehost/failedreads.h"

#include "host/storehost/companyfile.h"

namespace {
std::uint64_t failedReads = 0;
}

void ReportFailedRead(const StoreError& error) {
    ++failedReads;
    CompanyFile::Report(error);
}

void ReportFailedRead() {
    ReportFailedRead(
        {StoreError::Kind::Failed,
         "A record of the company file cannot be read. Try again; if it fails again, restore a backup copy."});
}

std::uint64_t FailedReads() { return failedReads; }
