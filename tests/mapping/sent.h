#pragma once
// Flattens an OFX object into its elements, and formats values as they must appear there. Expected values are built
// from the rows of the company file, not with the conversions under test.
#include "host/corekit/baltype.h"
#include "host/corekit/timetype.h"
#include "host/hostbase/dates.h"
#include "host/ofxmodel/ofxmodel.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <map>
#include <string>

namespace sent {

using Elements = std::multimap<std::string, std::string>; // "PAYROLL.WAGE#1.RATE" and its text

// Called for each element of an object. If it returns false, the element and its children are left out.
using Keep = std::function<bool(const OEDataObj& object, OETagID element)>;

inline void Add(const OEDataObj& object, const std::string& prefix, Elements& to, const Keep& keep) {
    const OEContent& content = object.GetContent();
    for (const OEValue value : content.values) {
        if (keep(object, value.tag)) to.emplace(prefix + OETagDictionary::GetName(value.tag), value.text);
    }
    std::map<std::uint32_t, std::int32_t> counts;
    for (const OEContent::Child& child : content.children) {
        if (!keep(object, child.key & ~OEContent::List)) continue;
        std::string name = prefix + OETagDictionary::GetName(child.object->GetType());
        if (child.key & OEContent::List) name += "#" + std::to_string(counts[child.key]++);
        to.emplace(name, "");
        Add(*child.object, name + ".", to, keep);
    }
}

template <class Object>
Elements Of(
    const Object& object, const Keep& keep = [](const OEDataObj&, OETagID) { return true; }) {
    Elements elements;
    if (object) Add(*object, "", elements, keep);
    return elements;
}

// --- expected formats of values

// Returns the name of a list record, qualified with its parents.
template <class Record>
std::string NameOf(std::uint32_t record) {
    Record row;
    if (record == 0 || !Record::Table().Load(record, row)) return "^@~*";
    return row.parent ? NameOf<Record>(row.parent) + ":" + row.name : row.name;
}

inline std::string Text(const std::string& text) { return text.empty() ? "^@~*" : text; }

inline std::string Day(DateType32 date) {
    char text[40];
    std::snprintf(
        text, sizeof text, "%04u%02u%02u000000[0:PST]", date.Raw() >> 16, date.Raw() >> 8 & 0xFF, date.Raw() & 0xFF);
    return date.Raw() == 0 ? "^@~*" : text;
}

inline std::string Flag(std::int32_t flag) { return flag ? "Y" : "N"; }

// Formats dollars with cents, and quantities without trailing zeros.
inline std::string Amount(BalType amount) {
    if (amount.flags & 0x10) return "^@~*";
    const std::int64_t value = amount.flags & 0x20 ? 0 : amount.value;
    const long long unit = amount.flags & 1 ? 100000 : 100;
    char text[40];
    std::snprintf(text, sizeof text, "%s%lld.%0*lld", value < 0 ? "-" : "", std::abs(value) / unit, unit == 100 ? 2 : 5,
                  std::abs(value) % unit);
    std::string result = text;
    if (amount.flags & 9) {
        result.erase(result.find_last_not_of('0') + 1);
        if (result.ends_with('.')) result.pop_back();
    }
    return amount.flags & 8 ? result + "%" : result;
}

inline std::string Hours(TimeType time) {
    if (time.seconds == 0 && time.flag == 1) return "^@~*";
    return Amount({1, std::llround(time.seconds * 100000.0 / 3600)});
}

} // namespace sent
