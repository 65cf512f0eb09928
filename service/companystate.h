#pragma once
// Tracking texts about the company: links with a track code, and the event line about its realm. The queries about the
// company's payroll state are members of PayrollStatus.
#include "host/corekit/tstring.h"
#include "service/payrollstatus.h"

// Returns "?track=CODE_KORVA&version=...", the query string for a money-movement page.
Util::TString BuildTrackedHelpUrl(Util::TString code);

Util::TString TrackAdminRealmEvent(const Util::TString& event, const Util::TString& action, bool realmExists,
                                   bool databaseAdmin);
