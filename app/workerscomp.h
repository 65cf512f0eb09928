#pragma once
// The steps for workers compensation.
#include "app/commands.h"

// "workers-comp [company]" runs the setup wizard; "workers-comp rate [company]" opens a rate window.
int WorkOnWorkersComp(const Arguments& arguments);
