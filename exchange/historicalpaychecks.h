#pragma once
// Whether the paychecks of earlier years, once they are marked to send, have reached the service.

// A company preference: "FALSE" after the marking, "TRUE" after the next successful exchange.
inline constexpr char markedAndSent[] = "CLOUDDATA_MARKEDANDSENT";

bool HistoricalPaychecksPending(); // false if the preference cannot be read
void NoteHistoricalPaychecksSent();
