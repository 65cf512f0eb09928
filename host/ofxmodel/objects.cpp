/*
 * Creates file objects for the factory and answers questions about payroll transactions and
 * deleted records from stored elements. A creator returns null when a test has it refused, so
 * callers must be ready for that.
 */
#include "host/ofxmodel/objects.h"

#include "host/ofxmodel/file.h"
#include "host/ofxmodel/testhooks.h"

namespace {

bool Refused(const char* creator) {
    OETestHooks& hooks = OETestHooks::Get();
    if (hooks.refused.empty()) return false; // the search would copy the name for every object
    const auto found = hooks.refused.find(creator);
    // Refuses from the given call on: with 3, two calls succeed and the third and later ones fail.
    // Calls are counted just for creators that are listed.
    return found != hooks.refused.end() && ++hooks.calls[creator] >= found->second;
}

} // namespace

#include "ofxmodel/creators.inc"

OEFileRq* OEFactory::NewFileRq() { return Refused("NewFileRq") ? nullptr : new OEFileRq; }

OEFileRs* OEFactory::NewFileRs() { return Refused("NewFileRs") ? nullptr : new OEFileRs; }

bool OEPayrollTx::IsDirectDepositTx() const {
    const OEPayrollTxType type = GetPayrollTxType();
    return type == OEDirectDepositTx || type == OEOtherDirectDepositTx;
}

bool OEPayrollTx::IsOrdinaryTx() const { return !IsDirectDepositTx(); }

bool OEPayrollUpdateData::EmployeeWasDeleted(const OEString& id) const { return HasText(OE_ID_HALVPS_EMPDELID, id); }

bool OEPayrollUpdateData::PayrollItemWasDeleted(const OEString& id) const {
    return HasText(OE_ID_HALVPS_PITEMDELID, id);
}
