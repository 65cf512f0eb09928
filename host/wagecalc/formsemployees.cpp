#include "host/wagecalc/formsemployees.h"

#include "host/corekit/text.h"
#include "host/ledgerentries/name.h"
#include "host/recordstore/records.h"

#include <algorithm>
#include <string>

namespace {

struct Entry {
    std::string name;
    std::int32_t record = 0;
};

std::int32_t Compare(Util::TextView a, Util::TextView b) { return Util::CompareStrings(a, b, Util::CaseIgnored); }

std::string SortName(const CName& employee) {
    if (employee.GetLast().IsEmpty()) return employee.GetName();
    return NameMerge(employee.GetFirst(), employee.GetMi(), employee.GetLast(), true);
}

} // namespace

ElfList GetFormsEmployeeElflist(std::uint8_t filter, Util::TextView from, Util::TextView to) {
    std::vector<Entry> entries;
    for (const CName& employee : Records<CName>(EmployeeView, ShowInactive)) {
        const std::string name = SortName(employee);
        const bool inRange = Compare(name, from) >= 0 && Compare(name.substr(0, to.size()), to) <= 0;
        if (filter == 0 || inRange) entries.push_back({name, employee.GetRecNum()});
    }
    std::ranges::stable_sort(entries, [](const Entry& a, const Entry& b) { return Compare(a.name, b.name) < 0; });
    ElfList list;
    for (const Entry& entry : entries) list.push_back(entry.record);
    return list;
}

std::int32_t ElfListGetCount(const ElfList& list) { return static_cast<std::int32_t>(list.size()); }

std::int32_t ElfListGetRecNum(const ElfList& list, std::int32_t index) {
    return index >= 0 && index < ElfListGetCount(list) ? list[static_cast<std::size_t>(index)] : 0;
}
