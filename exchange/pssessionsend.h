#pragma once
// After a direct deposit payroll run, the service may ask the user for a second proof of identity. The decision is made
// before the send, and the page is shown after it.
#include "foundation/transfertype.h"
#include "host/windows/results.h"

namespace PayrollKYBMFA {

void InitializeShowMFAForTrxType(PayrollServiceTransferType type);
bool CheckIfTheRunPayrollWithKYBMFAIsEnabled();
bool OverridePaycheckExistence(); // whether to ask even without paychecks to send
// Gets what the cloud bridge needs to open the page. Returns false if there is no context or no page.
bool GetPlugInContextForPayroll(_bstr_t& page, _bstr_t& plugIn, bool& flag, _bstr_t& context);

} // namespace PayrollKYBMFA
