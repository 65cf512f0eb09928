#include "wizards/verifstate.h"

#include "host/small/statereset.h"

CTaxTable* VerifState::s_pTaxTable = nullptr;
DateType32 VerifState::s_today;
CWageAndTaxAdjsLog VerifState::s_wageAndTaxAdjsHtmlLog;

const StateReset stateReset([] {
    VerifState::s_pTaxTable = nullptr;
    VerifState::s_today = {};
    VerifState::s_wageAndTaxAdjsHtmlLog.Close();
});
