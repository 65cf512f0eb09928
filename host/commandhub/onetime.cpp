#include "host/commandhub/onetime.h"

#include "host/storedsettings/dbpreferences.h"
#include "host/wageassets/numbered.h"

#include <string>

namespace {

std::string Preference(std::int32_t id) { return "OneTimeMessage" + std::to_string(id); }

} // namespace

bool OneTimeMessageAsked(std::int32_t id, const void*) {
    Util::TString asked;
    return DBPreferences::GetCompanyDBPreference(Preference(id).c_str(), asked).Succeeded() && asked == "T";
}

void SetOneTimeMessageAsked(std::int32_t id) { DBPreferences::SetCompanyDBPreference(Preference(id).c_str(), "T"); }

std::int32_t OneTimeMessage(const void*, std::int32_t id, const void*, const void*, const void*) {
    const std::int32_t answer = ShowNumberedMessage({Module::Payroll, id});
    SetOneTimeMessageAsked(id);
    return answer;
}
