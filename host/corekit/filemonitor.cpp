#include "host/corekit/filemonitor.h"

#include "host/corekit/filestamp.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"

#include <algorithm>

namespace FileSystem {

namespace {

struct Watched {
    FileMonitor::Watch watch;
    Util::FileStamp seen;
};

std::vector<Watched>& Files() {
    static auto& files = *new std::vector<Watched>; // never destroyed: listeners unregister during exit
    return files;
}

Util::FileStamp StampOf(const std::string& path) { return Util::FileStamp::At(NativePath(path.c_str()).c_str()); }

} // namespace

void FileMonitor::BeginMonitoringFile(const Util::TString& path, FileMonitorListener* listener, bool) {
    if (!listener) return;
    MessageQueue::BeforeEach(Poll);
    Files().push_back({{path, listener}, StampOf(path)});
}

void FileMonitor::EndMonitoring(FileMonitorListener* listener) {
    std::erase_if(Files(), [listener](const Watched& file) { return file.watch.listener == listener; });
}

void FileMonitor::Poll() {
    std::vector<Watch> changed;
    for (Watched& file : Files()) {
        const Util::FileStamp now = StampOf(file.watch.path);
        if (now == file.seen) continue;
        file.seen = now;
        changed.push_back(file.watch);
    }
    for (const Watch& watch : changed) { // a listener may unregister others
        const bool stillWatched = std::any_of(Files().begin(), Files().end(), [&watch](const Watched& file) {
            return file.watch.listener == watch.listener;
        });
        if (stillWatched) watch.listener->FileChanged(watch.path.c_str());
    }
}

std::vector<FileMonitor::Watch> FileMonitor::Watches() {
    std::vector<Watch> all;
    for (const Watched& file : Files()) all.push_back(file.watch);
    return all;
}

} // namespace FileSystem
