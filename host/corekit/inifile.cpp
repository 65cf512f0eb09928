#include "host/corekit/inifile.h"

#include "host/corekit/filestamp.h"
#include "host/corekit/settingstext.h"
#include "host/small/statereset.h"
#include "host/windows/descriptor.h"
#include "host/windows/machine.h"
#include "host/windows/paths.h"

#include <sys/file.h>
#include <unistd.h>
#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <map>
#include <memory>
#include <mutex>

namespace fs = std::filesystem;

namespace {

using Settings = std::shared_ptr<const SettingsText>;

constexpr std::int64_t largestFile = 64 << 20;
// Two changes within one tick of the file system's clock get the same time stamp, so the stamp is trusted only for
// files older than this many nanoseconds.
constexpr std::int64_t coarsestTick = INT64_C(2500000000);
constexpr std::int32_t maxReadRetries = 3;
constexpr std::size_t maxCachedFiles = 64;

struct CachedFile {
    Util::FileStamp stamp;
    bool settled = false; // the stamp alone shows whether the file has changed
    Settings settings;
};
struct State {
    std::mutex guard;
    std::map<std::string, CachedFile> files;
};
State& Cache() {
    static State& state = *new State;
    return state;
}
std::atomic<std::int32_t> refusals = 0;

std::optional<std::string> ReadOnce(std::int32_t file, std::int64_t size) {
    std::string content(static_cast<std::size_t>(size), '\0');
    std::size_t filled = 0;
    while (filled < content.size()) {
        const auto count = read(file, content.data() + filled, content.size() - filled);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return {};
        if (count == 0) break;
        filled += static_cast<std::size_t>(count);
    }
    content.resize(filled);
    return content;
}

std::int64_t Now() {
    timespec time{};
    clock_gettime(CLOCK_REALTIME, &time);
    return time.tv_sec * INT64_C(1000000000) + time.tv_nsec;
}

struct Read {
    std::string content;
    Util::FileStamp stamp;
};

// Returns the file's content, or nullopt with errno set if it cannot be read.
std::optional<Read> ReadFile(const std::string& path) {
    for (std::int32_t attempt = 0;; ++attempt) {
        const Descriptor file(path.c_str(), O_RDONLY | O_NONBLOCK);
        struct stat now;
        if (!file || fstat(file.Number(), &now) != 0) return {};
        if (!S_ISREG(now.st_mode) || now.st_size > largestFile) {
            errno = EACCES;
            return {};
        }
        const auto stamp = Util::FileStamp::Of(now);
        auto content = ReadOnce(file.Number(), now.st_size);
        if (!content || fstat(file.Number(), &now) != 0) return {};
        const bool unchanged = stamp == Util::FileStamp::Of(now); // false if the file was written during the read
        if (unchanged || attempt == maxReadRetries) return Read{std::move(*content), stamp};
    }
}

// Returns the file's current content, parsed; null if it cannot be read.
Settings Load(const char* path) {
    const std::string real = NativePath(path).string();
    if (real.empty()) return nullptr;
    const std::lock_guard lock(Cache().guard);
    auto& files = Cache().files;
    const auto known = files.find(real);
    if (known != files.end() && known->second.settled && known->second.stamp == Util::FileStamp::At(real.c_str()))
        return known->second.settings;

    const std::int64_t now = Now();
    auto file = ReadFile(real);
    if (!file) {
        if (known != files.end()) files.erase(known);
        return nullptr;
    }
    if (known == files.end() && files.size() >= maxCachedFiles) files.clear();
    CachedFile& cached = files[real];
    if (!cached.settings || cached.settings->Content() != file->content)
        cached.settings = std::make_shared<const SettingsText>(std::move(file->content));
    cached.stamp = file->stamp;
    cached.settled = std::max(cached.stamp.written, cached.stamp.changed) + coarsestTick < now;
    return cached.settings;
}

std::uint32_t CopyText(std::string_view text, char* out, std::uint32_t size) {
    if (!out || size == 0) return 0;
    const auto length = static_cast<std::uint32_t>(std::min<std::size_t>(text.size(), size - 1));
    text.copy(out, length);
    out[length] = 0;
    return length;
}

// Copies each name with its terminator, and a second terminator after the last.
template <class Names>
std::uint32_t CopyList(const Names& names, const char* defaultValue, char* out, std::uint32_t size) {
    std::string list;
    for (const auto& name : names) list.append(name).append(1, '\0');
    if (!out || size < 2) return CopyText("", out, size);
    if (list.empty()) {
        const std::uint32_t length = CopyText(defaultValue ? defaultValue : "", out, size - 1);
        out[length + 1] = 0;
        return length;
    }
    if (list.size() < size) {
        std::memcpy(out, list.c_str(), list.size() + 1);
        return static_cast<std::uint32_t>(list.size());
    }
    std::memcpy(out, list.data(), size - 2);
    out[size - 2] = out[size - 1] = 0;
    return size - 2;
}

bool WriteAll(std::int32_t file, std::string_view text) {
    while (!text.empty()) {
        const auto count = write(file, text.data(), text.size());
        if (count < 0 && errno != EINTR) return false;
        if (count > 0) text.remove_prefix(static_cast<std::size_t>(count));
    }
    return true;
}

// Replaces the file atomically, so that neither a reader nor a crash can see it half written.
bool Replace(const std::string& path, const std::string& content, const Descriptor& folder) {
    const std::string fresh = path + ".new";
    unlink(fresh.c_str()); // can only be left from a crash, since the folder is locked
    bool done = false;
    {
        const Descriptor file(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL);
        if (!file) return false;
        struct stat old;
        const bool keepsMode = stat(path.c_str(), &old) != 0 || fchmod(file.Number(), old.st_mode & 07777) == 0;
        done = keepsMode && WriteAll(file.Number(), content) && fsync(file.Number()) == 0;
    }
    if (done && rename(fresh.c_str(), path.c_str()) == 0) return fsync(folder.Number()) == 0;
    const std::int32_t error = errno;
    unlink(fresh.c_str());
    errno = error;
    return false;
}

bool LockFolder(const Descriptor& folder) {
    while (flock(folder.Number(), LOCK_EX) != 0)
        if (errno != EINTR) return false;
    return true;
}

// `change` takes the current text and returns the new text.
template <class Change>
bool Rewrite(const fs::path& named, Change change) {
    std::error_code missing;
    const fs::path resolved = fs::canonical(named, missing); // writes through a symbolic link, not over it
    const std::string path = (missing ? fs::absolute(named) : resolved).string();
    const Descriptor folder(fs::path(path).parent_path().c_str(), O_RDONLY | O_DIRECTORY);
    if (!folder || !LockFolder(folder)) return false;
    const auto file = ReadFile(path);
    if (!file && errno != ENOENT) return false; // never replace what cannot be read
    const SettingsText before(file ? file->content : std::string());
    const std::string after = change(before);
    return after == before.Content() || Replace(path, after, folder);
}

} // namespace

std::optional<std::string> ReadSetting(const std::string& path, const std::string& section, const std::string& key) {
    const Settings settings = Load(path.c_str());
    const std::string_view* value = settings ? settings->Find(section, key) : nullptr;
    return value ? std::optional<std::string>(*value) : std::nullopt;
}

std::shared_ptr<const SettingsText> ReadSettings(const std::string& path) {
    const Settings settings = Load(path.c_str());
    return settings ? settings : std::make_shared<const SettingsText>("");
}

bool FillEmptySettings(const std::string& path, const std::string& content) {
    const fs::path real = NativePath(path.c_str());
    return !real.empty() &&
           Rewrite(real, [&](const SettingsText& text) { return text.Content().empty() ? content : text.Content(); });
}

std::uint32_t GetPrivateProfileStringA(const char* section, const char* key, const char* defaultValue, char* out,
                                       std::uint32_t size, const char* path) {
    const Settings settings = Load(path);
    if (!section || !key) {
        using Names = std::vector<std::string_view>;
        const Names names = !settings ? Names() : section ? settings->Keys(section) : settings->Sections();
        return CopyList(names, defaultValue, out, size);
    }
    const std::string_view* value = settings ? settings->Find(section, key) : nullptr;
    return CopyText(value ? *value : std::string_view(defaultValue ? defaultValue : ""), out, size);
}

std::uint32_t _UtilGetPrivateProfileString(const char* section, const char* key, const char* defaultValue, char* out,
                                           std::uint32_t size, const char* path, const char*, std::int32_t) {
    return GetPrivateProfileStringA(section, key, defaultValue, out, size, path);
}

std::uint32_t _UtilGetPrivateProfileInt(const char* section, const char* key, std::int32_t defaultValue,
                                        const char* path) {
    const Settings settings = section && key ? Load(path) : nullptr;
    return settings ? settings->Number(section, key, defaultValue) : static_cast<std::uint32_t>(defaultValue);
}

bool _UtilWritePrivateProfileString(const char* section, const char* key, const char* value, const char* path,
                                    const char*, std::int32_t) {
    const fs::path real = NativePath(path);
    if (refusals != 0) {
        if (refusals > 0) --refusals;
        SetLastError(ErrorAccessDenied);
        return false;
    }
    if (real.empty() || !section || !key || !SettingsText::IsValidName(section, key)) {
        SetLastError(real.empty() ? ErrorPathNotFound : ErrorGeneral);
        return false;
    }
    const bool written = Rewrite(real, [=](const SettingsText& text) {
        return value ? text.With(section, key, value) : text.Without(section, key);
    });
    if (!written) FileError(real, errno);
    return written;
}

std::uint32_t _UtilGetProfileString(const char* section, const char* key, const char* defaultValue, char* out,
                                    std::uint32_t size) {
    if (!section || key) return CopyText(defaultValue ? defaultValue : "", out, size);
    return CopyList(Printers(section), defaultValue, out, size);
}

void RefuseSettingWrites(std::int32_t times) { refusals = times; }

const StateReset stateReset([] {
    const std::lock_guard lock(Cache().guard);
    Cache().files.clear();
    refusals = 0;
});
