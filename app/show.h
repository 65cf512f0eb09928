#pragma once
// The step that shows a company.
#include "app/commands.h"

int ShowCompany(const Arguments& arguments);
