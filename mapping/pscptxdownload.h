#pragma once
// Applies downloaded payroll transactions to the company file. False = nothing was stored.

class EdListInternalLockList;
class OEPayrollTx;
class OEPayrollTxMod;
struct TEditTag;
class TransLockList;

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

// Whether the service, not the company, has created the transaction.
bool PSIsTxFromService(const OEPayrollTxMod* transaction);
