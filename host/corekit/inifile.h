#pragma once
// Settings files: sections in brackets, keys and values parted by "=". Several processes read and write one file:
// each read answers what the file holds now, and each write replaces it whole, under a lock.
//
// Sections and keys match without regard to case, the first of doubled ones counts. Blanks around "=" and one pair
// of quotes around a value are not part of it; ";" opens a comment line.
#include <cstdint>
#include <optional>
#include <string>

#pragma GCC visibility push(default)

// Answers the characters written, without the terminator; too long a value is cut. A missing file, section or key
// gives the default. Without a key: the key names of the section; without a section: all section names; each name
// ended by a zero and the list by a second one.
std::uint32_t _UtilGetPrivateProfileString(const char* section, const char* key, const char* defaultValue, char* out,
                                           std::uint32_t size, const char* path, const char* file, std::int32_t line);
std::uint32_t GetPrivateProfileStringA(const char* section, const char* key, const char* defaultValue, char* out,
                                       std::uint32_t size, const char* path);
std::uint32_t _UtilGetPrivateProfileInt(const char* section, const char* key, std::int32_t defaultValue,
                                        const char* path);

// Without a value the key is deleted. Creates the file. False = not written; GetLastError tells why.
bool _UtilWritePrivateProfileString(const char* section, const char* key, const char* value, const char* path,
                                    const char* file, std::int32_t line);

// Key names of the printer sections "devices" and "PrinterPorts".
std::uint32_t _UtilGetProfileString(const char* section, const char* key, const char* defaultValue, char* out,
                                    std::uint32_t size);

// The value at any length; nothing when the key isn't there.
std::optional<std::string> ReadSetting(const std::string& path, const std::string& section, const std::string& key);

void RefuseSettingWrites(std::int32_t times = -1); // for tests: so many fail; -1 all, 0 none

#pragma GCC visibility pop
