#include "foundation/psutils.h"

#include "host/corekit/log.h"
#include "host/corekit/text.h"
#include "host/hostbase/clocktime.h"
#include "host/hostbase/query.h"
#include "host/hostbase/texts.h"
#include "host/windows/paths.h"
#include "resources/texts/timedloglines.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace {

// Returns the lines without comments and line ends; none if the file cannot be read. A longer line counts as several.
std::vector<std::string> ReadIniLines(const char* file) {
    constexpr std::size_t maxLineLength = 999;
    const std::string text = file ? ReadWholeFile(file).value_or("") : "";
    std::vector<std::string> lines;
    for (std::string_view rest = text; !rest.empty();) {
        std::string_view line = rest.substr(0, maxLineLength);
        if (const std::size_t end = line.find('\n'); end != line.npos) line = line.substr(0, end + 1);
        rest.remove_prefix(line.size());
        line = line.substr(0, line.find_first_of(";\r\n"));
        if (!line.empty()) lines.emplace_back(line);
    }
    return lines;
}

bool IsSectionLine(std::string_view line) { return line.starts_with('[') && line.ends_with(']'); }

bool IsSameName(std::string_view a, std::string_view b) { return Util::CompareStrings(a, b, Util::CaseIgnored) == 0; }

std::optional<std::string> FindIniValue(const char* file, std::string_view section, std::string_view key) {
    bool inSection = false;
    for (const std::string& line : ReadIniLines(file)) {
        if (IsSectionLine(line)) {
            if (inSection) break;
            inSection = IsSameName(line.substr(1, section.size()), section);
        } else if (const std::size_t equals = line.find('='); inSection && equals != line.npos) {
            if (IsSameName(line.substr(0, equals), key)) return line.substr(equals + 1);
        }
    }
    return std::nullopt;
}

} // namespace

std::int32_t GetNumberEmployees(bool all) {
    DQEWrapper query;
    query.SetTrans(RowKind::Employees);
    query.SetSelect(Col::Employee, DQE::Count);
    query.SetStatement(Col::IsDeleted, SelectOp::Equal, false);
    if (!all) query.SetStatement(Col::IsInactive, SelectOp::Equal, false);
    return query.DoQuery().Succeeded() && query.First() ? query.GetInt(0) : 0;
}

bool IsStateExcluded(VxEnumerations::StateType state) {
    constexpr VxEnumerations::StateType indiana = 16, puertoRico = 40;
    return state == indiana || state == puertoRico;
}

void PayrollDebugPrintWithTime(std::int16_t entry) {
    Log::Trace(GetRFmtStr(textlist::TimedLogLines.number, entry).c_str(),
               DateAndTimeToString(GetVXSystemTime(), FourDigitYear));
}

char* LongToString(std::int32_t number, char* buffer, std::size_t size) {
    std::snprintf(buffer, size, "%d", number);
    return buffer;
}

char* ShortToString(std::int16_t number, char* buffer, std::size_t size) { return LongToString(number, buffer, size); }

std::uint32_t GetPrivateProfileStringVX(const char* section, const char* key, const char* fallback, char* out,
                                        std::uint32_t size, const char* file) {
    if (!out || size == 0) return 0;
    const std::optional<std::string> found = section && key ? FindIniValue(file, section, key) : std::nullopt;
    const std::size_t length = found.value_or(fallback ? fallback : "").copy(out, size - 1);
    out[length] = '\0';
    return static_cast<std::uint32_t>(length);
}

std::uint32_t GetPrivateProfileSectionNamesVX(char* out, std::uint32_t size, const char* file) {
    if (!out) return 0;
    std::fill_n(out, size, '\0');
    if (size < 2) return 0;
    std::string names;
    for (const std::string& line : ReadIniLines(file)) {
        if (IsSectionLine(line)) names += line.substr(1, line.size() - 2) + '\0';
    }
    return static_cast<std::uint32_t>(names.copy(out, names.size() < size ? names.size() : size - 2));
}

void PSWriteDebugFlag(const char* /*key*/, const char* /*value*/) {}

void ShowWendraTestRunner() {}
