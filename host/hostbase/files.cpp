#include "host/hostbase/files.h"

#include "host/small/statereset.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace fs = std::filesystem;

namespace {

struct Refusal {
    std::int32_t error = 0;
    std::int32_t times = 0;
    std::int32_t skip = 0;
};
Refusal refusal;
std::optional<std::uint64_t> freeSpace;

// Returns the error that a test has injected, or 0.
std::int32_t Refused() {
    if (refusal.times == 0 || refusal.skip-- > 0) return 0;
    refusal.skip = 0;
    if (refusal.times > 0) --refusal.times;
    SetLastError(static_cast<std::uint32_t>(refusal.error));
    return refusal.error;
}

fs::path RealPath(const GlueFSSpecTag& spec) { return NativePath(spec.GetPath().c_str()); }

std::int32_t ErrorAt(const fs::path& real) { return static_cast<std::int32_t>(FileError(real, errno)); }

std::size_t NameStart(std::string_view path) {
    const std::size_t mark = path.find_last_of("\\/:");
    return mark == std::string_view::npos ? 0 : mark + 1;
}

bool IsAbsolute(std::string_view path) {
    return path.starts_with('\\') || path.starts_with('/') || (path.size() > 1 && path[1] == ':');
}

std::string_view View(const char* text) { return text ? std::string_view(text) : std::string_view(); }

const Drive* FindDrive(const std::vector<Drive>& drives, const char* root) {
    const auto sameLetter = [&](const Drive& drive) { return strncasecmp(drive.root.c_str(), root, 2) == 0; };
    const auto found = View(root).size() < 2 ? drives.end() : std::ranges::find_if(drives, sameLetter);
    return found == drives.end() ? nullptr : &*found;
}

} // namespace

std::int32_t GFileExists(const char* path) { return IsFile(path) ? 1 : 0; }

std::int32_t GlueMakeStartupFSSpec(const char* path, GlueFSSpecTag& out) {
    if (const std::int32_t error = Refused()) return error;
    out = GlueFSSpecTag(IsAbsolute(View(path)) ? std::string(path) : AppFolder() + std::string(View(path)));
    return 0;
}

bool GlueExists(const GlueFSSpecTag& spec) { return GFileExists(spec.GetPath().c_str()) != 0; }

std::int32_t GlueOpen(const GlueFSSpecTag& spec, std::int32_t kind, GlueFileHandle& out) {
    if (const std::int32_t error = Refused()) return error;
    const fs::path real = RealPath(spec);
    // Without O_NONBLOCK, opening a pipe would wait for a writer.
    const int file = open(real.c_str(), (kind == GlueOpenForWriting ? O_RDWR : O_RDONLY) | O_CLOEXEC | O_NONBLOCK);
    if (file < 0) return ErrorAt(real);
    struct stat facts {};
    if (fstat(file, &facts) != 0 || !S_ISREG(facts.st_mode)) { // a device may never end
        close(file);
        return static_cast<std::int32_t>(FileError(real, EACCES));
    }
    out = file;
    return 0;
}

std::int32_t GlueRead(GlueFileHandle file, void* to, std::uint32_t& count) {
    if (const std::int32_t error = Refused()) return error;
    std::uint32_t done = 0;
    while (done < count) {
        const ssize_t got = read(file, static_cast<char*>(to) + done, count - done);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) return ErrorAt({});
        if (got == 0) break;
        done += static_cast<std::uint32_t>(got);
    }
    count = done;
    return 0;
}

std::int32_t GlueWrite(GlueFileHandle file, const void* from, std::uint32_t& count) {
    if (const std::int32_t error = Refused()) return error;
    std::uint32_t done = 0;
    while (done < count) {
        const ssize_t put = write(file, static_cast<const char*>(from) + done, count - done);
        if (put < 0 && errno == EINTR) continue;
        if (put < 0) {
            count = done;
            return ErrorAt({});
        }
        done += static_cast<std::uint32_t>(put);
    }
    return 0;
}

std::int32_t GlueClose(GlueFileHandle file) { return close(file) == 0 ? 0 : ErrorAt({}); }

std::int32_t GlueCreate(const GlueFSSpecTag& spec, std::int32_t) {
    if (const std::int32_t error = Refused()) return error;
    return CreateNewFile(spec.GetPath().c_str()) ? 0 : static_cast<std::int32_t>(GetLastError());
}

std::int32_t GlueDelete(const GlueFSSpecTag& spec) {
    if (const std::int32_t error = Refused()) return error;
    const fs::path real = RealPath(spec);
    if (access(real.c_str(), W_OK) != 0) return ErrorAt(real); // a read-only file is not deleted
    return unlink(real.c_str()) == 0 ? 0 : ErrorAt(real);
}

std::int32_t GlueForceDelete(const GlueFSSpecTag& spec) {
    std::error_code ignored;
    fs::permissions(RealPath(spec), fs::perms::owner_write, fs::perm_options::add, ignored);
    return GlueDelete(spec);
}

std::int32_t GlueCreateDir(const char* folder) {
    if (const std::int32_t error = Refused()) return error;
    const fs::path real = NativePath(folder);
    std::error_code error;
    fs::create_directories(real, error);
    return error ? static_cast<std::int32_t>(FileError(real, error.value())) : 0;
}

void GlueSplitIntoPathAndFilename(const char* path, Util::TString& folder, Util::TString& name) {
    const std::string whole(View(path));
    const std::size_t start = NameStart(whole);
    folder = whole.substr(0, start);
    name = whole.substr(start);
}

Util::TString GlueMergePathAndFilename(const char* folder, const char* name) {
    constexpr std::size_t longest = 238;
    std::string path(View(folder));
    if (!path.empty() && NameStart(path) != path.size()) path += '\\';
    path += View(name);
    return path.size() > longest ? std::string() : path;
}

void GlueSplit(const char* path, Util::TString& drive, Util::TString& folder, Util::TString& name,
               Util::TString& extension) {
    std::string rest(View(path));
    const std::size_t colon = rest.size() > 1 && rest[1] == ':' ? 2 : 0;
    const std::size_t start = std::max(NameStart(rest), colon);
    const std::size_t dot = rest.rfind('.');
    const std::size_t end = dot == std::string::npos || dot < start ? rest.size() : dot;
    drive = rest.substr(0, colon);
    folder = rest.substr(colon, start - colon);
    name = rest.substr(start, end - start);
    extension = rest.substr(end);
}

std::int32_t GetDriveStatus(const char* root) {
    const auto drives = Drives();
    const Drive* drive = drives ? FindDrive(*drives, root) : nullptr;
    if (!drive) return static_cast<std::int32_t>(ErrorPathNotFound);
    return drive->ready ? 0 : static_cast<std::int32_t>(ErrorNotReady);
}

std::int32_t GlueGetDriveType(const char* root) {
    const auto drives = Drives();
    const Drive* drive = drives ? FindDrive(*drives, root) : nullptr;
    return drive && (drive->type == DriveRemovable || drive->type == DriveCdRom) ? 1 : 0;
}

std::uint64_t GlueDiskFreeSpaceEx(const GlueFSSpecTag& spec) {
    if (freeSpace) return *freeSpace;
    if (spec.GetPath().empty()) return UINT64_MAX; // the location of a company file in memory
    fs::path real = RealPath(spec);
    std::error_code error;
    if (!fs::exists(real, error)) real = real.parent_path();
    const fs::space_info space = fs::space(real, error);
    return error ? 0 : space.available;
}

std::int32_t GlueCompare(const char* a, const char* b) { return View(a).compare(View(b)); }

void SetDiskFreeSpace(std::uint64_t bytes) { freeSpace = bytes; }

void FailFileCalls(std::int32_t error, std::int32_t times, std::int32_t skip) { refusal = {error, times, skip}; }

void ResetFileCalls() {
    refusal = {};
    freeSpace.reset();
}

const StateReset stateReset(ResetFileCalls);
