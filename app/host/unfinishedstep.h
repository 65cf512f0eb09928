#pragma once
// A step that pays somebody writes the payments and then sends them. Whoever repeats it after a failure wants these to
// be sent, and no further ones. So the company file keeps what there was before them until the step succeeds, but only
// for a few days: then the next payments are due.
#include <cstdint>

namespace host {

// The company preferences of these steps. What there was before is the end of the newest pay period, or the record
// number of the newest vendor payment.
inline constexpr char unfinishedPayroll[] = "UNFINISHED_PAYROLL";
inline constexpr char unfinishedVendorPayments[] = "UNFINISHED_VENDOR_PAYMENTS";

// Returns what there was before an unfinished step, else `now`. Throws std::runtime_error if it cannot be read.
std::int64_t BeforeUnfinishedStep(const char* step, std::int64_t now);
// Call this in the transaction that writes the payments. A later call renews the note.
bool NoteUnfinishedStep(const char* step, std::int64_t before);
void NoteFinishedStep(const char* step); // if that fails, the next step only sends, once

} // namespace host
