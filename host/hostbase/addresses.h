#pragma once
// Addresses as blocks of lines and as single fields.
#include "host/corekit/tstring.h"
#include "host/hostbase/enums.h"

#include <array>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// Takes a block apart whose last line is "City, ST ZIP"; the lines before it are the street.
class AddressBlockParser {
public:
    explicit AddressBlockParser(Util::TextView block);
    Util::TString GetAddr1() const { return addr1_; }
    Util::TString GetAddr2() const { return addr2_; }
    Util::TString GetCity() const { return city_; }
    Util::TString GetState() const { return state_; }
    Util::TString GetZip() const { return zip_; }

private:
    std::string addr1_, addr2_, city_, state_, zip_;
};

// Lines 1 to 4: the street lines, then "City, ST ZIP"; empty ones are skipped.
std::array<Util::TString, 4> ComposeAddrBlockFromAddrFields(const std::vector<Util::TString>& streetLines,
                                                            const Util::TString& city, const Util::TString& state,
                                                            const Util::TString& zip);
// The street lines that are not empty, joined by a blank.
Util::TString GetFormalStreetAddr(const Util::TString& line1, const Util::TString& line2, const Util::TString& line3,
                                  const Util::TString& city, const Util::TString& state, const Util::TString& zip);

#pragma GCC visibility pop
