#pragma once
// Applies downloaded payroll transactions to the company file. If a function returns false, nothing was stored.
#include <cstdint>
#include <optional>
#include <vector>

class EdListInternalLockList;
class OEPayrollTx;
class OEPayrollTxMod;
struct TEditTag;
class TransLockList;

// These return the record numbers of the transactions with a service ID, payroll transactions before deposits and
// transfers, or no value if a read failed. The second searches those two kinds only for a transaction of such a kind.
std::optional<std::vector<std::uint32_t>> FindPayrollTxs(std::uint32_t id, bool withDeposits);
std::optional<std::vector<std::uint32_t>> FindPayrollTxs(const OEPayrollTx& transaction);

// Stores a new transaction. One that repeats a stored transaction replaces it.
bool OfxPayrollTxToVXTrans(const OEPayrollTx* transaction, EdListInternalLockList* records);
// Whether the service names one of its own transactions again: the same ID, type and date.
bool OfxPayrollTxRepeats(const OEPayrollTx& later, const OEPayrollTx& earlier);
// Overwrites the stored transaction with its ID. Sets `created` if there was none and it is not the service's own.
bool OfxPayrollTxModToVXTrans(const OEPayrollTxMod* change, TransLockList* transactions,
                              EdListInternalLockList* records, bool& created);

// Fills an edit buffer; fields that the service leaves out are unchanged. Returns false if a line names no account or
// payroll item, or if a read failed.
bool OfxPayrollTxFillVXTEdit(const OEPayrollTx* transaction, TEditTag* edit);

// Whether the service, not the company, has created the transaction.
bool PSIsTxFromService(const OEPayrollTxMod* transaction);
