#pragma once
// Changes the status of a feature in the company's service record.
#include "api.h"
#include "service/fsfeatures.h"

#include <cstdint>

class CArguments;

// Stores a new status and applies its effects, all or nothing. `initialise` is set when the company starts the service
// from scratch.
PAYROLL_API void PSOnStatusChange(FSFeature feature, std::int32_t newStatus, std::uint8_t initialise);
// The same without `initialise`. Returns false on failure.
bool ChangeFeatureStatus(FSFeature feature, std::int32_t newStatus);
// Applies what a page or the account service hands back: first "PSID", "ServiceKey" and "Subtype", in one write, then
// each pair "FeatureStatus" + code. Stops with E_FAIL if a value does not fit or cannot be stored; else returns 0.
std::int32_t ProcessSignupRespArgumentsV2(const CArguments& arguments);
// Records the features that are available now. Returns false if the catalogue lists none for the company's service.
bool UpdateFeaturesBeenAvailable();
