#pragma once
// File operations by the application's paths. After a failure GetLastError tells why.
#include <cstdint>
#include <cstdio>

#pragma GCC visibility push(default)

namespace Util {

bool _VXCopyFile(const char* source, const char* target, bool overwrite);
bool _VXSetFileAttributes(const char* path, std::uint32_t attributes); // only 128: its owner may write it
void _VXDeleteFile(const char* path);                                  // a missing file is no error
std::FILE* _VXfopen(const char* path, const char* mode);               // null = cannot be opened

// For tests: the next `times` calls fail with that error; 0 = none.
enum class FileOperation : std::uint8_t { Copy, Attributes, Open };
void RefuseFile(FileOperation operation, std::uint32_t error, std::int32_t times = 1);

} // namespace Util

#pragma GCC visibility pop
