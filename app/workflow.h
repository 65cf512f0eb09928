#pragma once
#include "app/commands.h"

// Prints one of the library's workflow messages. Only the XML goes to the standard output, so it can be piped.
int PrintWorkflowMessage(const Arguments& arguments);
