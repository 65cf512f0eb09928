#pragma once
// The first upload after a company has signed up for the tax service: its employees, its payroll items and this year's
// payroll. The service pays nothing for it, and activates the company in its reply. An upload that failed can be
// repeated.
#include "api.h"
#include "host/hostbase/dates.h"

#include <cstdint>

enum InitialPSDataResultType : std::int32_t {
    InitialDataNotSent = 0, // the payroll lock was refused, the tax service has started, or the send failed
    InitialDataSent = 1,
    InitialDataBadStart = 2,      // the date is out of range, no quarter was chosen, or next year has payroll already
    InitialDataClockDiffers = 3,  // from the service's, by more than `initialDateTolerance`
    InitialDataNotActivated = 4,  // the services are not active after the attempt
    InitialDataPaychecksWait = 5, // they must be sent first, or they would never be paid
};

inline constexpr std::int16_t initialDateTolerance = 3; // days

// Starts the tax service with the next quarter if `startsNextQuarter` is set, or else with this one, for which
// `fileThisQuarter` must be set. Stores that start in the company preferences, unless the service has started and only
// the upload is repeated. Before a start next year no transactions are sent. `initialDate` must be a recent day of this
// quarter.
PAYROLL_API InitialPSDataResultType SendInitialPSData(bool startsNextQuarter, bool fileThisQuarter,
                                                      DateType32 initialDate);

// Returns false, and tells the user, if paychecks must be sent before the first upload, which would leave them unpaid.
bool CheckNoPaychecksWait();

// Returns false, and tells the user, if the tax service has started and its first upload cannot be repeated: another
// one would move the start.
bool CheckServiceCanStart(bool canBeRepeated);

// Marks the data, sends it and fetches the payroll patches. With `startsNextYear` the service starts then; otherwise
// with the quarter of `initialDate`, or with the next one unless `fileThisQuarter` is set. The caller holds the payroll
// lock, has stored the start, and has checked the date and the waiting paychecks. Returns InitialDataSent,
// InitialDataNotSent or InitialDataClockDiffers; the marks stay if the exchange fails.
InitialPSDataResultType UploadInitialData(bool startsNextYear, bool fileThisQuarter, DateType32 initialDate);

// Whether the sign-up is to offer a backup when it ends.
bool IsBackupToBeOffered();
void SetBackupToBeOffered(bool offer);

// Returns true if an update has brought the activation, but the reply to the wizard's first upload was lost and the
// wizard can still repeat it.
PAYROLL_API bool SignUpUploadCanBeRepeated();
