#pragma once
// The step "totals": the wages, taxes and tax payments of a year or a quarter, as the tax forms get them.
#include "app/commands.h"

int ShowTotals(const Arguments& arguments);
