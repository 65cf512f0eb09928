#pragma once
// Conditions that several edit rules share. Those about the tax service are false unless CanRestrict is true, and they
// take the service for active when its record cannot be read.
#include "host/corekit/sourcecontext.h"
#include "host/desk/resourceids.h"
#include "host/hostbase/dates.h"

#include <cstdint>

class CCPayItem;
class TransTag;

bool TaxServiceRestricts();                      // it is active
bool TaxServiceRestrictsOrIsPending();           // it is active, applied for or verified
bool TaxServiceRestrictsLimited();               // it is active, and the limited restrictions are not suspended
bool TaxServiceRestrictsYear(std::int32_t year); // it is active, and started in that year or earlier
bool TaxServiceRestrictsQuarter(DateType32 date);

inline bool IsEmptyText(const char* text) { return !text || !*text; }

bool IsItemOnService(const CCPayItem* item); // false for null and for an item that is not stored
bool HasItemOnService(const TransTag& transaction);

// Shows the warning if `restricted` is true, and returns `restricted`.
bool WarnIf(const Util::SourceContext& where, bool restricted, TextId warning);
