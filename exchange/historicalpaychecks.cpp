#include "exchange/historicalpaychecks.h"

#include "host/corekit/log.h"
#include "host/storedsettings/dbpreferences.h"

bool HistoricalPaychecksPending() {
    Util::TString sent;
    return DBPreferences::GetCompanyDBPreference(markedAndSent, sent).Succeeded() && sent == "FALSE";
}

// If the write fails, the next successful exchange repeats it.
void NoteHistoricalPaychecksSent() {
    if (HistoricalPaychecksPending() && DBPreferences::SetCompanyDBPreference(markedAndSent, "TRUE").Succeeded())
        Log::Trace("StartStatusDialog: Historical Paychecks sent successfully to PSP.");
}
