#pragma once
// Uniform access to the records that a company and the service exchange. Each has a kind, an ID within that kind, and a
// unique ID that identifies it when its ID changes.
#include "host/ofxmodel/objects.h"

#include <array>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>

enum class Kind : std::uint8_t { Person, Item, Paycheck, Transaction, Company };

struct KindInfo {
    std::string_view name;  // in the account's file and in commands
    std::string_view label; // in messages for the user
    OETagID id;
    OETagID changed; // the element of a changed record; all are kept in that form
    OETagID deletedId;
    std::int64_t highest;
    std::int64_t margin; // how far an ID may exceed the account's next one
};

inline constexpr std::int64_t listMargin = 10'000;
inline constexpr std::int64_t transactionMargin = 1'000'000;

inline constexpr std::array<KindInfo, 5> kinds{{
    {"person", "Employee", OE_ID_HALVPS_EMPID, OE_ID_HALVPS_EMPMOD, OE_ID_HALVPS_EMPDELID, INT16_MAX, listMargin},
    {"item", "Payroll item", OE_ID_HALVPS_PITEMID, OE_ID_HALVPS_PITEMMOD, OE_ID_HALVPS_PITEMDELID, INT16_MAX,
     listMargin},
    {"paycheck", "Paycheck", OE_ID_HALVPS_PAYCHKID, OE_ID_HALVPS_PAYCHKMOD, OE_ID_HALVPS_PAYCHKDELID, UINT32_MAX,
     transactionMargin},
    {"transaction", "Payroll transaction", OE_ID_HALVPS_PAYROLLTXID, OE_ID_HALVPS_PAYROLLTXMOD,
     OE_ID_HALVPS_PAYROLLTXDELID, UINT32_MAX, transactionMargin},
    {"company", "Company", OE_ID_UNKNOWN, OE_ID_HALVPS_COINFOMOD, OE_ID_UNKNOWN, 0, 0},
}};
inline const KindInfo& Of(Kind kind) { return kinds[static_cast<std::size_t>(kind)]; }

// One value of an object; "" when it is missing or says that there is none.
std::string_view ValueOf(const OEDataObj& object, OETagID element);
std::optional<std::int64_t> NumberOf(const OEDataObj& object, OETagID element);
// Returns nothing for a billion dollars or more, so that no sum over a request can overflow.
std::optional<std::int64_t> CentsOf(const OEDataObj& object, OETagID element);
std::string DayOf(const OEDataObj& object, OETagID element); // "2026-01-31"

template <class Each>
void EachChild(const OEDataObj& object, OETagID element, Each each) {
    for (const OEContent::Child& child : object.GetContent().children)
        if (child.object->GetType() == element) each(*child.object);
}
const OEDataObj* ChildOf(const OEDataObj& object, OETagID element); // null when missing

// "Employee 3 (Ann Lee)", to begin a message with.
std::string Named(Kind kind, const OEDataObj& record);

void DropValues(OEDataObj& object, std::initializer_list<OETagID> elements);
void DropLists(OEDataObj& object, OETagID butThese = OE_ID_UNKNOWN);
// Removes all but what tells a company which of its records this is.
void KeepIdentityOnly(OEDataObj& record);

// Copies what the changed record lacks from `before`, which is consumed. The aggregates of an excerpt are incomplete
// too, so they are merged with the earlier ones instead of replacing them. A paycheck that was void stays void.
void KeepRest(Kind kind, OEDataObj& changed, OEDataObj& before, bool isExcerpt = false);

// The IDs of the people or payroll items that written records mention, their own included.
std::set<std::int64_t> IdsIn(std::string_view texts, Kind kind);

std::string WriteRecord(OEDataObj& record, Kind kind);
// Any number of written records, as an update carries them; null when they can't be read.
std::unique_ptr<OEPayrollUpdateData> ReadRecords(std::string_view texts);
