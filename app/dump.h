#pragma once
#include "app/commands.h"

// The step "dump".
int DumpCompany(const Arguments& arguments);
