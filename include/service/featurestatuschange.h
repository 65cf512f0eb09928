#pragma once
// Changes the status of a feature in the company's service record.
#include "api.h"
#include "service/fsfeatures.h"

#include <cstdint>

class CArguments;

// Stores a new status and applies its effects, all or nothing. `initialise` is 0: with 1, for developers, a start of
// the tax service marks the payroll of the whole year. A company hands that over by the first upload
// (wizards/initialsend.h).
PAYROLL_API void PSOnStatusChange(FSFeature feature, std::int32_t newStatus, std::uint8_t initialise);
// The same without `initialise`, for a status that comes from the service or the sign-up: "applied for" never replaces
// an active direct deposit. Returns false on failure.
bool ChangeFeatureStatus(FSFeature feature, std::int32_t newStatus);
// Ends the tax service with this status. The company keeps its key and plan, and the service IDs and marks if it goes
// on with direct deposit or another upload; ChangeFeatureStatus would empty the whole service record.
bool EndTaxServiceAlone(std::int32_t status);
// Applies what a page or the account service hands back, all or nothing: an end of the tax service, then "PSID",
// "ServiceKey" and "Subtype", then each other pair "FeatureStatus" + code. Returns E_FAIL if a value does not fit or
// cannot be stored; else 0.
std::int32_t ProcessSignupRespArgumentsV2(const CArguments& arguments);
// The company's agreement subtype, which is its plan; 0 without a service.
std::int32_t AgreementSubtype();
// Records the features that are available now. Returns false if they could not be read or stored.
bool UpdateFeaturesBeenAvailable();
