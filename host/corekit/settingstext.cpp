#include "host/corekit/settingstext.h"

#include <strings.h>
#include <algorithm>
#include <charconv>
#include <set>

namespace {

constexpr std::string_view blanks = " \t\r\v\f";

std::string_view Trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(blanks);
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

std::string_view WithoutQuotes(std::string_view text) {
    const bool quoted = text.size() >= 2 && (text[0] == '"' || text[0] == '\'') && text.back() == text[0];
    return quoted ? text.substr(1, text.size() - 2) : text;
}

bool Same(std::string_view a, std::string_view b) {
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

// Quotes a value with leading or trailing blanks. Line ends become blanks, since they would start a new key.
std::string Line(std::string_view key, std::string_view value) {
    std::string line(key);
    line += '=';
    const std::size_t start = line.size();
    line += value;
    std::replace_if(
        line.begin() + static_cast<std::ptrdiff_t>(start), line.end(),
        [](char character) { return character == '\n' || character == '\r'; }, ' ');
    if (Trimmed(std::string_view(line).substr(start)).size() == value.size()) return line;
    return line.insert(start, 1, '"') + '"';
}

} // namespace

bool SettingsText::LessIgnoringCase::operator()(std::string_view a, std::string_view b) const {
    const std::size_t common = std::min(a.size(), b.size());
    const int order = common == 0 ? 0 : strncasecmp(a.data(), b.data(), common);
    return order ? order < 0 : a.size() < b.size();
}

SettingsText::SettingsText(std::string content) : m_content(std::move(content)) {
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF"; // some editors begin a file with it
    std::size_t start = m_content.starts_with(byteOrderMark) ? byteOrderMark.size() : 0;
    while (start < m_content.size()) {
        const std::size_t end = std::min(m_content.find('\n', start), m_content.size());
        ParseLine(start, end > start && m_content[end - 1] == '\r' ? end - 1 : end);
        start = end + 1;
    }
}

void SettingsText::ParseLine(std::size_t start, std::size_t end) {
    const std::string_view line = Trimmed(std::string_view(m_content).substr(start, end - start));
    if (line.empty()) return;
    if (line[0] == '[') {
        const std::size_t close = line.find(']');
        m_sections.push_back({Trimmed(line.substr(1, std::min(close, line.size()) - 1)), end, {}, {}});
        m_names.emplace(m_sections.back().name, m_sections.size() - 1);
        return;
    }
    if (m_sections.empty()) return;
    m_sections.back().end = end;
    const std::size_t equals = line.find('=');
    if (line[0] == ';' || equals == 0 || equals == std::string_view::npos) return;
    Section& section = m_sections.back();
    const std::string_view key = Trimmed(line.substr(0, equals));
    section.keys.emplace(key, section.entries.size());
    section.entries.push_back({key, WithoutQuotes(Trimmed(line.substr(equals + 1))), start, end});
}

const SettingsText::Section* SettingsText::FindSection(std::string_view name) const {
    const auto found = m_names.find(Trimmed(name));
    return found == m_names.end() ? nullptr : &m_sections[found->second];
}

const std::string_view* SettingsText::Find(std::string_view section, std::string_view key) const {
    const Section* found = FindSection(section);
    if (!found) return nullptr;
    const auto entry = found->keys.find(Trimmed(key));
    return entry == found->keys.end() ? nullptr : &found->entries[entry->second].value;
}

std::uint32_t SettingsText::Number(std::string_view section, std::string_view key, std::int32_t defaultValue) const {
    const std::string_view* value = Find(section, key);
    if (!value || value->empty()) return static_cast<std::uint32_t>(defaultValue);
    std::int64_t number = 0;
    std::from_chars(value->data() + (value->front() == '+'), value->data() + value->size(), number);
    return static_cast<std::uint32_t>(number);
}

std::vector<std::string_view> SettingsText::Sections() const {
    std::set<std::string_view, LessIgnoringCase> seen;
    std::vector<std::string_view> names;
    for (const Section& section : m_sections)
        if (!section.name.empty() && seen.insert(section.name).second) names.push_back(section.name);
    return names;
}

std::vector<std::string_view> SettingsText::Keys(std::string_view section) const {
    std::set<std::string_view, LessIgnoringCase> seen;
    std::vector<std::string_view> names;
    if (const Section* found = FindSection(section))
        for (const Entry& entry : found->entries)
            if (seen.insert(entry.key).second) names.push_back(entry.key);
    return names;
}

std::string SettingsText::With(std::string_view section, std::string_view key, std::string_view value) const {
    const std::string lineEnd = m_content.find("\r\n") == std::string::npos ? "\n" : "\r\n";
    std::string text = m_content;
    const Section* found = FindSection(section);
    if (!found) {
        if (!text.empty() && text.back() != '\n') text += lineEnd;
        return text.append("[")
            .append(Trimmed(section))
            .append("]")
            .append(lineEnd)
            .append(Line(Trimmed(key), value))
            .append(lineEnd);
    }
    for (const Entry& entry : found->entries)
        if (Same(entry.key, Trimmed(key)))
            return text.replace(entry.start, entry.end - entry.start, Line(entry.key, value));
    return text.insert(found->end, lineEnd + Line(Trimmed(key), value));
}

std::string SettingsText::Without(std::string_view section, std::string_view key) const {
    std::string text = m_content;
    const Section* found = FindSection(section);
    if (!found) return text;
    for (auto entry = found->entries.rbegin(); entry != found->entries.rend(); ++entry) { // removes duplicates too
        if (!Same(entry->key, Trimmed(key))) continue;
        const std::size_t next = std::min(text.find('\n', entry->end), text.size() - 1) + 1;
        text.erase(entry->start, next - entry->start);
    }
    return text;
}

bool SettingsText::IsValidName(std::string_view section, std::string_view key) {
    section = Trimmed(section);
    key = Trimmed(key);
    return !section.empty() && section.find_first_of("]\r\n") == std::string_view::npos && !key.empty() &&
           key.find_first_of("=\r\n") == std::string_view::npos && key[0] != ';' && key[0] != '[';
}
