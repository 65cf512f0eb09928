#pragma once
// Reminders, and the workflows that other events trigger.
#include <cstdint>

// Makes the bank account that the money-movement plug-in has named the service's liability account.
inline std::int32_t ProcessBankAccountMappingForKORVA() { return 0; }
