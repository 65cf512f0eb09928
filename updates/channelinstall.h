#pragma once
// Installs one product of an update disk: its files are copied from the disk, and the delivery service imports a
// channel from each. The service verifies their signatures.
#include "host/windows/results.h"
#include "updates/updatedescription.h"

#include <cstdint>
#include <string>

// The caller has checked the product's path and file names.
bool DoInstall(const CUpdateDataType& update, const CProduct& product, bool& taxTableInstalled);

// Dispatches messages until the delivery service is idle, however long that takes. For a channel, `importError` then
// receives the error of its last import, or 0.
HRESULT WaitTillAgentNotBusy(const std::string& channel = "", std::int32_t* importError = nullptr);

void DoVXFormsDiskInstall();
