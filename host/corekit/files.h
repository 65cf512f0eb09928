#pragma once
// File operations on application paths. After a failure GetLastError returns the reason.
#include <cstdint>
#include <cstdio>

#pragma GCC visibility push(default)

namespace Util {

bool _VXCopyFile(const char* source, const char* target, bool overwrite);
// Accepts only normalFileAttribute, which makes the file writable for its owner.
bool _VXSetFileAttributes(const char* path, std::uint32_t attributes);
void _VXDeleteFile(const char* path);                    // a missing file is no error
std::FILE* _VXfopen(const char* path, const char* mode); // null if the file cannot be opened

// For tests: the next `times` calls fail with `error`; an error of 0 stops the failures.
enum class FileOperation : std::uint8_t { Copy, Attributes, Open };
void RefuseFile(FileOperation operation, std::uint32_t error, std::int32_t times = 1);

} // namespace Util

#pragma GCC visibility pop
