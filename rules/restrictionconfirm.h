#pragma once
// The form in which the user confirms an edit that the payroll service discourages.
#include "host/dialogkit/form.h"

#include <cstdint>

// Shows a payroll text with `date` filled in, and returns 1 if the user confirms. Only form::ConfirmVoid, for the void
// of a sent paycheck, is ever shown; all other forms count as confirmed.
std::uint8_t ShowRestrictionConfirmForm(std::int16_t form, std::int32_t list, std::int32_t entry, DateType32 date);
