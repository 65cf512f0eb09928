#include "host/windows/paths.h"

#include "host/small/statereset.h"
#include "host/windows/descriptor.h"

#include <strings.h>
#include <sys/stat.h>
#include <algorithm>
#include <cctype>
#include <cerrno>
#include <utility>

namespace fs = std::filesystem;

namespace {

struct State {
    std::vector<Drive> drives;
    fs::path appFolder; // real; empty until set
    std::optional<std::string> tempFolder;
    bool drivesRefused = false;
};
State& Places() {
    static State state;
    return state;
}

bool IsSeparator(char character) { return character == '\\' || character == '/'; }

std::vector<std::string> Parts(std::string_view path) {
    std::vector<std::string> parts;
    while (!path.empty()) {
        const auto end = std::min(path.find_first_of("\\/"), path.size());
        if (end > 0 && path.substr(0, end) != ".") parts.emplace_back(path.substr(0, end));
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return parts;
}

// The drives in use: the table, or the one drive over the application's folder.
std::vector<Drive> Table() {
    if (!Places().drives.empty()) return Places().drives;
    std::error_code ignored;
    const fs::path& folder = Places().appFolder;
    return {{"C:\\", folder.empty() ? fs::current_path(ignored) : folder}};
}

std::optional<Drive> FindDrive(char character) {
    for (Drive& drive : Table())
        if (std::toupper(static_cast<unsigned char>(drive.root[0])) ==
            std::toupper(static_cast<unsigned char>(character)))
            return std::move(drive);
    return {};
}

bool Exists(const fs::path& path) {
    std::error_code ignored;
    return fs::exists(fs::symlink_status(path, ignored));
}

// Finds the folder's entry with this name, ignoring case; of several, the one that sorts first.
std::optional<std::string> FindIgnoringCase(const fs::path& folder, const std::string& name) {
    std::optional<std::string> found;
    std::error_code error;
    for (fs::directory_iterator entry(folder.empty() ? "." : folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::string candidate = entry->path().filename().string();
        if (strcasecmp(candidate.c_str(), name.c_str()) == 0 && (!found || candidate < *found))
            found = std::move(candidate);
    }
    return found;
}

fs::path LookUp(const fs::path& start, const std::vector<std::string>& parts) {
    fs::path literal = start;
    for (const auto& part : parts) literal /= part;
    if (Exists(literal)) return literal;
    fs::path found = start;
    bool missing = false;
    for (const auto& part : parts) {
        if (!missing && part != ".." && !Exists(found / part)) {
            if (const auto name = FindIgnoringCase(found, part)) {
                found /= *name;
                continue;
            }
            missing = true;
        }
        found /= part;
    }
    return found;
}

// Resolves "..", which never leads above the drive's root.
std::vector<std::string> ResolveParentParts(const std::vector<std::string>& parts) {
    std::vector<std::string> inside;
    for (const auto& part : parts) {
        if (part != "..") inside.push_back(part);
        else if (!inside.empty()) inside.pop_back();
    }
    return inside;
}

std::string WithBackslashes(std::string text) {
    std::replace(text.begin(), text.end(), '/', '\\');
    return text;
}

std::string WithTrailingSeparator(std::string folder) {
    if (!folder.empty() && !IsSeparator(folder.back())) folder += '\\';
    return folder;
}

} // namespace

fs::path NativePath(const char* path) {
    const std::string_view text(path ? path : "");
    if (text.size() >= 2 && text[1] == ':') {
        const auto drive = FindDrive(text[0]);
        if (!drive || !drive->ready) return {};
        return LookUp(drive->folder, ResolveParentParts(Parts(text.substr(2))));
    }
    return LookUp(!text.empty() && IsSeparator(text[0]) ? "/" : "", Parts(text));
}

std::string HostPath(const fs::path& real) {
    if (real.empty()) return {};
    std::error_code ignored;
    const fs::path whole = fs::absolute(real, ignored).lexically_normal();
    std::string best;
    std::size_t depth = 0;
    for (const Drive& drive : Table()) {
        const fs::path folder = (fs::absolute(drive.folder, ignored) / "").lexically_normal();
        const fs::path rest = whole.lexically_relative(folder);
        const std::string inside = rest == "." ? "" : rest.string();
        if (rest.empty() || *rest.begin() == ".." || folder.string().size() <= depth) continue;
        depth = folder.string().size();
        best = drive.root + WithBackslashes(inside);
    }
    return depth ? best : WithBackslashes(whole.string());
}

std::string AppFolder() { return WithTrailingSeparator(HostPath(Places().appFolder)); }

void SetAppFolder(const std::string& folder) {
    std::error_code ignored;
    Places().appFolder = folder.empty() ? fs::path() : fs::absolute(NativePath(folder.c_str()), ignored);
}

std::string TempFolder() {
    if (Places().tempFolder) return WithTrailingSeparator(*Places().tempFolder);
    const fs::path folder = NativePath("C:\\Temp");
    std::error_code error;
    if (fs::create_directory(folder, error)) fs::permissions(folder, fs::perms::owner_all, error);
    return error || !fs::is_directory(folder, error) ? "" : "C:\\Temp\\";
}

std::string CurrentFolder() {
    std::error_code ignored;
    return HostPath(fs::current_path(ignored));
}

std::optional<std::vector<Drive>> Drives() {
    if (Places().drivesRefused) return {};
    return Table();
}

std::uint32_t GetDriveTypeA(const char* root) {
    const auto drive = root && *root ? FindDrive(*root) : std::optional<Drive>();
    return drive ? drive->type : DriveMissing;
}

void SetDrives(std::vector<Drive> drives) {
    std::sort(drives.begin(), drives.end(), [](const Drive& a, const Drive& b) { return a.root < b.root; });
    for (Drive& drive : drives) drive.root = WithTrailingSeparator(drive.root);
    Places().drives = std::move(drives);
}

void RefuseDrives(bool refuse) { Places().drivesRefused = refuse; }

void SetTempFolder(std::optional<std::string> folder) { Places().tempFolder = std::move(folder); }

void ResetPaths() {
    Places() = {};
    SetLastError(0);
}

namespace {

constinit thread_local std::uint32_t lastError = 0;

} // namespace

std::uint32_t GetLastError() { return lastError; }

void SetLastError(std::uint32_t error) { lastError = error; }

std::string FormatMessageA(std::uint32_t error) {
    switch (error) {
    case 0: return "The operation was completed.";
    case ErrorFileNotFound: return "The file was not found.";
    case ErrorPathNotFound: return "The folder was not found.";
    case ErrorAccessDenied: return "Access is denied.";
    case ErrorNotReady: return "The drive is not ready.";
    case ErrorInUse: return "Another process is using the file.";
    case ErrorAlreadyExists: return "The file exists already.";
    case ErrorDiskFull: return "There is not enough room on the disk.";
    default: return "System error " + std::to_string(error) + ".";
    }
}

std::uint32_t FileError(const fs::path& real, int systemError) {
    std::error_code ignored;
    const auto number = [&]() -> std::uint32_t {
        switch (systemError) {
        case ENOENT: {
            const fs::path folder = real.parent_path();
            const bool missing = real.empty() || (!folder.empty() && !fs::is_directory(folder, ignored));
            return missing ? ErrorPathNotFound : ErrorFileNotFound;
        }
        case ENOTDIR: return ErrorPathNotFound;
        case EACCES:
        case EPERM:
        case EROFS:
        case EISDIR: return ErrorAccessDenied;
        case EBUSY:
        case ETXTBSY: return ErrorInUse;
        case EEXIST: return ErrorAlreadyExists;
        case ENOSPC:
        case EDQUOT: return ErrorDiskFull;
        default: return ErrorGeneral;
        }
    }();
    lastError = number;
    return number;
}

std::uint32_t FileAttributes(const char* path) {
    const fs::path real = NativePath(path);
    struct stat info {};
    if (stat(real.c_str(), &info) == 0) return S_ISDIR(info.st_mode) ? folderAttribute : normalFileAttribute;
    FileError(real, errno);
    return noAttributes;
}

bool CreateNewFile(const char* path) {
    const fs::path real = NativePath(path);
    const Descriptor file(real.c_str(), O_WRONLY | O_CREAT | O_EXCL);
    if (!file) FileError(real, errno);
    return static_cast<bool>(file);
}

bool CreateFolder(const char* path) {
    const fs::path real = NativePath(path);
    if (mkdir(real.c_str(), 0777) == 0) return true;
    FileError(real, errno);
    return false;
}

std::optional<std::string> ReadWholeFile(const char* path) {
    constexpr off_t mostBytes = 256 << 20; // as for a download
    const fs::path real = NativePath(path);
    const Descriptor file(real.c_str(), O_RDONLY | O_NONBLOCK); // opening a pipe would wait for a writer
    struct stat info {};
    bool good = file && fstat(file.Number(), &info) == 0;
    if (good && (!S_ISREG(info.st_mode) || info.st_size > mostBytes)) { // a pipe or a device may never end
        FileError(real, S_ISREG(info.st_mode) ? EFBIG : EACCES);
        return {};
    }
    std::string content(static_cast<std::size_t>(info.st_size) + 1, '\0'); // the spare byte avoids a resize at the end
    std::size_t filled = 0;
    for (ssize_t got = 1; good && got != 0;) {
        got = read(file.Number(), content.data() + filled, content.size() - filled);
        good = got >= 0 || errno == EINTR;
        filled += static_cast<std::size_t>(std::max<ssize_t>(got, 0));
        if (filled == content.size()) content.resize(2 * filled); // the file has grown, or reports no size
    }
    if (!good) {
        FileError(real, errno);
        return {};
    }
    content.resize(filled);
    return content;
}

const StateReset stateReset(ResetPaths);
