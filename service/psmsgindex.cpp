#include "service/psmsgindex.h"

#include "foundation/fields.h"
#include "host/corekit/settingstext.h"
#include "host/corekit/text.h"
#include "host/hostbase/states.h"
#include "service/fsfeatures.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdlib>
#include <map>
#include <string_view>

namespace {

// Longer values are truncated to these lengths.
namespace Width {
constexpr std::size_t Flag = 1, Word = 5, Name = 9, Date = 13, FileName = 14, Status = 99, Text = 255, Features = 999;
}

struct Section {
    const SettingsText& file;
    std::string_view name;

    std::string Text(std::string_view key, std::size_t width, std::string_view absent = "None") const {
        const std::string_view* const value = file.Find(name, key);
        const std::string_view text = (value ? *value : absent).substr(0, width);
        return std::string(text.substr(0, text.find('\0')));
    }
};

bool Is(std::string_view text, std::string_view word) {
    return Util::CompareStrings(text, word, Util::CaseIgnored) == 0;
}

bool IsAll(std::string_view text) { return Is(text, "All") || Is(text, "Any"); }

// Whether the name stays inside the folder and cannot add arguments to a browser command.
bool IsBareName(std::string_view name) {
    return !name.empty() && name.find_first_of("\\/:&?#%") == name.npos && name.find("..") == name.npos;
}

// --- parsers

bool ParseVersion(const std::string& text, VersionTag& version) {
    const std::size_t dot = text.find('.');
    if (dot == 0 || dot == text.npos || dot + 1 == text.size()) return false;
    version = {std::atoi(text.c_str()), std::atoi(text.c_str() + dot + 1)};
    return true;
}

bool ParseVersionList(const std::string& list, PSMessageTag& message) {
    for (const std::string_view item : Fields(list, ',')) {
        if (!item.empty() && !ParseVersion(std::string(item), message.versions.emplace_back())) return false;
    }
    return true;
}

std::uint32_t ParseServiceFlags(const std::string& list) {
    std::uint32_t mask = 0;
    for (const std::string_view word : Fields(list, ',')) {
        if (Is(word, "No")) mask |= PSMessageTag::No;
        else if (Is(word, "Applied")) mask |= PSMessageTag::Applied;
        else if (Is(word, "Active")) mask |= PSMessageTag::Active;
        else if (Is(word, "Terminated")) mask |= PSMessageTag::Terminated;
        else if (IsAll(word)) mask |= PSMessageTag::Any;
    }
    return mask;
}

void ParseStateList(const std::string& list, PSMessageTag& message) {
    for (const std::string_view name : Fields(list, ',')) message.states.push_back(GetStateTypeFromString(name));
}

// The list ends at its first empty item. Returns false if it has no code.
bool ParseFeatureList(const std::string& list, PSMessageTag& message) {
    for (const std::string_view code : Fields(list, ',')) {
        if (code.empty()) break;
        message.features.emplace_back(code);
    }
    return !message.features.empty();
}

// Reads "3/4/2025", "03/04/2025" and "03042025".
DateType32 ParseDate(std::string_view text) {
    const auto take = [&text](std::int32_t digits) {
        std::int32_t number = 0;
        for (; digits > 0 && !text.empty() && std::isdigit(static_cast<unsigned char>(text.front())); --digits) {
            number = number * 10 + (text.front() - '0');
            text.remove_prefix(1);
        }
        if (text.starts_with('/')) text.remove_prefix(1);
        return number;
    };
    const std::int32_t month = take(2), day = take(2), year = take(4);
    return {month, day, year};
}

// --- one reader for each group of keys; false rejects the message

bool ReadMessageType(const Section& section, EnumMessageType wanted, PSMessageTag& message) {
    const std::string type = section.Text("MessageType", Width::Word);
    message.type = Is(type, "INFO") ? InfoMessage : Is(type, "PROMO") ? PromoMessage : AnyMessage;
    return wanted == AnyMessage || wanted == message.type;
}

bool ReadFileName(const Section& section, PSMessageTag& message) {
    message.fileName = section.Text("FileName", Width::FileName, "dummy");
    return !Is(message.fileName, "dummy") && IsBareName(message.fileName);
}

bool ReadVersions(const Section& section, PSMessageTag& message) {
    constexpr VersionTag highest{32767, 32767};
    const std::string low = section.Text("VersionMin", Width::Word), high = section.Text("VersionMax", Width::Word);
    message.isVersionRange = !Is(low, "None") && !Is(high, "None");
    if (message.isVersionRange) return ParseVersion(low, message.minVersion) && ParseVersion(high, message.maxVersion);
    const std::string list = section.Text("Versions", Width::Text);
    if (!IsAll(list)) return ParseVersionList(list, message);
    message.isVersionRange = true;
    message.maxVersion = highest;
    return true;
}

bool ReadDates(const Section& section, PSMessageTag& message) {
    message.firstDate = ParseDate(section.Text("FirstDate", Width::Date, ""));
    message.lastDate = ParseDate(section.Text("LastDate", Width::Date, ""));
    return !message.firstDate.IsZero() && !message.lastDate.IsZero();
}

bool ReadFlags(const Section& section, PSMessageTag& message) {
    const std::string flag = section.Text("CanDelete", Width::Flag, "?");
    message.canDelete = Is(flag, "Y");
    return message.canDelete || Is(flag, "N");
}

bool ReadStates(const Section& section, PSMessageTag& message) {
    const std::string list = section.Text("States", Width::Text);
    message.allStates = IsAll(list);
    if (!message.allStates) ParseStateList(list, message);
    return !Is(list, "None");
}

bool ReadFeatureList(const Section& section, PSMessageTag& message) {
    const std::string list = section.Text("FeatureList", Width::Features, "Any");
    return Is(list, "Any") || ParseFeatureList(list, message);
}

void ReadServiceFlags(const Section& section, PSMessageTag& message) {
    message.taxService = ParseServiceFlags(section.Text("TaxService", Width::Text));
    message.ddService = ParseServiceFlags(section.Text("DDService", Width::Text));
    message.lundaService = ParseServiceFlags(section.Text("LundaService", Width::Text));
}

void ReadHeader(const Section& section, PSMessageTag& message) {
    message.header = section.Text("Header", Width::Text, "");
}

void ReadTaxTableRange(const Section& section, PSMessageTag& message) {
    constexpr std::int32_t noUpperBound = -1; // the numbers are compared unsigned
    message.minTaxTable = section.file.Number(section.name, "TaxTableMin", 0);
    message.maxTaxTable = section.file.Number(section.name, "TaxTableMax", noUpperBound);
}

void ReadServiceLevel(const Section& section, PSMessageTag& message) {
    message.serviceLevel = std::atoi(section.Text("ServiceLevel", Width::Name, "Any").c_str()); // "Any" gives 0
}

void ReadFeatureStatus(const Section& section, PSMessageTag& message) {
    message.featureStatus = GetFeatureStatusFromText(section.Text("FeatureStatus", Width::Status, "Any"));
}

bool ReadMessage(const Section& section, EnumMessageType wanted, PSMessageTag& message) {
    message.section = section.name;
    ReadServiceFlags(section, message);
    ReadHeader(section, message);
    ReadTaxTableRange(section, message);
    ReadServiceLevel(section, message);
    ReadFeatureStatus(section, message);
    return ReadMessageType(section, wanted, message) && ReadFileName(section, message) &&
           ReadVersions(section, message) && ReadDates(section, message) && ReadFlags(section, message) &&
           ReadStates(section, message) && ReadFeatureList(section, message);
}

// Returns the section names by entry number. It goes by the keys that exist, because the count can be any number.
std::map<std::int32_t, std::string> ReadEntries(const SettingsText& index) {
    constexpr std::string_view prefix = "Msg";
    const Section list{index, "MessageList"};
    const auto count = static_cast<std::int32_t>(index.Number(list.name, "NumMsgs", 0));
    std::map<std::int32_t, std::string> entries;
    for (const std::string_view key : index.Keys(list.name)) {
        std::int32_t number = -1;
        std::from_chars(key.data() + std::min(prefix.size(), key.size()), key.data() + key.size(), number);
        if (number >= 0 && number < count && Is(key, std::string(prefix) + std::to_string(number)))
            entries.emplace(number, list.Text(key, Width::Name));
    }
    return entries;
}

} // namespace

std::vector<PSMessageTag> ReadMessages(const SettingsText& index, EnumMessageType type) {
    std::vector<PSMessageTag> messages;
    for (const auto& [number, name] : ReadEntries(index)) {
        if (!ReadMessage({index, name}, type, messages.emplace_back())) messages.pop_back();
    }
    return messages;
}

void ReadMarks(const SettingsText& status, PSMessageTag& message) {
    const Section section{status, message.section};
    message.deleted = Is(section.Text("Deleted", Width::Flag, "N"), "Y");
    message.read = Is(section.Text("Read", Width::Flag, "N"), "Y");
    message.presented = Is(section.Text("Presented", Width::Flag, "N"), "Y");
}

std::vector<std::string> ReadExpiredFiles(const SettingsText& deletedList) {
    const Section list{deletedList, "FileList"};
    std::vector<std::string> names;
    for (const std::string_view key : deletedList.Keys(list.name)) {
        if (std::string name = list.Text(key, Width::FileName); IsBareName(name)) names.push_back(std::move(name));
    }
    return names;
}
