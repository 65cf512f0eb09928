#pragma once
// File operations under the application's paths. They return an error number of windows/paths.h, or 0 on success.
#include "host/corekit/tstring.h"
#include "host/windows/paths.h"

#include <cstdint>

#pragma GCC visibility push(default)

using GlueFileHandle = std::int32_t;
enum GlueOpenKind : std::int32_t { GlueOpenForWriting = 2, GlueOpenForReading = 3 };

std::int32_t GFileExists(const char* path); // returns 1 if the file exists
// Uses an absolute path as it is, and resolves a relative one against the application's folder.
std::int32_t GlueMakeStartupFSSpec(const char* path, GlueFSSpecTag& out);
bool GlueExists(const GlueFSSpecTag& spec);

std::int32_t GlueOpen(const GlueFSSpecTag& spec, std::int32_t kind, GlueFileHandle& out); // a GlueOpenKind
// Sets `count` to the number of bytes read. Reading 0 bytes at the end of the file is not an error.
std::int32_t GlueRead(GlueFileHandle file, void* to, std::uint32_t& count);
std::int32_t GlueWrite(GlueFileHandle file, const void* from, std::uint32_t& count);
std::int32_t GlueClose(GlueFileHandle file);
std::int32_t GlueCreate(const GlueFSSpecTag& spec, std::int32_t type);
std::int32_t GlueDelete(const GlueFSSpecTag& spec);
std::int32_t GlueForceDelete(const GlueFSSpecTag& spec); // also deletes a read-only file

std::int32_t GlueCreateDir(const char* folder); // with its parents
void GlueSplitIntoPathAndFilename(const char* path, Util::TString& folder, Util::TString& name);
Util::TString GlueMergePathAndFilename(const char* folder, const char* name); // "" beyond 238 characters
void GlueSplit(const char* path, Util::TString& drive, Util::TString& folder, Util::TString& name,
               Util::TString& extension);

std::int32_t GetDriveStatus(const char* root);    // 0 if ready, else ErrorPathNotFound or ErrorNotReady
std::int32_t GlueGetDriveType(const char* drive); // returns 1 if its disk can be removed
std::uint64_t GlueDiskFreeSpaceEx(const GlueFSSpecTag& spec);
std::int32_t GlueCompare(const char* a, const char* b); // case-sensitive; returns 0 if equal

// Keeps a file open for a scope.
class GlueFile {
public:
    GlueFile(const GlueFSSpecTag& spec, std::int32_t kind) : m_error(GlueOpen(spec, kind, m_handle)) {}
    ~GlueFile() {
        if (m_error == 0) GlueClose(m_handle);
    }
    GlueFile(const GlueFile&) = delete;
    GlueFile& operator=(const GlueFile&) = delete;
    explicit operator bool() const { return m_error == 0; }
    GlueFileHandle Handle() const { return m_handle; }

private:
    GlueFileHandle m_handle = -1;
    std::int32_t m_error;
};

// For tests: set the free disk space, and make `times` file operations fail after `skip` have succeeded.
void SetDiskFreeSpace(std::uint64_t bytes);
void FailFileCalls(std::int32_t error, std::int32_t times = 1, std::int32_t skip = 0);
void ResetFileCalls();

#pragma GCC visibility pop
