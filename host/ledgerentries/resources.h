#pragma once
// Where the texts about list records stand.
#include "host/desk/types.h"

inline Module GetVXListsInstance() { return Module::Lists; }
