#pragma once
// What all verifications of the process share.
#include "host/hostbase/dates.h"
#include "host/wagecalc/taxtable.h"
#include "wizards/adjustmentslog.h"

struct VerifState {
    static CTaxTable* s_pTaxTable; // set when a wizard is initialized
    static DateType32 s_today;
    static CWageAndTaxAdjsLog s_wageAndTaxAdjsHtmlLog;

    // The table to compute with, also while no wizard is initialized. Null if the host has none.
    static CTaxTable* TaxTable() { return s_pTaxTable ? s_pTaxTable : CTaxTable::GetTaxTable(); }
};
