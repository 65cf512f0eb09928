#pragma once
// Addresses of the maker's web pages. Their hosts are set in the section "Addresses" of the data settings file.
#include "host/corekit/inifile.h"
#include "host/corekit/text.h"
#include "host/hostbase/product.h"

#include <string>

inline std::string AddressSetting(const char* key) { // "" when it isn't set
    return ReadSetting(GetVXDataIniFileName().str(), "Addresses", key).value_or("");
}

// Whether it is an https address. No other may get data of the company.
inline bool IsSecureAddress(std::string_view address) {
    constexpr std::string_view scheme = "https://";
    return Util::CompareStrings(address.substr(0, scheme.size()), scheme, Util::CaseIgnored) == 0 &&
           address.size() > scheme.size();
}
