#pragma once

class CCPayItem;
class OETxLine;

// Finds the payroll item of a line that the service sent. Returns false and leaves `item` unchanged if it has none.
bool GetPayItemFromOfxTxLine(const OETxLine* line, CCPayItem& item);
