#include "host/hostshell/delivery.h"

#include "host/corekit/inifile.h"
#include "host/hostshell/installfiles.h"
#include "host/hostshell/package.h"
#include "host/small/statereset.h"
#include "host/windows/clock.h"
#include "host/windows/paths.h"

#include <strings.h>
#include <algorithm>
#include <ctime>
#include <optional>

namespace fs = std::filesystem;

namespace {

struct State {
    DeliveryService::Work work;
    DeliveryService::Script script;
    std::string patchChannel = "Patch34";
};
State& Service() {
    static State state;
    return state;
}

constexpr char pendingSection[] = "Pending packages"; // path = channel

std::string SettingsFile() { return AppFolder().empty() ? "" : AppFolder() + "Channels.ini"; }

std::vector<std::string> Keys(const char* section) {
    std::vector<std::string> keys;
    constexpr std::size_t maxListSize = 65536;
    std::string list(maxListSize, '\0');
    const std::uint32_t size = _UtilGetPrivateProfileString(
        section, nullptr, "", list.data(), static_cast<std::uint32_t>(list.size()), SettingsFile().c_str(), __FILE__,
        __LINE__);
    for (std::size_t at = 0; at < size && list[at]; at += keys.back().size() + 1) keys.emplace_back(&list[at]);
    return keys;
}

// Does nothing for "", a package that stays.
std::int32_t Forget(const std::string& path) {
    if (path.empty()) return 0;
    if (const std::int32_t status = DeliveryService::SetValue(pendingSection, path, "")) return status;
    std::error_code ignored;
    fs::remove(NativePath(path.c_str()), ignored);
    return 0;
}

std::optional<ChannelPackage> Verify(const std::optional<std::string>& bytes, const std::string& channel) {
    const auto key = ReadWholeFile((AppFolder() + "Channels.pub").c_str());
    auto package = bytes && key && !AppFolder().empty() ? ReadPackage(*bytes, *key) : std::nullopt;
    if (package && package->channel != channel) return std::nullopt;
    return package;
}

// The installed package of each channel is kept, so that its files can be checked against the signature later.
std::string KeptPath(const std::string& channel) { return "Packages\\" + channel + ".package"; }

std::optional<ChannelPackage> KeptPackage(const std::string& channel) {
    return Verify(ReadWholeFile((AppFolder() + KeptPath(channel)).c_str()), channel);
}

// The edition that is shipped with the application has no package, and counts as intact.
bool FilesAreIntact(const std::string& channel) {
    if (DeliveryService::Value(channel, "PackageKept").empty()) return true;
    const auto package = KeptPackage(channel);
    return package && std::ranges::all_of(package->files, [](const PackageFile& file) {
               return ReadWholeFile((AppFolder() + file.path).c_str()) == file.content;
           });
}

// The channel counts as reset until the last step, so that the next download repeats an install that was cut off.
std::int32_t Install(const InstallLock& lock, const ChannelPackage& package, const std::string& path) {
    const std::string& channel = package.channel;
    if (const std::int32_t status = DeliveryService::ResetChannel(channel)) return status;
    if (const std::uint32_t error = PutInPlace(lock, package.files)) return ResultFromError(error);
    if (const std::int32_t status = Forget(path)) return status;
    if (const std::int32_t status = DeliveryService::SetValue(channel, "PackageKept", "1")) return status;
    if (const std::int32_t status = DeliveryService::SetValue(channel, "Edition", package.edition)) return status;
    if (const std::int32_t status = DeliveryService::SetValue(channel, "FetchAll", "")) return status;
    return DeliveryService::SetUpdatedToday(channel);
}

} // namespace

std::int32_t DeliveryService::InstallPackage(const std::string& path, const std::string& channel, Source source) {
    const InstallLock lock;
    const auto bytes = ReadWholeFile(path.c_str());
    const std::string download = source == Source::Download ? path : "";
    auto package = Verify(bytes, channel);
    const bool isOlder = package && source == Source::Download && package->edition < Value(channel, "Edition");
    if (!package || isOlder) {
        Forget(download); // if this fails, the package is refused again next time
        return foreignPackage;
    }
    package->files.push_back({KeptPath(channel), *bytes});
    return Install(lock, *package, download);
}

std::optional<std::string> DeliveryService::ReadPackedFile(const std::string& package, const std::string& channel,
                                                           const std::string& name) {
    const auto verified = Verify(ReadWholeFile(package.c_str()), channel);
    if (!verified) return std::nullopt;
    const auto file = std::ranges::find_if(
        verified->files, [&](const PackageFile& one) { return strcasecmp(one.path.c_str(), name.c_str()) == 0; });
    return file == verified->files.end() ? std::nullopt : std::optional(file->content);
}

bool DeliveryService::HasDelivered(const std::string& channel, const PackageFile& file) {
    return ReadPackedFile(AppFolder() + KeptPath(channel), channel, file.path) == file.content;
}

std::int32_t DeliveryService::ResetChannel(const std::string& channel) {
    const std::int32_t status = SetValue(channel, "FetchAll", "1");
    return status ? status : SetValue(channel, "LastUpdate", "");
}

std::int32_t DeliveryService::AddPending(const std::string& path, const std::string& channel) {
    return SetValue(pendingSection, path, channel);
}

std::vector<std::string> DeliveryService::Pending(const std::string& channel) {
    std::vector<std::string> paths;
    for (const std::string& path : Keys(pendingSection))
        if (channel.empty() || Value(pendingSection, path) == channel) paths.push_back(path);
    return paths;
}

std::string DeliveryService::PendingChannel(const std::string& path) { return Value(pendingSection, path); }

std::string DeliveryService::DownloadFolder() { return AppFolder() + "Download"; }

std::string DeliveryService::KnownEdition(const std::string& channel) {
    return Value(channel, "FetchAll").empty() && FilesAreIntact(channel) ? Value(channel, "Edition") : "";
}

std::int32_t DeliveryService::SetUpdatedToday(const std::string& channel) {
    const std::time_t now = Clock::Seconds();
    std::tm local{};
    localtime_r(&now, &local);
    char text[16];
    std::strftime(text, sizeof text, "%Y_%m_%d", &local);
    return SetValue(channel, "LastUpdate", text);
}

std::string DeliveryService::Value(const std::string& channel, const std::string& key) {
    return ReadSetting(SettingsFile(), channel, key).value_or("");
}

std::int32_t DeliveryService::SetValue(const std::string& channel, const std::string& key, const std::string& value) {
    const bool written = _UtilWritePrivateProfileString(
        channel.c_str(), key.c_str(), value.empty() ? nullptr : value.c_str(), SettingsFile().c_str(), __FILE__,
        __LINE__);
    return written ? 0 : ResultFromError(GetLastError());
}

void DeliveryService::SetPatchChannel(const std::string& name) { Service().patchChannel = name; }

DeliveryService::Work& DeliveryService::GetWork() { return Service().work; }

DeliveryService::Script& DeliveryService::GetScript() { return Service().script; }

void DeliveryService::Reset() { Service() = {}; }

DeliverySystemChannelMap& DeliverySystemChannelMap::Instance() {
    static DeliverySystemChannelMap map;
    return map;
}

Util::TString DeliverySystemChannelMap::GetPatchChannelName() const { return Util::TString(Service().patchChannel); }

Util::TString DeliverySystemChannelMap::MapPatchNameInChannelList(const Util::TString& list) const {
    std::string mapped;
    std::string_view rest(list);
    for (bool more = true; more;) {
        const std::string_view name = rest.substr(0, rest.find('~'));
        mapped += name == "Patch" ? std::string_view(Service().patchChannel) : name;
        more = name.size() < rest.size();
        if (more) mapped += '~';
        rest.remove_prefix(std::min(name.size() + 1, rest.size()));
    }
    return Util::TString(mapped);
}

const StateReset stateReset(DeliveryService::Reset);
