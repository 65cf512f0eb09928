#pragma once
// The steps that show and change a company's services.
#include "app/commands.h"

int ShowStatus(const Words& arguments);
int ChangeFeature(const Words& arguments);
