#pragma once
// The marks that payroll had before a first upload, which marks the whole year to be sent. If it fails, another
// exchange may come before it is repeated. That would ask for old deposits to be paid again or be blocked by their age,
// its withdrawal would get the ID of a tax payment, and the service would withdraw taxes that the company has paid. So
// whatever comes next puts the former marks back. Payroll that was entered since keeps its own.

// Call this in the transaction that marks the data of a first upload, before it does.
bool KeepFormerMarks();
// Call this before payroll is collected for any other upload, after an update, and before the company leaves. Returns
// false if a read or write fails.
bool PutBackFormerMarks();
// Whether marks are left that PutBackFormerMarks has not put back: the service may have the upload, and only an update
// shows that. The caller must check a ReadWatch.
bool FormerMarksAreKept();
bool ForgetFormerMarks();

// Whether a first upload was marked, and no upload accepted since. The caller must check a ReadWatch.
bool FirstUploadIsUnconfirmed();
bool ConfirmFirstUpload(); // call this when any upload is accepted
