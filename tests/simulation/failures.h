#pragma once
// Failures injected into a user's next action: a power failure during a write to the company file or at a progress
// step, a press of Cancel, a failing operation of the company file, no connection, or a pause.
#include <cstdint>
#include <string>

namespace failures {

// Schedules a failure ("write", "step", "cancel", "lock", "refuse", "begin", "end", "read", "pause") after `place`
// successful events. "offline" fails every request. The failures that follow "posted" are counted from that request to
// the bill-payment service or the e-file engine.
void Plan(const std::string& what, std::int32_t place);
void Clear();
bool AnyPending(); // a scheduled failure has not happened yet

// Called at every progress step. Returns true if the user presses Cancel.
bool StepShown();
// Called where the application waits for its user, which is where "pause" lets the other user work.
void UserIsAsked();
// Called once for each request to the bill-payment service or the e-file engine, before its response is applied. It
// can pause too.
void RequestPosted();

} // namespace failures
