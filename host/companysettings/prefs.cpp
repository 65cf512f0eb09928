#include "host/companysettings/prefs.h"

#include "host/companysettings/records.h"
#include "host/desk/desk.h"
#include "host/recordstore/element.h"
#include "host/small/statereset.h"
#include "host/storedsettings/dbpreferences.h"
#include "host/storehost/refuse.h"

#include <algorithm>
#include <functional>
#include <map>
#include <stdexcept>

namespace {
constexpr std::int32_t addressLineWidth = 41;

bool hidden = false;

// The preferences that were set in this process but not written yet: their values, and for each such field a function
// that copies it into the record.
class Pending {
public:
    template <class Member>
    void Set(const char* name, Member PrefsRecord::*member, const Member& value) {
        if (!CompanyFile::Active()) return;
        m_values.*member = value;
        m_fields[name] = [this, member](PrefsRecord& record) { record.*member = m_values.*member; };
    }
    template <class Member>
    Member Get(const char* name, Member PrefsRecord::*member) const {
        if (!m_fields.empty() && m_fields.contains(name)) return m_values.*member;
        return CompanyPrefs().Read(member);
    }

    bool Write(const char* onlyName = nullptr) {
        if (m_fields.empty()) return true;
        bool refused = false;
        const bool written = CompanyPrefs().Write([&](PrefsRecord& record) {
            for (const auto& [name, apply] : m_fields) {
                if (onlyName && onlyName != name) continue;
                if (IsRefused(StoreOperation::Write, {.table = std::string(name)})) refused = true;
                else apply(record);
            }
        });
        // A field that could not be written reverts to the file's value, so that the caller notices.
        if (onlyName) m_fields.erase(onlyName);
        else m_fields.clear();
        return written && !refused;
    }
    void Forget() { m_fields.clear(); }

private:
    PrefsRecord m_values;
    std::map<std::string_view, std::function<void(PrefsRecord&)>> m_fields;
};

Pending& Unsaved() {
    static Pending pending;
    return pending;
}

const bool registered = [] {
    CompanyFile::OnIdle([] {
        if (!CompanyFile::Active()) Unsaved().Forget();
    });
    return true;
}();
} // namespace

#define VALUE(Type, Name)                                                                       \
    auto PrefsTag::Get##Name() const->Type { return Unsaved().Get(#Name, &PrefsRecord::Name); } \
    void PrefsTag::Set##Name(Type value) { Unsaved().Set(#Name, &PrefsRecord::Name, value); }
#define TEXT(Name, Width)                                                                          \
    Util::TString PrefsTag::Get##Name() const { return Unsaved().Get(#Name, &PrefsRecord::Name); } \
    void PrefsTag::Set##Name(Util::TextView text) { Unsaved().Set(#Name, &PrefsRecord::Name, CutToWidth(text, Width)); }
#include "host/companysettings/prefsfields.inc"
#undef VALUE
#undef TEXT

void PrefsTag::GetCompanyTaxID(char (&out)[128]) const {
    const Util::TString id = GetEmpID();
    out[id.str().copy(out, sizeof out - 1)] = 0;
}

PrefsTag::AddressLines PrefsTag::GetAddressLines() const {
    const std::vector<AddressLine> stored = Unsaved().Get("AddressLines", &PrefsRecord::AddressLines);
    AddressLines lines;
    for (std::size_t i = 0; i < std::min(stored.size(), lines.size()); ++i) lines[i] = stored[i].text;
    return lines;
}

void PrefsTag::SetAddressLines(const AddressLines& lines) {
    std::vector<AddressLine> stored;
    for (const Util::TString& line : lines) stored.push_back({CutToWidth(line, addressLineWidth)});
    Unsaved().Set("AddressLines", &PrefsRecord::AddressLines, stored);
}

void PrefsTag::CopyFromEmpTemplate(EmpTemplate& into) const {
    const std::vector<EmpTemplate> stored = Unsaved().Get("Template", &PrefsRecord::Template);
    into = stored.empty() ? EmpTemplate() : stored.front();
}

void PrefsTag::CopyToEmpTemplate(const EmpTemplate& from) { Unsaved().Set("Template", &PrefsRecord::Template, {from}); }

Util::TString PrefsTag::ReadDBPreferences(Util::TextView name) const {
    Util::TString value;
    DBPreferences::GetCompanyDBPreference(name, value);
    return value;
}

void PrefsTag::WriteDBPreferences(Util::TextView name, Util::TextView value) {
    if (!DBPreferences::SetCompanyDBPreference(name, value).Succeeded()) {
        throw std::runtime_error("The company preference " + std::string(name) + " could not be written.");
    }
}

PrefsTag* PrefGetPrefHandle() {
    static PrefsTag preferences;
    return hidden ? nullptr : &preferences;
}

PrefsTag* GetPreferences() { return PrefGetPrefHandle(); }

void HidePreferences(bool hide) { hidden = hide; }
bool PreferencesAreHidden() { return hidden; }

bool PrefsWriteAll(std::int32_t group) { return group != PrefGroupCompany || Unsaved().Write(); }

bool PayrollIsIntegrated() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    return preferences && preferences->GetPayrollSetting() == PayrollOn;
}

bool VXPayChangePreference(std::int16_t, const void*, bool) {
    const bool written = Unsaved().Write("PayrollSetting");
    VXPaySetMenuState();
    return written;
}

// Does nothing: the desk shows no menus.
void VXPaySetMenuState() {}

bool IsHomeCurrencyUSD() {
    const PrefsTag* preferences = PrefGetPrefHandle();
    return !preferences || !preferences->GetHomeCurrencyIsForeign();
}

bool AnyWindowsOpenSpecial(std::int32_t) { return !GetDesk().OpenWindows().empty(); }

bool PrefCloseAllWindows(std::int32_t, std::int32_t) { return GetDesk().CloseWindows({}); }

const StateReset stateReset([] {
    hidden = false;
    Unsaved().Forget();
});
