#pragma once
// Changes the status of a feature in the company's service record.
#include "api.h"
#include "service/fsfeatures.h"

#include <cstdint>

// Stores a new status and does what follows from it. `initialise` = the service starts anew for this company.
PAYROLL_API void PSOnStatusChange(FSFeature feature, std::int32_t newStatus, std::uint8_t initialise);
// The same for a status that the service reports, which it does only once. False = nothing was changed.
bool ChangeFeatureStatus(FSFeature feature, std::int32_t newStatus);
// Records the features that are available now. False when the catalogue lists none for the company's service.
PAYROLL_API bool UpdateFeaturesBeenAvailable();
