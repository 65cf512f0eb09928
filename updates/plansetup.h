#pragma once
// What a company's plan needs after it has changed, and how much of it is complete. Both are kept in a settings file,
// in a section for each company file, so that the next opening can repeat what has failed.
#include <cstdint>
#include <optional>

// Switches the background download of the payroll channels on, and records that this was done. Without online updates
// it is only recorded, and the channels wait. Returns false if a channel or the company's service could not be read or
// changed.
bool SwitchPayrollChannelsOn(bool withStateForms);
bool AreChannelsSwitchedOn(); // as recorded
bool DoWaitingChannelsGetUpdates();

// The agreement subtype whose set-up was last completed; nullopt if none has been recorded.
std::optional<std::int32_t> SubtypeSetUp();
void SetSubtypeSetUp(std::int32_t subtype);
