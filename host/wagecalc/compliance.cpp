#include "host/wagecalc/compliance.h"

#include "host/storehost/recordtable.h"
#include "host/storehost/statement.h"
#include "host/storehost/transactionguards.h"
#include "host/wagecalc/employee.h"

#include <algorithm>
#include <exception>
#include <string>

namespace {
struct SettingRecord {
    std::uint32_t employee = 0;
    std::string domain;
    std::string state;
    std::string name;
    std::string value;
    std::int32_t rulesVersion = 0;
    std::string description;
};

const RecordTable<SettingRecord>& Settings() {
    using T = SettingRecord;
    static const RecordTable<T> table(
        "compliance_setting",
        {FieldOf("employee", &T::employee), FieldOf("domain", &T::domain), FieldOf("state", &T::state),
         FieldOf("name", &T::name), FieldOf("value", &T::value), FieldOf("rulesVersion", &T::rulesVersion),
         FieldOf("description", &T::description)},
        {"employee, domain"});
    return table;
}

const bool known = (Settings(), true);

std::uint32_t FindSetting(const SettingRecord& setting) {
    Statement find("SELECT rec FROM compliance_setting WHERE employee = ? AND domain = ? AND state = ? AND name = ?");
    find.Bind(1, setting.employee).Bind(2, setting.domain).Bind(3, setting.state).Bind(4, setting.name);
    return find.Step() ? static_cast<std::uint32_t>(find.Int(0)) : 0;
}

bool StoreSetting(const SettingRecord& setting) {
    RollbackOnExit transaction;
    if (!transaction) return false;
    const std::uint32_t record = FindSetting(setting);
    SettingRecord before;
    const bool stored = record == 0 ? Settings().Insert(setting) != 0
                                    : Settings().Load(record, before) && Settings().Update(record, before, setting);
    return stored && transaction.Commit();
}
} // namespace

void CPayrollEmployee::GetDomainComplianceSettingData(Util::TextView domain,
                                                      std::vector<VXComplianceItemSettingGroup>& groups) const {
    if (!CompanyFile::Active() || !IsNotNew()) return;
    Statement read("SELECT state, name, value, rulesVersion, description FROM compliance_setting "
                   "WHERE employee = ? AND domain = ? ORDER BY state, rec");
    read.Bind(1, GetRecNum()).Bind(2, domain);
    const std::size_t first = groups.size();
    while (read.Step()) {
        const Util::TString state = read.Text(0);
        if (groups.size() == first || groups.back().state != state) groups.push_back({state, domain, {}});
        groups.back().settings.push_back(
            {read.Text(1), read.Text(2), static_cast<std::int32_t>(read.Int(3)), read.Text(4)});
    }
}

Util::Status CPayrollEmployee::SaveComplianceItemSetting(Util::TextView domain, Util::TextView state,
                                                         const VXComplianceItemSetting& setting, bool) {
    if (!CompanyFile::Active() || !IsNotNew()) return Util::Status::GetFailed();
    try {
        const bool stored =
            StoreSetting({static_cast<std::uint32_t>(GetRecNum()), std::string(domain), std::string(state),
                          setting.name, setting.value, setting.rulesVersion, setting.description});
        return stored ? Util::Status::GetSucceeded() : Util::Status::GetFailed();
    } catch (const StoreError& error) {
        CompanyFile::Report(error);
        Util::Status status = Util::Status::GetFailed();
        status.SetMessage(error.what());
        return status;
    }
}
