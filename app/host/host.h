#pragma once
// The host application's calls to the library, in order: start, open a company, run pending messages, close the
// company, stop. The program and the tests use the same steps.
#include <string>

namespace host {

struct Settings {
    std::string folder; // the application folder, a real path; created if missing
    bool fresh = false; // overwrite existing files with the shipped ones
};

// Initializes the host layer and starts the library. Call it once per process.
void Start(const Settings& settings);

// OpenCompany opens a company file; CompanyIsOpen sends the notifications for one that is already open (a new file).
// Both throw StoreError.
void OpenCompany(const std::string& path, const std::string& user);
void CompanyIsOpen();

// Call this after a payroll update: it may have brought a newer e-file component, which RunMessages then installs.
void UpdatesWereFetched();

// Runs all pending work: messages first, then sequenced messages and delayed commands, one at a time. Only the
// outermost loop calls this.
void RunMessages();

// Does nothing if no company is open.
void CloseCompany();
void Stop();

// Keeps a company open for a scope.
class OpenedCompany {
public:
    OpenedCompany(const std::string& path, const std::string& user) { OpenCompany(path, user); }
    ~OpenedCompany() { CloseCompany(); }
    OpenedCompany(const OpenedCompany&) = delete;
    OpenedCompany& operator=(const OpenedCompany&) = delete;
};

} // namespace host
