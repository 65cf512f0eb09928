#pragma once
// The formatters of an exchange, one for each kind of summary. They cache their texts, so they are deleted between
// exchanges.

#include <memory>

class CWendraDataFormatter;
class CWendraSummaryData;

// Returns the formatter for the summary's kind, set to this summary. Returns null for a null summary or an unknown
// kind.
CWendraDataFormatter* GetFormatterFor(const std::shared_ptr<CWendraSummaryData>& summary);
void DeleteFormatters();
