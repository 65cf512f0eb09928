#pragma once
// File metadata that shows whether a file was changed or replaced.
#include <sys/stat.h>
#include <cstdint>

namespace Util {

struct FileStamp {
    std::uint64_t device = 0;
    std::uint64_t inode = 0; // 0 = there is no such file
    std::int64_t size = 0;
    std::int64_t written = 0; // nanoseconds
    std::int64_t changed = 0;

    static FileStamp Of(const struct stat& file) {
        const auto nanoseconds = [](const timespec& time) { return time.tv_sec * INT64_C(1000000000) + time.tv_nsec; };
        return {file.st_dev, file.st_ino, file.st_size, nanoseconds(file.st_mtim), nanoseconds(file.st_ctim)};
    }
    static FileStamp At(const char* path) {
        struct stat file;
        return stat(path, &file) == 0 ? Of(file) : FileStamp();
    }
    bool operator==(const FileStamp&) const = default;
};

} // namespace Util
