// The file operations of paths.h, with the numbers of what went wrong.
#include "host/windows/descriptor.h"
#include "host/windows/paths.h"

#include <sys/stat.h>
#include <algorithm>
#include <cerrno>

namespace fs = std::filesystem;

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
    case ErrorAlreadyThere: return "The file exists already.";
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
            const bool lost = real.empty() || (!folder.empty() && !fs::is_directory(folder, ignored));
            return lost ? ErrorPathNotFound : ErrorFileNotFound;
        }
        case ENOTDIR: return ErrorPathNotFound;
        case EACCES:
        case EPERM:
        case EROFS:
        case EISDIR: return ErrorAccessDenied;
        case EBUSY:
        case ETXTBSY: return ErrorInUse;
        case EEXIST: return ErrorAlreadyThere;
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
    struct stat facts {};
    if (stat(real.c_str(), &facts) == 0) return S_ISDIR(facts.st_mode) ? 0x10 : 0x80;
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
    const fs::path real = NativePath(path);
    const Descriptor file(real.c_str(), O_RDONLY);
    struct stat facts {};
    bool good = file && fstat(file.Number(), &facts) == 0;
    std::string content(static_cast<std::size_t>(facts.st_size) + 1, '\0'); // the next read finds the end at once
    std::size_t filled = 0;
    for (ssize_t got = 1; good && got != 0;) {
        got = read(file.Number(), content.data() + filled, content.size() - filled);
        good = got >= 0 || errno == EINTR;
        filled += static_cast<std::size_t>(std::max<ssize_t>(got, 0));
        if (filled == content.size()) content.resize(2 * filled); // it has grown, or hides its size
    }
    if (!good) {
        FileError(real, errno);
        return {};
    }
    content.resize(filled);
    return content;
}
