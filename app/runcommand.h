#pragma once
#include "app/commands.h"

// The step "command".
int RunHostCommand(const Arguments& arguments);
