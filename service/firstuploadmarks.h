#pragma once
// The send marks of a first upload that has failed. That upload marks the whole year, and an ordinary send may come
// before it is repeated. It would ask for old deposits to be paid again or be blocked by their age, its withdrawal
// would get the ID of a tax payment, and the service would withdraw taxes that the company has paid.

#include <cstdint>

enum class FirstUploadEvent : std::uint8_t {
    DepositsAreCollected, // for a send whose update will show what has arrived
    DepositsAreNext,      // that update is applied
    TaxServiceBegins,     // with an update; call this before the status is stored, but after that has settled paychecks
    GivenUp,              // an update stops the upload, or shows that its paychecks never arrived
    Failed,               // for whatever reason; the service may have it all the same
    StartsNextYear,       // it was accepted without the transactions, which an earlier attempt has marked
};

// Unmarks what only the first upload is to carry, so that what the service has is not sent again, and what it lacks is
// left to a repetition. Does nothing for a company that is not in the situation of that event. What was entered since
// the service may have got the upload goes on waiting. Returns false if a read or write fails. The caller holds the
// payroll lock.
bool SettleFirstUploadMarks(FirstUploadEvent event);

// Whether a first upload may have failed and not been repeated yet, so that its marks are left. The caller must check a
// ReadWatch.
bool MarksMayBeOfFirstUpload();
// To be called in the transaction that marks the data of a first upload, and with false when any upload is accepted.
bool NoteFirstUpload(bool isUnconfirmed);
