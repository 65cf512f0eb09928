#pragma once
// File operations under the application's paths. They answer an error number of windows/paths.h, 0 = done.
#include "host/corekit/tstring.h"
#include "host/windows/paths.h"

#include <cstdint>

#pragma GCC visibility push(default)

using GlueFileHandle = std::int32_t;

std::int32_t GFileExists(const char* path); // 1 = yes
// A whole path as it is, any other below the application's own folder.
std::int32_t GlueMakeStartupFSSpec(const char* path, GlueFSSpecTag& out);
bool GlueExists(const GlueFSSpecTag& spec);

std::int32_t GlueOpen(const GlueFSSpecTag& spec, std::int32_t kind, GlueFileHandle& out); // 3 read, 2 write
// `count` becomes what was read; 0 at the end is no error.
std::int32_t GlueRead(GlueFileHandle file, void* to, std::uint32_t& count);
std::int32_t GlueWrite(GlueFileHandle file, const void* from, std::uint32_t& count);
std::int32_t GlueClose(GlueFileHandle file);
std::int32_t GlueGetSize(GlueFileHandle file, std::uint32_t& out);
std::int32_t GlueCreate(const GlueFSSpecTag& spec, std::int32_t type);
std::int32_t GlueDelete(const GlueFSSpecTag& spec);
std::int32_t GlueForceDelete(const GlueFSSpecTag& spec); // also a read-only one

std::int32_t GlueCreateDir(const char* folder); // with its parents
void GlueSplitIntoPathAndFilename(const char* path, Util::TString& folder, Util::TString& name);
Util::TString GlueMergePathAndFilename(const char* folder, const char* name); // "" beyond 238 characters
void GlueSplit(const char* path, Util::TString& drive, Util::TString& folder, Util::TString& name,
               Util::TString& extension);

std::int32_t GetDriveStatus(const char* root);    // 0 ready, 3 and 13 unusable, 21 not ready
std::int32_t GlueGetDriveType(const char* drive); // 1 = removable
std::uint64_t GlueDiskFreeSpaceEx(const GlueFSSpecTag& spec);
std::int32_t GlueCompare(const char* a, const char* b); // 0 = equal, exactly

// An open file for a scope.
class GlueFile {
public:
    GlueFile(const GlueFSSpecTag& spec, std::int32_t kind) : m_error(GlueOpen(spec, kind, m_handle)) {}
    ~GlueFile() {
        if (m_error == 0) GlueClose(m_handle);
    }
    GlueFile(const GlueFile&) = delete;
    GlueFile& operator=(const GlueFile&) = delete;
    explicit operator bool() const { return m_error == 0; }
    std::int32_t Error() const { return m_error; }
    GlueFileHandle Handle() const { return m_handle; }

private:
    GlueFileHandle m_handle = -1;
    std::int32_t m_error;
};

// For tests: free disk space, and the next file operations failing with an error, after some that succeed.
void SetDiskFreeSpace(std::uint64_t bytes);
void FailFileCalls(std::int32_t error, std::int32_t times = 1, std::int32_t skip = 0);
void ResetFileCalls();

#pragma GCC visibility pop
