#pragma once
// The text of a settings file, parsed into sections and keys and edited line by line.
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#pragma GCC visibility push(default)

class SettingsText {
public:
    explicit SettingsText(std::string content);
    SettingsText(const SettingsText&) = delete;
    SettingsText& operator=(const SettingsText&) = delete;

    const std::string& Content() const { return m_content; }

    // Returns null if the key is missing; of duplicates, the first.
    const std::string_view* Find(std::string_view section, std::string_view key) const;
    // A missing or empty value gives the default, and a text that is no number gives 0.
    std::uint32_t Number(std::string_view section, std::string_view key, std::int32_t defaultValue) const;
    // Each name once, in the order of the file.
    std::vector<std::string_view> Sections() const;
    std::vector<std::string_view> Keys(std::string_view section) const;

    // Both return the whole text, with one key set or removed. The names must pass IsValidName.
    std::string With(std::string_view section, std::string_view key, std::string_view value) const;
    std::string Without(std::string_view section, std::string_view key) const;

    // Whether a section and key with these names could be read back after writing.
    static bool IsValidName(std::string_view section, std::string_view key);

private:
    struct LessIgnoringCase {
        bool operator()(std::string_view a, std::string_view b) const;
    };
    using Index = std::map<std::string_view, std::size_t, LessIgnoringCase>; // the position of each name's first use

    struct Entry {
        std::string_view key;
        std::string_view value;
        std::size_t start; // of its line
        std::size_t end;   // of its line, without the line end
    };
    struct Section {
        std::string_view name;
        std::size_t end; // where a new key is inserted: after the last non-blank line
        std::vector<Entry> entries;
        Index keys;
    };

    void ParseLine(std::size_t start, std::size_t end);
    const Section* FindSection(std::string_view name) const;

    std::string m_content;
    std::vector<Section> m_sections;
    Index m_names;
};

#pragma GCC visibility pop
