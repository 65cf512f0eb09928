#pragma once
// The edition of the application that runs, and the features that it has.
#include "host/corekit/tstring.h"

#include <cstdint>
#include <set>
#include <string>

#pragma GCC visibility push(default)

// Numbers of the editions that are told apart.
enum : std::int32_t { zint = 1, zintlimited = 2, sumara = 3, sumaralimited = 4 };

class ISKUDetails {
public:
    bool HasFeature(const Util::TString& name) const; // "NUN_Corvane" and the like, exact
};

// A default-built one means the active edition.
class CActiveSKU {
public:
    Util::TString GetName() const;        // may be empty
    Util::TString GetStratumName() const; // as the application was started with
    bool IDEquals(std::int32_t id) const;
    const ISKUDetails& GetDetails() const;
};

struct Edition {
    std::string name;
    std::int32_t id = 0; // an ordinary one
    std::set<std::string> features;
};
void SetEdition(Edition edition); // {} = an ordinary edition without a name

#pragma GCC visibility pop
