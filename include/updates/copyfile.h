#pragma once
// Copying a component's file, plain or scrambled.
#include "api.h"

#include <cstdint>

class GlueFSSpecTag;

enum ControlParamType : std::int32_t { CopyPlain = 0, CopyScrambled = 1, CopyUnchanged = 2 };

// Replaces the target, also a read-only one, and creates its folder. A scrambled copy of a scrambled file is the
// original; it needs six characters in the data settings, [CopyFile] ScrambleText. After a failure the target may be
// incomplete.
PAYROLL_API bool DoCopyFileEx(const GlueFSSpecTag* source, const GlueFSSpecTag* target, ControlParamType mode);
