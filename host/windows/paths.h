#pragma once
// Paths as the application writes them, "C:\Folder\File.ext" in any letter case, and the files behind them. Only
// here are they turned into real ones. A path that begins with a separator and no drive is a real absolute path.
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// The real path. Each part is looked up as written, then without regard to case; what is not there keeps its
// spelling. Empty for a drive that there is not, so that whatever is done with it fails.
std::filesystem::path NativePath(const char* path);
// The way back: with backslashes, from the drive that holds it.
std::string HostPath(const std::filesystem::path& real);

// The place of a file. A file in memory has no path.
class GlueFSSpecTag {
public:
    GlueFSSpecTag() = default;
    explicit GlueFSSpecTag(std::string path) : m_path(std::move(path)) {}
    const std::string& GetPath() const { return m_path; }
    std::string GetFileName() const { return m_path.substr(m_path.find_last_of("\\/") + 1); }

private:
    std::string m_path;
};

// The application's own folder, with a backslash at the end; "" until the program has set it. Either kind of path
// will do. Without a drive table of its own the one drive C: is this folder.
std::string AppFolder();
void SetAppFolder(const std::string& folder);

// Numbers of failed file operations. A success leaves the last one as it was.
enum FileErrorNumber : std::uint32_t {
    ErrorFileNotFound = 2,
    ErrorPathNotFound = 3,
    ErrorAccessDenied = 5,
    ErrorNotReady = 21,
    ErrorGeneral = 31,
    ErrorInUse = 32,
    ErrorAlreadyThere = 80,
    ErrorDiskFull = 112,
};
std::uint32_t GetLastError();
void SetLastError(std::uint32_t error);
std::string FormatMessageA(std::uint32_t error);
// The number for an errno met at this path; also makes it the last error.
std::uint32_t FileError(const std::filesystem::path& real, int systemError);

inline constexpr std::uint32_t noAttributes = 0xFFFFFFFFu;
// 0x10 folder, 0x80 ordinary file, noAttributes = unreadable, with the last error.
std::uint32_t FileAttributes(const char* path);
inline bool IsFile(const char* path) { return (FileAttributes(path) & 0x10) == 0; } // there, and no folder

bool CreateNewFile(const char* path); // true only when this call made it
bool CreateFolder(const char* path);
std::optional<std::string> ReadWholeFile(const char* path);
// With a backslash at the end, open to its owner only; "" = there is none.
std::string TempFolder();
std::string CurrentFolder();

struct Drive {
    std::string root;             // "D:\"
    std::filesystem::path folder; // what stands behind it
    std::uint32_t type = 3;       // 2 removable, 3 disk, 5 CD-ROM
    bool ready = true;
};
std::optional<std::vector<Drive>> Drives();    // in order of their roots; nothing = the list cannot be read
std::uint32_t GetDriveTypeA(const char* root); // 1 = no such drive

// For the program and for tests. An empty table brings back the one drive C:.
void SetDrives(std::vector<Drive> drives);
void RefuseDrives(bool refuse);
void SetTempFolder(std::optional<std::string> folder); // "" = none; nothing = the usual one
void ResetPaths();

#pragma GCC visibility pop
