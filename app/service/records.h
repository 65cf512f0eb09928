#pragma once
// The records that a company and its service exchange, seen alike: each has a kind, a number of its own in that kind
// and a unique ID by which it is known again.
#include "host/ofxmodel/objects.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

enum class Kind : std::uint8_t { Person, Item, Paycheck, Transaction, Company };

struct KindInfo {
    std::string_view name;
    OETagID id;
    OETagID changed;   // the element of a changed record; all are kept in that form
    OETagID deletedId;
    std::int64_t highest;
};

inline constexpr std::array<KindInfo, 5> kinds{{
    {"person", OE_ID_HALVPS_EMPID, OE_ID_HALVPS_EMPMOD, OE_ID_HALVPS_EMPDELID, 32767},
    {"item", OE_ID_HALVPS_PITEMID, OE_ID_HALVPS_PITEMMOD, OE_ID_HALVPS_PITEMDELID, 32767},
    {"paycheck", OE_ID_HALVPS_PAYCHKID, OE_ID_HALVPS_PAYCHKMOD, OE_ID_HALVPS_PAYCHKDELID, UINT32_MAX},
    {"transaction", OE_ID_HALVPS_PAYROLLTXID, OE_ID_HALVPS_PAYROLLTXMOD, OE_ID_HALVPS_PAYROLLTXDELID, UINT32_MAX},
    {"company", OE_ID_UNKNOWN, OE_ID_HALVPS_COINFOMOD, OE_ID_UNKNOWN, 0},
}};
inline const KindInfo& Of(Kind kind) { return kinds[static_cast<std::size_t>(kind)]; }

// One value of an object; "" when it is missing or says that there is none.
std::string_view ValueOf(const OEDataObj& object, OETagID element);
std::optional<std::int64_t> NumberOf(const OEDataObj& object, OETagID element);
std::optional<std::int64_t> CentsOf(const OEDataObj& object, OETagID element);
std::string DayOf(const OEDataObj& object, OETagID element); // "2026-01-31"

template <class Each>
void EachChild(const OEDataObj& object, OETagID element, Each each) {
    for (const OEContent::Child& child : object.GetContent().children)
        if (child.object->GetType() == element) each(*child.object);
}
const OEDataObj* ChildOf(const OEDataObj& object, OETagID element); // null when missing

// What the changed record doesn't carry stays as it was; `before` is used up.
void KeepRest(Kind kind, OEDataObj& changed, OEDataObj& before);

std::string WriteRecord(OEDataObj& record, Kind kind);
// Any number of written records, as an update carries them; null when they can't be read.
std::unique_ptr<OEPayrollUpdateData> ReadRecords(std::string_view texts);
