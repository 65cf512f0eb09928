#include "host/corekit/folders.h"

#include "host/small/statereset.h"
#include "host/windows/paths.h"

#include <map>

namespace Util {

namespace {

std::map<std::int32_t, std::string>& Chosen() {
    static auto& folders = *new std::map<std::int32_t, std::string>;
    return folders;
}

} // namespace

ReDirectFile& ReDirectFile::GetReDirectFileInstance() {
    static ReDirectFile instance;
    return instance;
}

TString ReDirectFile::GetDirectoryFromId(std::int32_t id) const {
    const auto chosen = Chosen().find(id);
    if (chosen != Chosen().end()) return chosen->second;
    return id == Temporary ? TempFolder() : AppFolder();
}

TString ReDirectFile::GetRedirectedFileWithSourceInfo(const TString& path, const char*, std::int32_t) const {
    return path;
}

void SetFolder(std::int32_t id, const char* folder) {
    if (!folder) {
        Chosen().erase(id);
        return;
    }
    std::string path = folder;
    if (!path.empty() && path.back() != '\\') path += '\\';
    Chosen()[id] = path;
}

} // namespace Util

const StateReset stateReset([] { Util::Chosen().clear(); });
