#pragma once
// What a company's plan needs after it has changed, and how much of it is complete. Both are kept in a settings file,
// in a section for each company file, so that the next opening can repeat what has failed.
#include <cstdint>
#include <optional>

// Switches the background download of the payroll channels on if the company gets online updates, and records that this
// was done. Returns false if a channel or the company's service could not be read or changed.
bool SwitchPayrollChannelsOn(bool withStateForms);
bool AreChannelsSwitchedOn();
bool DoChannelsWait(); // the company gets online updates only since they were last to be switched on

// The agreement subtype whose set-up was last completed; nullopt if none has been recorded.
std::optional<std::int32_t> SubtypeSetUp();
void SetSubtypeSetUp(std::int32_t subtype);
