#pragma once
// The steps that show and change a company's services.
#include "app/commands.h"

int ShowStatus(const Arguments& arguments);
int ChangeFeature(const Arguments& arguments);
