#pragma once
// After a payroll run for direct deposit the service may ask the user for a second proof of identity. Whether it comes
// is decided before the send, and it is shown after it.
#include "foundation/transfertype.h"
#include "host/windows/results.h"

namespace PayrollKYBMFA {

void InitializeShowMFAForTrxType(PayrollServiceTransferType type);
bool CheckIfTheRunPayrollWithKYBMFAIsEnabled();
bool OverridePaycheckExistence(); // also without paychecks to send
// What the cloud bridge needs to open the page; false = it has none.
bool GetPlugInContextForPayroll(_bstr_t& page, _bstr_t& plugIn, bool& flag, _bstr_t& context);

} // namespace PayrollKYBMFA
