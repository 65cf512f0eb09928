#pragma once
// Failures injected into a user's next action: a power failure during a write to the company file or at a progress
// step, a press of Cancel, or a failing operation of the company file.
#include <cstdint>
#include <string>

namespace failures {

// Schedules a failure ("write", "step", "cancel", "lock", "refuse", "begin", "end") after `place` successful events.
void Plan(const std::string& what, std::int32_t place);
void Clear();

// Called at every progress step. Returns true if the user presses Cancel.
bool StepShown();

} // namespace failures
