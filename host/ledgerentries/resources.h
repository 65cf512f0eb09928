#pragma once
// Returns the resource module that contains the texts about list records.
#include "host/desk/types.h"

inline Module GetVXListsInstance() { return Module::Lists; }
