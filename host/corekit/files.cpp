#include "host/corekit/files.h"

#include "host/small/statereset.h"
#include "host/windows/paths.h"

#include <sys/stat.h>
#include <unistd.h>
#include <array>
#include <cerrno>

namespace fs = std::filesystem;

namespace Util {

namespace {

struct Refusal {
    std::uint32_t error = 0;
    std::int32_t times = 0;
};
std::array<Refusal, 3> refusals;

bool IsRefused(FileOperation operation) {
    Refusal& refusal = refusals[static_cast<std::size_t>(operation)];
    if (refusal.times == 0) return false;
    if (refusal.times > 0) --refusal.times;
    SetLastError(refusal.error);
    return true;
}

bool Failed(const fs::path& real, std::int32_t error) {
    FileError(real, error);
    return false;
}

} // namespace

bool _VXCopyFile(const char* source, const char* target, bool overwrite) {
    if (IsRefused(FileOperation::Copy)) return false;
    const fs::path from = NativePath(source);
    const fs::path to = NativePath(target);
    if (from.empty() || to.empty()) return Failed({}, ENOENT);
    std::error_code error;
    if (fs::exists(to, error)) {
        if (!overwrite) return Failed(to, EEXIST);
        if (access(to.c_str(), W_OK) != 0) return Failed(to, errno);
        if (fs::equivalent(from, to, error)) return Failed(to, EBUSY);
    }
    // The copy is renamed to the target only when it is complete.
    const fs::path fresh = to.string() + ".new";
    fs::copy_file(from, fresh, fs::copy_options::overwrite_existing, error);
    if (!error) fs::rename(fresh, to, error);
    if (!error) return true;
    std::error_code ignored;
    const fs::path& place = fs::exists(from, ignored) ? to : from;
    fs::remove(fresh, ignored);
    return Failed(place, error.value());
}

bool _VXSetFileAttributes(const char* path, std::uint32_t attributes) {
    if (IsRefused(FileOperation::Attributes)) return false;
    const fs::path real = NativePath(path);
    struct stat file;
    if (attributes != normalFileAttribute) return Failed(real, EINVAL);
    if (stat(real.c_str(), &file) != 0) return Failed(real, errno);
    return chmod(real.c_str(), (file.st_mode & 07777) | S_IWUSR) == 0 || Failed(real, errno);
}

void _VXDeleteFile(const char* path) {
    const fs::path real = NativePath(path);
    if (unlink(real.c_str()) != 0 && errno != ENOENT) FileError(real, errno);
}

std::FILE* _VXfopen(const char* path, const char* mode) {
    if (IsRefused(FileOperation::Open)) return nullptr;
    const fs::path real = NativePath(path);
    std::FILE* file = mode ? std::fopen(real.c_str(), mode) : nullptr;
    if (!file) FileError(real, mode ? errno : EINVAL);
    return file;
}

void RefuseFile(FileOperation operation, std::uint32_t error, std::int32_t times) {
    refusals[static_cast<std::size_t>(operation)] = {error, error ? times : 0};
}

} // namespace Util

const StateReset stateReset([] { Util::refusals = {}; });
