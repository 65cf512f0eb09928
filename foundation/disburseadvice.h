#pragma once
// What the payroll service has to pay out of the company's liabilities.

class CCPayItem;
class OETxLine;

// Finds the payroll item of a line that the service sent. Returns false and leaves `item` unchanged if it has none.
bool GetPayItemFromOfxTxLine(const OETxLine* line, CCPayItem& item);
