#pragma once

class CCPayItem;
class OEPayrollTx;
class OETxLine;

// Finds the payroll item of a line that the service sent with `transaction`. Returns false and leaves `item` unchanged
// if the line has none.
bool GetPayItemFromOfxTxLine(const OEPayrollTx& transaction, const OETxLine* line, CCPayItem& item);
