#pragma once
// Addresses of the maker's pages. Their hosts stand in the section "Addresses" of the data settings file.
#include "host/corekit/inifile.h"
#include "host/corekit/text.h"
#include "host/hostbase/product.h"

#include <string>

inline std::string AddressSetting(const char* key) { // "" when it isn't set
    return ReadSetting(GetVXDataIniFileName().str(), "Addresses", key).value_or("");
}

// Only such pages are opened.
inline bool IsSecureAddress(std::string_view address) {
    return Util::CompareStrings(address.substr(0, 8), "https://", Util::CaseIgnored) == 0 && address.size() > 8;
}
