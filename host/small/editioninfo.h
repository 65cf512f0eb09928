#pragma once
// The running edition of the application and its features.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <set>
#include <string>

#pragma GCC visibility push(default)

// The IDs of the editions that get special treatment.
enum : std::int32_t { zint = 1, zintlimited = 2, sumara = 3, sumaralimited = 4 };

class ISKUDetails {
public:
    bool HasFeature(const Util::TString& name) const; // "NUN_Corvane" and the like, exact
};

// A default-constructed object refers to the active edition.
class CActiveSKU {
public:
    Util::TString GetName() const;        // may be empty
    Util::TString GetStratumName() const; // from the application's start parameters
    bool IDEquals(std::int32_t id) const;
    const ISKUDetails& GetDetails() const;
};

struct Edition {
    std::string name;
    std::int32_t id = 0; // 0 = an ordinary edition
    std::set<std::string> features;
};
void SetEdition(Edition edition); // {} = an ordinary edition without a name

#pragma GCC visibility pop
