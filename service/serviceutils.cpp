#include "service/serviceutils.h"

#include "host/companysettings/prefs.h"
#include "host/corekit/log.h"
#include "host/hostbase/switches.h"
#include "host/small/netstate.h"
#include "service/payrollstatus.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string_view>

namespace {

constexpr char fundingModel[] = "FundingModel";
constexpr std::int32_t defaultFundingDays = 2;
constexpr std::size_t maxNumberedArgs = 9;

bool IsNextDayPayrollOn() {
    return KillSwitchHelper::getInstance().IsFeatureEnabled("Payroll", "EnableNextDayPayroll");
}

// Returns where an unquoted value ends. The delimiters are tried in order; the first one that occurs anywhere wins.
std::size_t ValueEnd(std::string_view text) {
    for (const char end : {'&', ' ', '<', '>'})
        if (const std::size_t at = text.find(end); at != text.npos) return at;
    return text.size();
}

} // namespace

bool ApplySickAccrualFix() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    return preferences && preferences->GetSickPaySwitchAccrualFix() && PayrollStatus::isSickPayFeatureAvailable();
}

std::int32_t GetFundingModelFromDB() {
    const PrefsTag* preferences = GetPreferences();
    if (!preferences || !IsNextDayPayrollOn()) return defaultFundingDays;
    const Util::TString stored = preferences->ReadDBPreferences(fundingModel);
    return stored.IsEmpty() ? defaultFundingDays : std::atoi(stored.c_str());
}

bool ProcessFundingModel(const Util::TString& model) {
    PrefsTag* preferences = GetPreferences();
    if (!preferences || !IsNextDayPayrollOn()) return true;
    std::string_view days = model;
    days = days.substr(0, days.find('D'));
    days.remove_prefix(std::min(days.find_first_not_of(' '), days.size()));
    const Util::TString stored = preferences->ReadDBPreferences(fundingModel);
    try {
        if (stored.IsEmpty() || stored != days) preferences->WriteDBPreferences(fundingModel, days);
    } catch (...) {
        Log::UnexpectedError("ProcessFundingModel");
        return false;
    }
    return true;
}

bool GetNamedValue(const char* text, const char* name, char* value, std::int32_t size) {
    if (!text || !name || !value) {
        Log::CheckFailed("buf != NULL && name != NULL && value != NULL");
        return false;
    }
    std::string_view rest = text;
    const std::size_t at = rest.find(name);
    const std::size_t equals = at == rest.npos ? at : rest.find('=', at + std::strlen(name));
    if (equals == rest.npos) return false;
    rest.remove_prefix(equals + 1);
    if (rest.starts_with('"')) {
        rest.remove_prefix(1);
        const std::size_t quote = rest.find('"');
        if (quote == rest.npos) return false;
        rest = rest.substr(0, quote);
    } else {
        rest = rest.substr(0, ValueEnd(rest));
    }
    if (rest.empty() || static_cast<std::int64_t>(rest.size()) > size - 1) return false;
    std::memset(value, 0, static_cast<std::size_t>(size));
    rest.copy(value, rest.size());
    return true;
}

bool GetDelimitedField(const Util::TString& source, std::int32_t n, char separator, Util::TString& out,
                       bool keepSpaces) {
    const Util::TString copy = source; // `out` may be the source
    std::string_view rest = copy;
    out.Empty();
    for (; n > 0; --n) {
        const std::size_t at = rest.find(separator);
        if (at == rest.npos) return false;
        rest.remove_prefix(at + 1);
    }
    const std::string_view field = rest.substr(0, rest.find(separator));
    if (field.empty()) return keepSpaces && !rest.empty();
    out = field;
    if (!keepSpaces) {
        out.TrimLeft();
        out.TrimRight();
    }
    return true;
}

void FillNumberedArgs(Util::TString& out, const Util::TString& message, const std::vector<const char*>& texts) {
    const std::string_view pattern = message;
    std::string filled;
    for (std::size_t at = 0; at < pattern.size(); ++at) {
        const std::size_t number =
            pattern[at] == '%' && at + 1 < pattern.size()
                ? static_cast<std::size_t>(pattern[at + 1] - '1')
                : texts.size();
        if (number < std::min(texts.size(), maxNumberedArgs) && texts[number]) {
            filled += texts[number];
            ++at;
        } else {
            filled += pattern[at];
        }
    }
    out = filled;
}

char* CopyBlockCat(char* destination, const char* source, std::int32_t size) {
    if (!destination || !source || size <= 0) return destination;
    const std::size_t capacity = static_cast<std::size_t>(size);
    const std::size_t used = strnlen(destination, capacity);
    if (used + 1 < capacity) std::strncat(destination, source, capacity - used - 1);
    return destination;
}

OnlineConnectionGuard::~OnlineConnectionGuard() {
    if (connection) connection->Release(1);
    ICDisconnect(0);
}

std::uint32_t ZNXCallback(std::uint32_t status, ZNXCallbackData* data) {
    if (status == ZNXStatusText && data && data->destination && data->text && data->size > 0) {
        const std::size_t length = strnlen(data->text, data->size - 1);
        std::memcpy(data->destination, data->text, length);
        data->destination[length] = 0;
    }
    return 0;
}
