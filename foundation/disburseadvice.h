#pragma once
// What the payroll service has to pay out of the company's liabilities.

class CCPayItem;
class OETxLine;

// The payroll item of a line that the service has sent. False = the line has none; the item stays as it is.
bool GetPayItemFromOfxTxLine(const OETxLine* line, CCPayItem& item);
