#pragma once
// Addresses as blocks of lines and as single fields.
#include "host/corekit/tstring.h"
#include "host/hostbase/enums.h"

#include <array>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

// Parses an address block whose last line is "City, ST ZIP"; the lines before it are the street.
class AddressBlockParser {
public:
    explicit AddressBlockParser(Util::TextView block);
    Util::TString GetAddr1() const { return m_addr1; }
    Util::TString GetAddr2() const { return m_addr2; }
    Util::TString GetCity() const { return m_city; }
    Util::TString GetState() const { return m_state; }
    Util::TString GetZip() const { return m_zip; }

private:
    std::string m_addr1, m_addr2, m_city, m_state, m_zip;
};

// Lines 1 to 4: the street lines, then "City, ST ZIP"; empty ones are skipped.
std::array<Util::TString, 4> ComposeAddrBlockFromAddrFields(const std::vector<Util::TString>& streetLines,
                                                            const Util::TString& city, const Util::TString& state,
                                                            const Util::TString& zip);
// The street lines that are not empty, joined by a blank.
Util::TString GetFormalStreetAddr(const Util::TString& line1, const Util::TString& line2, const Util::TString& line3,
                                  const Util::TString& city, const Util::TString& state, const Util::TString& zip);

#pragma GCC visibility pop
