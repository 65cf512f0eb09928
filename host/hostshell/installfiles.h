#pragma once
// Replacing a set of the application's files, for the installers of updates.
#include "host/hostshell/package.h"

#include <cstdint>
#include <vector>

#pragma GCC visibility push(default)

// One process at a time installs into the application's folder; the constructor waits for the others. Do not nest it.
class InstallLock {
public:
    InstallLock();
    ~InstallLock();
    InstallLock(const InstallLock&) = delete;
    InstallLock& operator=(const InstallLock&) = delete;

    std::uint32_t Error() const { return m_error; } // a FileErrorNumber; 0 if the lock is held

private:
    int m_file;
    std::uint32_t m_error = 0;
};

// Replaces all the files or, after a failure, none. If the process dies meanwhile, some may be new and some old, but
// each is whole. Returns 0 or a FileErrorNumber.
std::uint32_t PutInPlace(const InstallLock& lock, const std::vector<PackageFile>& files);

#pragma GCC visibility pop
