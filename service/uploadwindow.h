#pragma once
// Which payroll transactions an upload takes.

#include <cstdint>
#include <optional>

class DQEWrapper;

// Selects the transactions that are marked to be sent, have a service ID and are recent enough; a first upload has all
// of them from January 1 of last year on. In a company without a service and without cloud upload, direct deposits that
// the service has not confirmed wait until direct deposit is active again.
void SelectForUpload(DQEWrapper& query, bool firstUpload = false);

// The number of such paychecks. No value if they cannot be read.
std::optional<std::int32_t> PaychecksForUpload();
