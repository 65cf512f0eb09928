#pragma once
// The names of the example companies, by which the steps that add their services recognise them.
#include "host/companysettings/prefs.h"

namespace example {

inline constexpr char bakeryName[] = "Morning Mill Bakery";
inline constexpr char garageName[] = "Corner Garage";
inline constexpr char bookshopName[] = "Lantern Bookshop";
inline constexpr char floristName[] = "Bluebell Florist";
inline constexpr char cafeName[] = "Juniper Cafe";

inline bool IsOpenCompany(const char* name) { return PrefGetPrefHandle()->GetCompanyName() == name; }

} // namespace example
