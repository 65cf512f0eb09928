#pragma once
// The formatters of an exchange, one for each kind of summary. They keep what they have written, so they are deleted
// between two exchanges.

#include <memory>

class CWendraDataFormatter;
class CWendraSummaryData;

// The kind's formatter, pointed at this summary; null without a summary or for one of an unknown kind.
CWendraDataFormatter* GetFormatterFor(const std::shared_ptr<CWendraSummaryData>& summary);
void DeleteFormatters();
