#include "wizards/othertaxchecks.h"

#include "host/storehost/failedreads.h"
#include "host/wagecalc/employee.h"
#include "host/wagecalc/taxtable.h"

#include <cstring>
#include <string>
#include <vector>

namespace {

// Returns whether no tax has failed.
bool Report(const std::vector<std::string>& failed, const char* separator, char* names) {
    constexpr std::size_t roomForName = 33; // with its separator
    if (!names) return failed.empty();
    std::string all(names, strnlen(names, otherTaxNamesSize - 1));
    for (const std::string& name : failed) {
        if (all.size() + roomForName >= otherTaxNamesSize) break;
        all += (all.empty() ? "" : separator) + name;
    }
    names[all.copy(names, otherTaxNamesSize - 1)] = '\0';
    return failed.empty();
}

bool LacksData(const CTaxTable& table, const CPayrollEmployee& employee, std::int16_t i) {
    const std::int16_t law = employee.GetLocalItemsPayItem(i).GetTaxLaw();
    const bool needsFirst = table.Ask(law, NeedsMisc1) && !table.Ask(law, RateFromItem);
    return (needsFirst && employee.GetLocalItemsLocalMisc1(i).IsEmpty()) ||
           (table.Ask(law, NeedsMisc2) && employee.GetLocalItemsLocalMisc2(i).IsEmpty()) ||
           (table.Ask(law, NeedsMisc3) && employee.GetLocalItemsLocalMisc3(i).IsEmpty());
}

bool HasOnService(const CPayrollEmployee& employee, std::int16_t locality) {
    for (std::int16_t i = 0; i < employee.GetNumLocalItems(); ++i) {
        const CCPayItem item = employee.GetLocalItemsPayItem(i);
        if (item.GetOnPayrollService() && item.GetLocality() == locality) return true;
    }
    return false;
}

} // namespace

std::uint8_t IsEmpOtherTaxComplete(const CName& name, char* names) {
    const ReadWatch reads;
    const CPayrollEmployee employee(name.GetRecNum());
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    std::vector<std::string> failed;
    for (std::int16_t i = 0; i < employee.GetNumLocalItems(); ++i) {
        const CCPayItem item = employee.GetLocalItemsPayItem(i);
        if (item.GetOnPayrollService() && (!table || LacksData(*table, employee, i)))
            failed.push_back(item.GetName().str());
    }
    return Report(failed, ", ", names) && !reads.Failed();
}

std::uint8_t IsEmpOtherTaxValid(const CName& name, char* names) {
    const ReadWatch reads;
    const CPayrollEmployee employee(name.GetRecNum());
    std::vector<std::string> failed;
    for (std::int16_t i = 0; i < employee.GetNumLocalItems(); ++i) {
        const CCPayItem item = employee.GetLocalItemsPayItem(i);
        const VxEnumerations::StateType state = CCPayItem::GetLocalityState(item.GetLocality());
        if (state != 0 && state != employee.GetStateWorked()) failed.push_back(item.GetName().str());
    }
    return Report(failed, ", ", names) && !reads.Failed();
}

std::uint8_t IsEmpSuiAssSelected(const CName& name, char* names) {
    constexpr std::uint32_t required = TaxLaw::Required | TaxLaw::FollowsStateWorked;
    const ReadWatch reads;
    const CPayrollEmployee employee(name.GetRecNum());
    const CTaxTable* const table = CTaxTable::GetTaxTable();
    const std::int32_t jurisdiction = CTaxTable::JurisdictionOfState(employee.GetStateWorked());
    std::vector<std::string> failed;
    for (std::int32_t i = 0; table && i < table->CountLaws(OtherTax, jurisdiction); ++i) {
        const TaxLaw* const law = table->GetLaw(OtherTax, jurisdiction, i);
        if (law && (law->flags & required) == required && !HasOnService(employee, law->locality))
            failed.push_back(law->name);
    }
    return Report(failed, "~", names) && table && !reads.Failed();
}
