#pragma once
// Notifies listeners when a file is changed, created, replaced or deleted. The files are polled on the host's thread
// before each message.
#include "host/corekit/tstring.h"

#include <string>
#include <vector>

#pragma GCC visibility push(default)

namespace FileSystem {

class FileMonitorListener {
public:
    virtual void FileChanged(const char* path) = 0;

protected:
    ~FileMonitorListener() = default;
};

class FileMonitor {
public:
    // The file need not exist yet.
    static void BeginMonitoringFile(const Util::TString& path, FileMonitorListener* listener, bool unused = true);
    static void EndMonitoring(FileMonitorListener* listener); // an unregistered listener is ignored

    static void Poll();

    struct Watch {
        std::string path;
        FileMonitorListener* listener = nullptr;
    };
    static std::vector<Watch> Watches();
};

} // namespace FileSystem

#pragma GCC visibility pop
