#pragma once
// The form by which the user confirms an edit that the payroll service would rather not see.
#include "host/dialogkit/form.h"

#include <cstdint>

// An entry of a list of payroll texts, with that date in it. 1 = confirmed. Only form::ConfirmVoid, the void of a sent
// paycheck, is ever shown; all others are confirmed at once.
std::uint8_t ShowRestrictionConfirmForm(std::int16_t form, std::int32_t list, std::int32_t entry, DateType32 date);
