#pragma once
// What can fail at a user's computer, for the next thing that he does: the power goes at a write to the company file or
// at a step that is shown, he presses Cancel, or the file refuses an operation.
#include <cstdint>
#include <string>

namespace failures {

// "write", "step", "cancel", "lock", "begin", "end" ...: happens at the place-th time from now, from 0.
void Plan(const std::string& what, std::int32_t place);
void Clear();
bool Planned();

// Called at every step that is shown. True = the user presses Cancel.
bool StepShown();

} // namespace failures
