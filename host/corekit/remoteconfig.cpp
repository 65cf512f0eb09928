#include "host/corekit/remoteconfig.h"

#include "host/small/statereset.h"

#include <algorithm>
#include <map>
#include <stdexcept>

namespace FileSystem {

namespace {

using Path = std::vector<std::string>;

std::map<Path, std::string>& Values() {
    static auto& values = *new std::map<Path, std::string>;
    return values;
}
std::int32_t failures = 0;

void Read(const Path& path, std::string& out) {
    if (failures != 0) {
        if (failures > 0) --failures;
        throw std::runtime_error("The remote configuration cannot be read.");
    }
    const auto known = Values().lower_bound(path);
    if (known == Values().end()) return;
    if (known->first == path) {
        out = known->second;
        return;
    }
    // In the map a subsection's keys directly follow its path. A subsection reads as the name of its first key.
    const Path& next = known->first;
    if (next.size() > path.size() && std::equal(path.begin(), path.end(), next.begin())) out = next[path.size()];
}

} // namespace

void DCE::GetValue(std::string key, std::string& out) { Read({std::move(key)}, out); }

void DCE::GetValue(std::string section, std::string key, std::string& out) {
    Read({std::move(section), std::move(key)}, out);
}

void DCE::GetValue(std::string section, std::string subsection, std::string key, std::string& out) {
    Read({std::move(section), std::move(subsection), std::move(key)}, out);
}

void DCE::GetValue2(std::string section, std::string key, std::string& out) {
    GetValue(std::move(section), std::move(key), out);
}

void DCE::GetValue3(std::string section, std::string subsection, std::string key, std::string& out) {
    GetValue(std::move(section), std::move(subsection), std::move(key), out);
}

void SetRemoteValue(const std::vector<std::string>& path, const std::string& value) { Values()[path] = value; }

void ClearRemoteValues() {
    Values().clear();
    failures = 0;
}

void FailRemoteReads(std::int32_t times) { failures = times; }

} // namespace FileSystem

const StateReset stateReset(FileSystem::ClearRemoteValues);
