// The calls to the delivery service.
#include "host/hostshell/deliverymanager.h"

#include "host/corekit/folders.h"
#include "host/hostshell/delivery.h"
#include "host/hostshell/package.h"
#include "host/windows/messagequeue.h"
#include "host/windows/paths.h"

#include <algorithm>
#include <cstdio>

namespace fs = std::filesystem;

namespace {

constexpr char global[] = "DeliveryService";
constexpr char importCommand[] = "cmd=importvxcfileonly~";
constexpr std::int32_t importFailed = 15200; // nothing to import

// Records the call. Returns the failure status that a test has set for it, or 0 to proceed.
std::int32_t Begin(const std::string& operation, const std::string& argument = "") {
    DeliveryService::Script& script = DeliveryService::GetScript();
    script.calls.push_back(argument.empty() ? operation : operation + ' ' + argument);
    const auto failure = script.failures.find(operation);
    return failure == script.failures.end() ? 0 : failure->second;
}

std::int32_t CopyOut(const std::string& value, char* text, std::int32_t size) {
    if (!text || size <= 0) return E_INVALIDARG;
    std::snprintf(text, static_cast<std::size_t>(size), "%s", value.c_str());
    return 0;
}

// Returns the files in the component folder that claim to be packages of this channel.
std::vector<std::string> CopiedPackages(const std::string& channel) {
    const std::string folder =
        Util::ReDirectFile::GetReDirectFileInstance().GetDirectoryFromId(Util::ReDirectFile::Components).str();
    std::vector<std::string> paths;
    std::error_code error;
    for (fs::directory_iterator entry(NativePath(folder.c_str()), error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string path = folder + entry->path().filename().string();
        if (entry->is_regular_file(error) && ClaimedChannel(path) == channel) paths.push_back(path);
    }
    return paths;
}

std::string LatestPackage(const std::string& channel) {
    const std::vector<std::string> paths = CopiedPackages(channel);
    const auto latest = std::ranges::max_element(paths, {}, [](const std::string& path) {
        std::error_code ignored; // a failure returns the earliest time
        return fs::last_write_time(NativePath(path.c_str()), ignored);
    });
    return latest == paths.end() ? "" : *latest;
}

void Import(const std::string& channel) {
    const std::string package = LatestPackage(channel);
    const std::int32_t status =
        package.empty() ? importFailed
                        : DeliveryService::InstallPackage(package, channel, DeliveryService::Source::Disk);
    DeliveryService::GetWork().importErrors[channel] = HRESULT_CODE(status);
    --DeliveryService::GetWork().imports;
}

} // namespace

std::int32_t DeliverySystemServiceManager::ResetChannel(const Util::TString& name) {
    if (const std::int32_t status = Begin("ResetChannel", name)) return status;
    return DeliveryService::ResetChannel(name);
}

std::int32_t DeliverySystemServiceManager::GetLastUpdate(const Util::TString& name, char* text, std::int32_t size) {
    const std::int32_t status = Begin("GetLastUpdate", name);
    return status ? status : CopyOut(DeliveryService::Value(name, "LastUpdate"), text, size);
}

std::int32_t DeliverySystemServiceManager::GetInstallPending(const Util::TString& name, std::int32_t* count) {
    if (const std::int32_t status = Begin("GetInstallPending", name)) return status;
    auto& scripted = DeliveryService::GetScript().pending;
    const auto found = scripted.find(name);
    *count = found != scripted.end() ? found->second : static_cast<std::int32_t>(DeliveryService::Pending(name).size());
    if (found != scripted.end() && found->second > 0) --found->second;
    return 0;
}

std::int32_t DeliverySystemServiceManager::Install() {
    std::int32_t status = Begin("Install");
    if (status) return status;
    for (const std::string& path : DeliveryService::Pending("")) {
        const std::int32_t result = DeliveryService::InstallPackage(path, DeliveryService::PendingChannel(path));
        if (result < 0 && status == 0) status = result;
    }
    return status;
}

std::int32_t DeliverySystemServiceManager::GetEdition(const Util::TString& name, char* text, std::int32_t size) {
    const std::int32_t status = Begin("GetEdition", name);
    return status ? status : CopyOut(DeliveryService::Value(name, "Edition"), text, size);
}

std::int32_t DeliverySystemServiceManager::GetSharedDownloadDir(char* path, std::int32_t size, std::int32_t*) {
    const std::int32_t status = Begin("GetSharedDownloadDir");
    return status ? status : CopyOut(DeliveryService::DownloadFolder(), path, size);
}

std::int32_t DeliverySystemServiceManager::GetGlobalBackgroundDownloadEnabled(bool* on) {
    if (const std::int32_t status = Begin("GetGlobalBackgroundDownloadEnabled")) return status;
    *on = DeliveryService::Value(global, "Background") != "0";
    return 0;
}

std::int32_t DeliverySystemServiceManager::SetGlobalBackgroundDownloadEnabled(bool on) {
    if (const std::int32_t status = Begin("SetGlobalBackgroundDownloadEnabled", on ? "1" : "0")) return status;
    DeliveryService::GetWork().background = on;
    return 0;
}

std::int32_t DeliverySystemServiceManager::SetCommitBackgroundState() {
    if (const std::int32_t status = Begin("SetCommitBackgroundState")) return status;
    return DeliveryService::SetValue(global, "Background", DeliveryService::GetWork().background ? "1" : "0");
}

std::int32_t DeliverySystemServiceManager::CancelUpdates() { return Begin("CancelUpdates"); }

std::int32_t DeliverySystemServiceManager::DeleteOtherCopies(const Util::TString& name,
                                                             const std::vector<std::string>& kept) {
    if (const std::int32_t status = Begin("DeleteOtherCopies", name)) return status;
    if (name.IsEmpty()) return E_INVALIDARG; // it would select every file that is no package
    for (const std::string& copy : CopiedPackages(name)) {
        const fs::path file = NativePath(copy.c_str());
        if (std::ranges::any_of(kept, [&](const std::string& path) { return NativePath(path.c_str()) == file; }))
            continue;
        std::error_code error;
        fs::remove(file, error);
        if (error) return ResultFromError(FileError(file, error.value()));
    }
    return 0;
}

std::int32_t DeliverySystemServiceManager::UpdateNow(const Util::TString& command) {
    if (const std::int32_t status = Begin("UpdateNow", command)) return status;
    const std::string text = command;
    if (text.rfind(importCommand, 0) != 0) return E_INVALIDARG;
    ++DeliveryService::GetWork().imports;
    MessageQueue::Post([channel = text.substr(sizeof importCommand - 1)] { Import(channel); });
    return 0;
}

std::int32_t DeliverySystemServiceManager::GetUpdateNowBusy(bool* busy) {
    if (const std::int32_t status = Begin("GetUpdateNowBusy")) return status;
    std::int32_t& left = DeliveryService::GetScript().busyPolls;
    *busy = left > 0 || DeliveryService::GetWork().imports > 0;
    if (left > 0) --left;
    return 0;
}

std::int32_t DeliverySystemServiceManager::GetError(const Util::TString& name, std::int32_t* error) {
    if (const std::int32_t status = Begin("GetError", name)) return status;
    const auto& scripted = DeliveryService::GetScript().errors;
    const auto found = scripted.find(name);
    *error = found != scripted.end() ? found->second : DeliveryService::GetWork().importErrors[name];
    return 0;
}

std::int32_t DeliverySystemServiceManagerChannel::SetCurrentChannel(const Util::TString& name) {
    if (const std::int32_t status = Begin("SetCurrentChannel", name)) return status;
    m_channel = name;
    m_changes.clear();
    return 0;
}

std::int32_t DeliverySystemServiceManagerChannel::Set(const char* operation, const char* key, bool on) {
    if (const std::int32_t status = Begin(operation, on ? "1" : "0")) return status;
    m_changes[key] = on ? "1" : "0";
    return 0;
}

std::int32_t DeliverySystemServiceManagerChannel::SetChannelBackgroundDownloadEnabled(bool on) {
    return Set("SetChannelBackgroundDownloadEnabled", "Background", on);
}

std::int32_t DeliverySystemServiceManagerChannel::SetChannelActive(bool on) {
    return Set("SetChannelActive", "Active", on);
}

std::int32_t DeliverySystemServiceManagerChannel::SetChannelHidden(bool on) {
    return Set("SetChannelHidden", "Hidden", on);
}

std::int32_t DeliverySystemServiceManagerChannel::SetCommitService(const Util::TString& name) {
    if (const std::int32_t status = Begin("SetCommitService", name)) return status;
    for (const auto& [key, value] : m_changes) {
        if (const std::int32_t status = DeliveryService::SetValue(m_channel, key, value)) return status;
    }
    m_changes.clear();
    return 0;
}
