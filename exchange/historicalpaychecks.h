#pragma once
// Whether the historical paychecks that were marked have reached the service. sync/historicalpaychecksmarking.h says
// which ones those are.

// A company preference: "FALSE" after the marking, "TRUE" after the next successful exchange.
inline constexpr char markedAndSent[] = "CLOUDDATA_MARKEDANDSENT";

bool HistoricalPaychecksPending(); // false if the preference cannot be read
void NoteHistoricalPaychecksSent();
