#pragma once
#include "app/commands.h"

// The step "messages".
int ShowMessages(const Arguments& arguments);
