/*
 * Answers questions about the edition from one shared Edition that SetEdition replaces; the
 * stratum name comes from the application parameters instead, and is empty without them.
 */
#include "host/small/editioninfo.h"

#include "host/hostbase/product.h"
#include "host/small/statereset.h"

namespace {

Edition& Active() {
    static Edition edition;
    return edition;
}

} // namespace

bool ISKUDetails::HasFeature(const Util::TString& name) const { return Active().features.contains(name.str()); }

Util::TString CActiveSKU::GetName() const { return Util::TString(Active().name); }

Util::TString CActiveSKU::GetStratumName() const {
    const CAppParameters* parameters = CAppParameters::Instance();
    return parameters ? parameters->GetStratumName() : Util::TString();
}

bool CActiveSKU::IDEquals(std::int32_t id) const { return Active().id == id; }

const ISKUDetails& CActiveSKU::GetDetails() const {
    // One object serves all callers: it has no fields and HasFeature reads the active edition, so
    // a kept reference follows a later SetEdition.
    static const ISKUDetails details;
    return details;
}

void SetEdition(Edition edition) { Active() = std::move(edition); }

const StateReset stateReset([] { Active() = {}; });
