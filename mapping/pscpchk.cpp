/*
 * Applies a paycheck that the payroll service changed, and finds the one class shared by a
 * paycheck's lines. The ID in the change is looked up first as a line and then as a master record,
 * with 0 meaning that none exists. That record number and the paycheck type then pick the
 * converter, whose negative result counts as failure.
 */
#include "mapping/pscpchk.h"

#include "foundation/ofxtext.h"
#include "host/corekit/log.h"
#include "host/journalengine/targtype.h"
#include "host/journalengine/transtag.h"
#include "host/ledgerentries/smallrecords.h"
#include "host/ofxmodel/objects.h"
#include "host/postings/paycheck.h"
#include "host/storehost/failedreads.h"
#include "mapping/cofxtovx.h"
#include "service/psidqueries.h"

#include <limits>

bool OfxPayCheckModToVXTrans(const OEPayCheckMod* change, TransLockList*, EdListInternalLockList*, bool& created) {
    const std::uint32_t id = OfxTransactionID(change->GetPayCheckID());
    Log::Trace("PS_INFO: Updating VX paycheck with id = %d\n", id);
    // Without an ID each repeat would add a paycheck, and the highest ID leaves no next one.
    if (id == 0 || id == std::numeric_limits<std::uint32_t>::max()) {
        Log::Error("PS_ERROR: The ID of the paycheck is missing or out of range.\n");
        return false;
    }
    const ReadWatch reads;
    const std::uint32_t line = PayCheckTargFromID(id);
    const std::uint32_t record = line == 0 ? 0 : TargNumToMasterNum(line);
    // Must come before the test for 0: a failed read could otherwise pass for a missing paycheck
    // and add a second one.
    if (reads.Failed()) return false;
    if (record == 0) {
        created = true;
        CPayrollTransaction::SetOkToCreateBlankCheck();
    } else {
        CPayrollTransaction::ResetOkToCreateBlankCheck();
    }
    switch (change->GetPayCheckType()) {
    case OERegularPayCheck: return COFXPayCheckToCPaycheck(change, record).Convert() >= 0;
    case OEOpeningBalancePayCheck: return COFXPayCheckToCBeginBal(change, record).Convert() >= 0;
    default: return false;
    }
}

CClass CommonClass(CCalcPayrollTransaction& paycheck) {
    const TransTag& lines = *paycheck.GetTEditHandle()->GetTrans();
    const std::uint32_t common = lines.GetTarget(0)->Fields().payClass;
    // The bound is inclusive because target 0 is outside the count: with two targets, 1 and 2 are
    // compared with 0.
    for (std::int32_t i = 1; i <= lines.GetNumTargets(); ++i) {
        if (lines.GetTarget(i)->Fields().payClass != common) return CClass();
    }
    return paycheck.GetClass();
}
