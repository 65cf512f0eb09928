#pragma once
// How a pay-item line stands in the transaction's lines. What the company pays is a pair: the major line on the item's
// expense account and the minor one on its liability account with the negative amount. Everything else is one line.
#include "host/journalengine/transtag.h"

#include <vector>

#pragma GCC visibility push(default)

class CCalcPayItem;
class CPayItem;

bool IsRead(const CPayItem& item);
// A company contribution or a company-paid tax.
bool IsCompanyPaid(const CPayItem& item);

// What the item's line says, without where it is booked.
LineRecord LineOf(const CCalcPayItem& item);
// The one or two lines that the item is booked on; an empty one without a payroll item. Throws StoreError when item or
// account cannot be read: what is booked depends on them.
std::vector<LineRecord> BookItem(const CCalcPayItem& item);
void AddItemTargets(TransTag& trans, const CCalcPayItem& item);

// The other way: what a line (of a pair the major one) says about its item.
void ReadItem(const LineRecord& line, CCalcPayItem& item);

// Minus the sum of all lines but the transaction's own.
BalType BalancingAmount(const TransTag& trans);

#pragma GCC visibility pop
