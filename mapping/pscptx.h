#pragma once
// Converts payroll transactions other than paychecks: liability payments and adjustments, prior payments, refunds and
// carried-over balances; in downloads also deposits and transfers.
#include "host/journalengine/views.h"
#include "host/ofxmodel/codes.h"

#include <memory>

class OEPayrollTx;
class OEPayrollTxMod;
class TargType;
class TransTag;

// --- upload. These report a failure and return null.

// For a transaction that is new to the service.
std::unique_ptr<OEPayrollTx> VXTransToOfxPayrollTx(const TransTag* trans);
std::unique_ptr<OEPayrollTxMod> VXTransToOfxPayrollTxMod(const TransTag* trans);

// --- kinds of transactions, in both directions

OEPayrollTxType VXTargBitsToOfxPayrollTxType(const TargType& line);   // pass the transaction's own line
TViewType OfxPayrollTxTypeToVXTView(OEPayrollTxType type);            // 0 for an unknown type
void OfxPayrollTxSetVXTargBits(OEPayrollTxType type, TargType& line); // call it for every line
