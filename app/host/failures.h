#pragma once
// Messages about a company file that could not be read or written.
#include "host/storehost/companyfile.h"

#include <stdexcept>
#include <string>

namespace host {

// The error for a query that failed; `what` is such as "The payroll".
inline std::runtime_error ReadFailure(const std::string& what) {
    const std::string& why = CompanyFile::LastError();
    return std::runtime_error(what + " could not be read from the company file. " +
                              (why.empty() ? "Try again; if it fails again, restore a backup copy." : why));
}

// Says why a write has just failed, to end the message about it.
inline std::string WhyNotWritten() {
    const std::string& why = CompanyFile::LastError();
    return why.empty() ? "Try again." : why;
}

} // namespace host
