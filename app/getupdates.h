#pragma once
// The step that gets payroll updates.
#include "app/commands.h"

int GetUpdates(const Arguments& arguments);
