#pragma once
// What the program keeps between its calls: the example companies, the application's own folder, the log and the
// tracking lines. The folder may be one that the user chose, with the user's own files in it.
#include "app/host/statuswatch.h"

#include <optional>
#include <string>

namespace state {

std::string Folder();                    // the state folder; created if missing
std::string AppFolder();                 // the application's own
std::string UpdateDiskFolder();          // the update disk that the local service writes
bool IsCompany(const std::string& name); // such as "bakery"
std::string CompanyPath(const std::string& name);
std::string OpenCompanyName(); // for the commands in printed advice, which would take the default company without it

// Waits for the running steps, then removes the program's own files from the folder. Backups stay.
void Reset();

// A lock between processes on a file, which is made when missing, or on a folder. Prints `waiting` when it has to wait.
// Throws when the lock cannot be had or the user cancels.
class PathLock {
public:
    enum class Mode { Shared, Exclusive };
    PathLock(const std::string& path, Mode mode, const char* waiting);
    ~PathLock();
    PathLock(const PathLock&) = delete;
    PathLock& operator=(const PathLock&) = delete;

private:
    int m_file;
};

// Starts the application and opens that example company, creating it if needed.
class Session {
public:
    explicit Session(const std::string& company);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

private:
    std::string m_path;
    PathLock m_running; // blocks a reset
    std::optional<host::StatusWatch> m_statuses;
};

} // namespace state
