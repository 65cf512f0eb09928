#pragma once
// Payroll updates from an update disk: a CD-ROM or a folder with the description "update3.dat" and signed packages.
// The flags of the two entries have no effect.
#include "api.h"

struct FormWinTag;

// Finds or asks for the description, has the user confirm, installs and reports. `caller` is repainted and may be null.
// Returns false without the permission or after a failure, but true after a cancel or for another version's disk.
PAYROLL_API bool DoLundaDiskUpdateFromDisk(FormWinTag* caller, bool);

// Downloads the disk's content instead. Returns true also after a failed download, which it has reported to the user.
PAYROLL_API bool DoLundaDiskUpdateFromDld(bool);

PAYROLL_API void DisplayHtmlPage();         // the action of the link in the "What's New" form
PAYROLL_API bool SimulateDiskUpdateError(); // asks the developer whether the update is to end as a failure
