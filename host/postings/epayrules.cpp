#include "host/postings/epayrules.h"

#include "host/storehost/failedreads.h"
#include "host/storehost/recordtable.h"

namespace {
struct RulesRecord {
    std::string name, code, second, third;
};

const RecordTable<RulesRecord>& Rules() {
    static const RecordTable<RulesRecord> table(
        "epayrules",
        {
            FieldOf("name", &RulesRecord::name),
            FieldOf("code", &RulesRecord::code),
            FieldOf("second", &RulesRecord::second),
            FieldOf("third", &RulesRecord::third),
        });
    return table;
}
const bool known = (Rules(), true);
} // namespace

EPayRules::EPayRules(std::uint32_t record) {
    RulesRecord found;
    try {
        if (record == 0 || !Rules().Load(record, found)) return;
    } catch (const StoreError& error) {
        ReportFailedRead(error);
        return;
    }
    m_record = record;
    m_name = found.name;
    m_codes = {found.code, found.second, found.third};
}

EPayRules EPayRules::Add(const std::string& name, const std::array<std::string, 3>& codes) {
    return EPayRules(Rules().Insert({name, codes[0], codes[1], codes[2]}));
}

Util::TString EPayRules::GetCode(std::int32_t index) const {
    return index >= 0 && index < std::ssize(m_codes) ? m_codes[static_cast<std::size_t>(index)] : std::string();
}

Util::TString EPayRules::GetName() const { return m_name; }
