#pragma once
// A payroll item while a wizard reviews its W-2 tracking type and the taxes that it affects.
#include "api.h"
#include "host/hostbase/enums.h"
#include "host/ledgerentries/taxability.h"

#include <cstdint>
#include <string>

class PAYROLL_API CVfyTaxTrack : public CPayItem {
public:
    CVfyTaxTrack() = default;
    explicit CVfyTaxTrack(const CCPayItem& item); // also reads the item's taxability

    // Makes the taxability fit the tracking type, and tells the user what that changed.
    void InitTaxDependency();
    // Returns false if the taxability had to be changed, or the user does not accept the items that depend on it.
    bool CheckTaxDependency();
    bool IsTaxDependencyValid() const { return taxability.CheckConsistency() >= 0; }

    // The fields of the two panes are bound to these members.
    std::string name;
    PayItemTypeType itemType = AdditionItem;
    W2TrackingTypeType tracking = noTracking; // as chosen; GetW2Tracking returns the stored one
    bool changed = false;
    CNonGrossTaxabilityList taxability;

private:
    bool FixTaxability();
};
