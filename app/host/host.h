#pragma once
// What the host application does towards the library, in its order: start, open a company, let waiting messages run,
// close it, stop. The program and the tests run the same steps.
#include <string>

namespace host {

struct Settings {
    std::string folder; // the application's own folder, a real path; made when missing
    bool fresh = false; // the shipped files are put there again
};

// Makes the layer ready and starts the library. Once for a process.
void Start(const Settings& settings);

// Opens a company file, or does for an open one (a new file) what follows its opening. Throws StoreError.
void OpenCompany(const std::string& path, const std::string& user);
void CompanyIsOpen();

// Everything that waits: messages first, then sequenced messages and delayed commands, one at a time. Only the
// outermost loop calls this.
void RunMessages();

// Harmless when none is open.
void CloseCompany();
void Stop();

// A company for a scope.
class OpenedCompany {
public:
    OpenedCompany(const std::string& path, const std::string& user) { OpenCompany(path, user); }
    ~OpenedCompany() { CloseCompany(); }
    OpenedCompany(const OpenedCompany&) = delete;
    OpenedCompany& operator=(const OpenedCompany&) = delete;
};

} // namespace host
