#pragma once
// Payroll transactions other than paychecks as the payroll service knows them: liability payments and adjustments,
// prior payments, refunds, carried-over balances; from the service also deposits and transfers.
#include "host/journalengine/views.h"
#include "host/ofxmodel/codes.h"

#include <memory>

class EdListInternalLockList;
class OEPayrollTx;
class OEPayrollTxMod;
class TargType;
struct TEditTag;
class TransLockList;
class TransTag;

// --- upload. Null when it could not be made, which is reported.

std::unique_ptr<OEPayrollTx> VXTransToOfxPayrollTx(const TransTag* trans); // unknown to the service so far
std::unique_ptr<OEPayrollTxMod> VXTransToOfxPayrollTxMod(const TransTag* trans);

// --- download, into the company file. False = nothing was stored.

// A new transaction. One that repeats a stored transaction replaces it.
bool OfxPayrollTxToVXTrans(const OEPayrollTx* transaction, EdListInternalLockList* records);
// Whether the service names one of its own transactions again: the same ID, type and date.
bool OfxPayrollTxRepeats(const OEPayrollTx& later, const OEPayrollTx& earlier);
// Over the stored one with its ID. `created` is set when there was none and the service has not made it.
bool OfxPayrollTxModToVXTrans(const OEPayrollTxMod* change, TransLockList* transactions,
                              EdListInternalLockList* records, bool& created);

// Fills an edit buffer; what the service leaves out stays as it is. False = a line names no account or
// payroll item, or a read failed.
bool OfxPayrollTxFillVXTEdit(const OEPayrollTx* transaction, TEditTag* edit);

// --- kinds of transactions, in both directions

OEPayrollTxType VXTargBitsToOfxPayrollTxType(const TargType& line);   // by the transaction's own line
TViewType OfxPayrollTxTypeToVXTView(OEPayrollTxType type);            // 0 for one that nobody knows
void OfxPayrollTxSetVXTargBits(OEPayrollTxType type, TargType& line); // what such a transaction says on each line
