#pragma once
// Payroll transactions other than paychecks as the payroll service knows them: liability payments and adjustments,
// prior payments, refunds, carried-over balances; from the service also deposits and transfers.
#include "host/journalengine/views.h"
#include "host/ofxmodel/codes.h"

#include <memory>

class OEPayrollTx;
class OEPayrollTxMod;
class TargType;
class TransTag;

// --- upload. Null when it could not be made, which is reported.

std::unique_ptr<OEPayrollTx> VXTransToOfxPayrollTx(const TransTag* trans); // unknown to the service so far
std::unique_ptr<OEPayrollTxMod> VXTransToOfxPayrollTxMod(const TransTag* trans);

// --- kinds of transactions, in both directions

OEPayrollTxType VXTargBitsToOfxPayrollTxType(const TargType& line);   // by the transaction's own line
TViewType OfxPayrollTxTypeToVXTView(OEPayrollTxType type);            // 0 for an unknown type
void OfxPayrollTxSetVXTargBits(OEPayrollTxType type, TargType& line); // what such a transaction says on each line
