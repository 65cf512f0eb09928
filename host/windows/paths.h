#pragma once
// Application paths ("C:\Folder\File.ext", case-insensitive) and operations on their files. Only this module converts
// them to native paths. A path that begins with a separator and has no drive is a native absolute path.
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// Returns the native path. Each part is looked up as written, then ignoring case; a part that does not exist keeps its
// spelling. An unknown drive gives an empty path, so that every operation on it fails.
std::filesystem::path NativePath(const char* path);
// The inverse of NativePath: a path with backslashes, on the drive that contains the file.
std::string HostPath(const std::filesystem::path& real);

// The location of a file. An in-memory file has no path.
class GlueFSSpecTag {
public:
    GlueFSSpecTag() = default;
    explicit GlueFSSpecTag(std::string path) : m_path(std::move(path)) {}
    const std::string& GetPath() const { return m_path; }
    std::string GetFileName() const { return m_path.substr(m_path.find_last_of("\\/") + 1); }

private:
    std::string m_path;
};

// The application's folder, with a trailing backslash; "" until the program has set it. SetAppFolder takes an
// application path or a native one. Without a drive table, the only drive, C:, maps to this folder.
std::string AppFolder();
void SetAppFolder(const std::string& folder);

// Error codes of file operations. A successful operation leaves the last error unchanged.
enum FileErrorNumber : std::uint32_t {
    ErrorFileNotFound = 2,
    ErrorPathNotFound = 3,
    ErrorAccessDenied = 5,
    ErrorNotReady = 21,
    ErrorGeneral = 31,
    ErrorInUse = 32,
    ErrorAlreadyExists = 80,
    ErrorDiskFull = 112,
};
std::uint32_t GetLastError();
void SetLastError(std::uint32_t error);
std::string FormatMessageA(std::uint32_t error);
// Converts an errno that occurred at this path to an error code, and sets that as the last error.
std::uint32_t FileError(const std::filesystem::path& real, int systemError);

inline constexpr std::uint32_t folderAttribute = 0x10;
inline constexpr std::uint32_t normalFileAttribute = 0x80;
inline constexpr std::uint32_t noAttributes = 0xFFFFFFFFu;
// Returns one of the constants above. If the path is unreadable, returns noAttributes and sets the last error.
std::uint32_t FileAttributes(const char* path);
inline bool IsFile(const char* path) { return (FileAttributes(path) & folderAttribute) == 0; } // false if missing

bool CreateNewFile(const char* path); // true only if this call created it
bool CreateFolder(const char* path);
std::optional<std::string> ReadWholeFile(const char* path);
// The temporary folder, with a trailing backslash and owner-only access; "" if there is none.
std::string TempFolder();
std::string CurrentFolder();

enum DriveType : std::uint32_t { DriveMissing = 1, DriveRemovable = 2, DriveFixed = 3, DriveCdRom = 5 };

struct Drive {
    std::string root;             // "D:\"
    std::filesystem::path folder; // the native folder that it maps to
    std::uint32_t type = DriveFixed;
    bool ready = true;
};
std::optional<std::vector<Drive>> Drives();    // sorted by root; nullopt if the list cannot be read
std::uint32_t GetDriveTypeA(const char* root); // returns a DriveType

// For the program and for tests. An empty table restores the single drive C:.
void SetDrives(std::vector<Drive> drives);
void RefuseDrives(bool refuse);
void SetTempFolder(std::optional<std::string> folder); // "" = none; nullopt restores the default
void ResetPaths();

#pragma GCC visibility pop
