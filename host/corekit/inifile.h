#pragma once
// Settings files: sections in brackets, keys and values separated by "=". Several processes share one file: each read
// returns the file's current content, and each write replaces the whole file under a lock.
//
// Sections and keys are case-insensitive; of duplicates the first counts. Blanks around "=" and one pair of quotes
// around a value are not part of the value; ";" starts a comment line.
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

class SettingsText;

#pragma GCC visibility push(default)

// Returns the number of characters written, without the terminator; a value that is too long is truncated. A missing
// file, section or key gives the default. A null key lists the section's keys, and a null section lists all sections;
// each name ends with a zero and the list with a second one.
std::uint32_t _UtilGetPrivateProfileString(const char* section, const char* key, const char* defaultValue, char* out,
                                           std::uint32_t size, const char* path, const char* file, std::int32_t line);
std::uint32_t GetPrivateProfileStringA(const char* section, const char* key, const char* defaultValue, char* out,
                                       std::uint32_t size, const char* path);
std::uint32_t _UtilGetPrivateProfileInt(const char* section, const char* key, std::int32_t defaultValue,
                                        const char* path);

// A null value deletes the key. Creates the file if needed. Returns false on failure and sets the last error.
bool _UtilWritePrivateProfileString(const char* section, const char* key, const char* value, const char* path,
                                    const char* file, std::int32_t line);

// Lists the key names of the printer sections "devices" and "PrinterPorts".
std::uint32_t _UtilGetProfileString(const char* section, const char* key, const char* defaultValue, char* out,
                                    std::uint32_t size);

// Returns the value, however long; nullopt if the key is missing.
std::optional<std::string> ReadSetting(const std::string& path, const std::string& section, const std::string& key);

// For many reads at once: the file as it is now (see settingstext.h). One that cannot be read is empty.
std::shared_ptr<const SettingsText> ReadSettings(const std::string& path);
// Writes the whole file, unless it already has content. Returns false on failure.
bool FillEmptySettings(const std::string& path, const std::string& content);

void RefuseSettingWrites(std::int32_t times = -1); // For tests: the next `times` writes fail; -1 = all, 0 = none.

#pragma GCC visibility pop
