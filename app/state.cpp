#include "app/state.h"

#include "app/backup.h"
#include "app/commands.h"
#include "app/connection.h"
#include "app/example/example.h"
#include "app/example/services.h"
#include "app/example/vendors.h"
#include "app/host/catalogue.h"
#include "app/host/host.h"
#include "app/host/paydates.h"
#include "app/output.h"
#include "app/send.h"
#include "app/show.h"
#include "app/terminaldesk.h"
#include "app/today.h"
#include "host/corekit/log.h"
#include "host/small/cloudgate.h"
#include "host/small/eventbeacon.h"
#include "host/storehost/companyfile.h"
#include "host/storehost/storefailures.h"
#include "host/storehost/transactionguards.h"
#include "service/fileopen.h"

#include <fcntl.h>
#include <fnmatch.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <initializer_list>
#include <iostream>

namespace fs = std::filesystem;

namespace state {
namespace {

constexpr const char* companies[] = {"bakery", "garage", "bookshop", "florist", "cafe"};
constexpr char draftEnding[] = ".new";
constexpr char setupLock[] = "/setup.lock";
constexpr char logFile[] = "/payroll.log";
constexpr char olderLogFile[] = "/payroll.log.1";
constexpr char trackingFile[] = "/tracking.log";
constexpr char olderTrackingFile[] = "/tracking.log.1";

// A company file and the files that go with it.
void RemoveCompany(const std::string& path) {
    for (const char* ending : {"", "-wal", "-shm", "-journal", ".lock"}) fs::remove(path + ending);
}

// Removes the files whose names match a pattern, and the folder if that empties it.
void RemoveMatching(const fs::path& folder, std::initializer_list<const char*> patterns) {
    if (!fs::is_directory(folder)) return;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        const std::string name = entry.path().filename();
        const auto matches = [&](const char* pattern) { return fnmatch(pattern, name.c_str(), 0) == 0; };
        if (entry.is_regular_file() && std::ranges::any_of(patterns, matches)) fs::remove(entry.path());
    }
    rmdir(folder.c_str());
}

// The application's folder is removed as a whole, so the program uses only one that it has made. It knows it by this
// folder inside, which it makes first.
fs::path AppFolderMark() { return fs::path(AppFolder()) / "Components/Payroll"; }

void ClaimAppFolder() {
    if (fs::exists(AppFolderMark())) return;
    rmdir(AppFolderMark().parent_path().c_str()); // an empty one is left when the disk was full
    if (fs::exists(AppFolder()) && !fs::is_empty(AppFolder())) {
        throw std::runtime_error(AppFolder() + " was not made by this program, which needs that name. Move it, or name "
                                               "another folder in PAYROLL_STATE.");
    }
    fs::create_directories(AppFolderMark());
}

// Returns the path of a log. One that has grown large first replaces the older one.
std::string Rotated(const char* file, const char* olderFile) {
    constexpr std::uintmax_t mostBytes = 4 << 20;
    const std::string path = Folder() + file;
    if (fs::is_regular_file(path) && fs::file_size(path) > mostBytes) fs::rename(path, Folder() + olderFile);
    return path;
}

void StartLog() {
    const std::string path = Rotated(logFile, olderLogFile);
    if (!Util::LogToFile(path)) {
        std::cerr << "The log " << path << " cannot be written. This step runs without it.\n";
    }
}

// Each line is appended with one write, so the lines of several processes don't mix.
void KeepTrackingLines() {
    TrackingLines::SendTo([path = Rotated(trackingFile, olderTrackingFile)](const TrackingLine& line) {
        std::string text = std::to_string(line.category) + " " + TextFilter().Pass(line.text);
        std::ranges::replace(text, '\n', ' ');
        text += '\n';
        const int file = open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
        if (file < 0 || write(file, text.data(), text.size()) != std::ssize(text))
            Log::Error("A tracking line could not be written to %s", path);
        if (file >= 0) close(file);
    });
}

DateType32 LastWeek() {
    constexpr std::int32_t days = 7;
    return host::BusinessDayFrom(DateSub(GetSystemDate(), days));
}

void WriteCompany(const std::string& name, const std::string& path) {
    if (name == "garage") example::MakeGarage(path);
    else if (name == "bookshop") example::MakeBookshop(path);
    else if (name == "florist") example::MakeFlorist(path, {5, 4, LastWeek()}); // no service pays its old deposits
    else if (name == "cafe") example::MakeCafe(path);
    else example::MakeBakery(path);
    const FailureWatch writes; // not every write of the library reports its failure
    RollbackOnExit services;
    if (services) {
        example::GiveServices();
        example::GiveVendorDeposits();
        example::GiveEFiling();
    }
    if (writes.Failed() || !services.Commit()) throw StoreError(StoreError::Kind::Failed, CompanyFile::LastError());
    host::CloseCompany();
    // Closing moves the write-ahead log into the file and deletes it, unless the disk is full.
    if (fs::exists(path + "-wal")) {
        throw StoreError(StoreError::Kind::Full, "The disk is full. Free some space and try again.");
    }
}

// Creates the company under a temporary name, so that an unfinished file is never opened.
void Make(const std::string& name, const std::string& path) {
    std::cerr << "Making the example company ...\n";
    const std::string draft = path + draftEnding;
    RemoveCompany(draft);
    try {
        WriteCompany(name, draft);
    } catch (const StoreError& error) {
        const std::string why = CompanyFile::LastError().empty() ? error.what() : CompanyFile::LastError();
        CompanyFile::Close();
        RemoveCompany(draft);
        throw std::runtime_error("The example company could not be made. " + why);
    }
    RemoveCompany(path); // the write-ahead log of a deleted company would be applied to the new one
    fs::rename(draft, path);
    RemoveCompany(draft);
}

// One process at a time, so that two first starts don't write the same files.
void SetUp(const std::string& company, const std::string& path) {
    const PathLock setup(Folder() + setupLock, PathLock::Mode::Exclusive, "");
    ClaimAppFolder();
    StartLog();
    KeepTrackingLines();
    host::Start({.folder = AppFolder()});
    CloudGate::Register(); // nobody is signed in until a step connects
    ServeSendCommand(company);
    ServeBackupCommand();
    ServeEmployeesCommand(company);
    host::CheckCatalogue(AppFolder());
    if (!fs::exists(path)) Make(company, path);
}

// These messages go online only after a change of the company's plan, so other steps don't wait for the service.
void RunOpeningMessages() {
    std::optional<Connection> connection;
    if (LacksUsageDataDate()) {
        connection.emplace();
        Terminal().SupplyPin(Connection::Pin());
    }
    host::RunMessages();
}

} // namespace

std::string Folder() {
    const char* set = std::getenv("PAYROLL_STATE");
    const fs::path folder = set && *set != '\0' ? fs::absolute(set) : fs::current_path() / "state";
    if (fs::create_directories(folder)) fs::permissions(folder, fs::perms::owner_all);
    return folder.string();
}

std::string AppFolder() { return Folder() + "/application"; }

bool IsCompany(const std::string& name) { return std::ranges::find(companies, name) != std::end(companies); }

std::string CompanyPath(const std::string& name) { return Folder() + "/" + name + ".company"; }

std::string OpenCompanyName() { return fs::path(CompanyFile::Active()->Path()).stem().string(); }

std::string UpdateDiskFolder() { return Folder() + "/service/update-disk"; }

void Reset() {
    const std::string folder = Folder();
    const PathLock alone(folder, PathLock::Mode::Exclusive, "Another step is running. The reset waits for its end.\n");
    for (const char* company : companies) {
        RemoveCompany(CompanyPath(company));
        RemoveCompany(CompanyPath(company) + draftEnding);
    }
    RemoveMatching(UpdateDiskFolder() + "/Payroll", {"PAYRL*.vxc"});
    RemoveMatching(UpdateDiskFolder(), {"update3.dat"});
    RemoveMatching(
        folder + "/service",
        {"*.account", "*.account-wal", "*.account-shm", "*.account-journal", "*.vendors", "*.vendors-journal",
         "*.efile", "*.efile-journal", "authority-[0-9]*.pem", "channels.key*", "service.log"});
    RemoveMatching(folder + "/SharedInfo", {"SharedInfo.ini"});
    if (fs::exists(AppFolderMark())) fs::remove_all(AppFolder());
    for (const char* file : {"/pin", "/authorization", "/service.lock", "/signup.lock", setupLock, logFile,
                             olderLogFile, trackingFile, olderTrackingFile}) {
        if (fs::is_regular_file(folder + file)) fs::remove(folder + file);
    }
}

PathLock::PathLock(const std::string& path, Mode mode, const char* waiting)
    : m_file(open(path.c_str(), O_CLOEXEC | (fs::is_directory(path) ? O_RDONLY : O_RDWR | O_CREAT), 0600)) {
    const int operation = mode == Mode::Shared ? LOCK_SH : LOCK_EX;
    if (m_file >= 0 && flock(m_file, operation | LOCK_NB) == 0) return;
    if (m_file >= 0 && errno == EWOULDBLOCK) {
        std::cerr << waiting;
        if (flock(m_file, operation) == 0) return;
    }
    const std::error_code error(errno, std::generic_category());
    if (m_file >= 0) close(m_file);
    if (error != std::errc::interrupted) throw fs::filesystem_error("No lock", path, error);
    throw std::runtime_error("Cancelled while waiting for another step. Run this one again when that has ended.");
}

PathLock::~PathLock() { close(m_file); }

Session::Session(const std::string& company)
    : m_path(CompanyPath(company)),
      m_running(Folder(), PathLock::Mode::Shared, "A reset is running. This step waits for its end.\n") {
    try {
        SetUp(company, m_path);
        host::OpenCompany(m_path, "Rosa");
        ResumeTimeOfDay();
        m_statuses.emplace();
        RunOpeningMessages();
    } catch (...) {
        host::Stop();
        throw;
    }
}

Session::~Session() {
    try {
        m_statuses->AnnounceChanges();
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
    }
    host::Stop();
}

} // namespace state
