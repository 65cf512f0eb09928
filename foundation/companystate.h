#pragma once
// Texts that tell the makers about the company: links with a track code, and the line about its realm. The questions
// to the company's payroll state are members of PayrollStatus.
#include "foundation/payrollstatus.h"
#include "host/corekit/tstring.h"

// "?track=CODE_KORVA&version=...": what follows the address of a money-movement page.
Util::TString BuildTrackedHelpUrl(Util::TString code);

Util::TString TrackAdminRealmEvent(const Util::TString& event, const Util::TString& action, bool realmExists,
                                   bool databaseAdmin);
