#include "host/storedsettings/dbpreferences.h"

#include "host/storehost/companyfile.h"
#include "host/storehost/failedreads.h"
#include "host/storehost/refuse.h"
#include "host/storehost/statement.h"

#include <optional>
#include <stdexcept>

namespace {
const PlainTable preferences(
    "CREATE TABLE IF NOT EXISTS preference(user TEXT NOT NULL, name TEXT NOT NULL, value TEXT NOT NULL, "
    "PRIMARY KEY(user, name)) WITHOUT ROWID;");

constexpr std::string_view company; // the user name of company-wide preferences

bool IsRefusedHere(StoreOperation operation) {
    const std::int32_t status = HasRefusals() ? IsRefused(operation, {.table = "preference"}) : 0;
    if (status == refuseByThrowing) throw std::runtime_error("The company preferences cannot be reached.");
    return status != 0;
}

std::optional<std::string> Find(std::string_view user, Util::TextView name) {
    if (!CompanyFile::Active()) return std::nullopt;
    if (IsRefusedHere(StoreOperation::Read)) {
        ReportFailedRead();
        return std::nullopt;
    }
    try {
        Statement find("SELECT value FROM preference WHERE user = ? AND name = ?");
        if (find.Bind(1, user).Bind(2, name).Step()) return std::string(find.Text(0));
    } catch (const StoreError& error) {
        ReportFailedRead(error);
    }
    return std::nullopt;
}

template <class Text>
Util::Status Get(std::string_view user, Util::TextView name, Text& out) {
    const std::optional<std::string> value = Find(user, name);
    if (!value) return Util::Status::GetFailed();
    out = *value;
    return Util::Status::GetSucceeded();
}

Util::Status Set(std::string_view user, Util::TextView name, Util::TextView text) {
    if (!CompanyFile::Active() || IsRefusedHere(StoreOperation::Write)) return Util::Status::GetFailed();
    try {
        RunSql("REPLACE INTO preference(user, name, value) VALUES(?, ?, ?)", user, name, text);
        return Util::Status::GetSucceeded();
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
        return Util::Status::GetFailed();
    }
}

// The prefix keeps an empty user name from colliding with the company-wide preferences.
std::string User() { return CompanyFile::Active() ? "@" + CompanyFile::Active()->User() : std::string(); }
} // namespace

Util::Status DBPreferences::GetCompanyDBPreference(Util::TextView name, Util::TString& out) {
    return Get(company, name, out);
}
Util::Status DBPreferences::GetCompanyDBPreference(Util::TextView name, std::string& out) {
    return Get(company, name, out);
}
Util::Status DBPreferences::SetCompanyDBPreference(Util::TextView name, Util::TextView text) {
    return Set(company, name, text);
}
Util::Status DBPreferences::GetUserDBPreference(Util::TextView name, Util::TString& out) {
    return Get(User(), name, out);
}
Util::Status DBPreferences::SetUserDBPreference(Util::TextView name, Util::TextView text) {
    return Set(User(), name, text);
}
