#pragma once
// Operations that are called but not built yet, and what they do until then. Remove an entry when it is built.
//
// clang-format off
// clang-format on
