#pragma once
// Converts between pay-item lines and a transaction's lines. A company-paid item is a pair: the major line on the
// item's expense account, and the minor line with the negated amount on its liability account. Every other item is one
// line.
#include "host/journalengine/transtag.h"

#include <vector>

#pragma GCC visibility push(default)

class CCalcPayItem;
class CPayItem;

// Whether the item was loaded from the file, even if it is deleted.
bool IsRead(const CPayItem& item);
// Whether the item is a company contribution or a company-paid tax.
bool IsCompanyPaid(const CPayItem& item);

// Returns the item's values as a line, without an account.
LineRecord LineOf(const CCalcPayItem& item);
// Returns the one or two lines on which the item is booked, or one empty line if it has no payroll item. Throws
// StoreError if the item or its account cannot be read, because the booking depends on them.
std::vector<LineRecord> BookItem(const CCalcPayItem& item);
void AddItemTargets(TransTag& trans, const CCalcPayItem& item);

// The reverse of LineOf: fills the item from a line. For a pair, pass the major line.
void ReadItem(const LineRecord& line, CCalcPayItem& item);

// Returns the negated sum of all lines except line 0.
BalType BalancingAmount(const TransTag& trans);

#pragma GCC visibility pop
