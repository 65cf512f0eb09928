#pragma once
// The open forms that are not modal, for a desk that counts them among the application's windows. The kind of such a
// window is the number of its form.
#include "host/desk/desk.h"

#include <cstdint>
#include <set>
#include <vector>

#pragma GCC visibility push(default)

std::vector<WindowInfo> ModelessWindows(); // the front one first
// Closes the forms of these kinds, or all for an empty set, as cancelled and without asking them.
void CloseModelessWindows(const std::set<std::int32_t>& kinds);

#pragma GCC visibility pop
