#pragma once
// The versions of its records that this company file has sent. An update also returns the file's own uploads, after a
// lost response or because a paycheck is the first to use an older payroll item. They must not undo later edits.
//
// An employee, payroll item or payment is recognized by its service ID and the modification time in the upload. The
// time in the file would not do: every write raises it, so a restored backup would seem newer than the service's
// record. The company information has no such time, so each of its elements is recognized by its value.
#include <set>
#include <string>

class OECompanyInfo;
class OEPayrollRq;
class OEPayrollUpdateData;

using Versions = std::set<std::string>;
Versions VersionsOf(const OEPayrollRq& upload);
Versions VersionsOf(const OECompanyInfo& company);

// The other functions return false if the company file cannot be read or written.

// Call before the post, in the host transaction that marks the upload.
bool StorePostedVersions(const Versions& upload);
// Call with what the service has accepted, or has returned and the file has taken: the earlier versions are gone there.
bool StoreCurrentVersions(const Versions& versions);

// Removes the file's own versions of what waits to be sent. A recovery takes all company information.
bool RemoveOwnVersions(OEPayrollUpdateData& update, bool recovery);
