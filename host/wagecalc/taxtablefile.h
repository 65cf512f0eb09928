#pragma once
// The tax table as a settings file below the application's folder:
//
//     [Table]        Version; optional ValidFrom, ValidUntil and GraceUntil, as 2026-12-31
//     [Law 61]       the fields of a TaxLaw, such as Rate=6.2% and Limit=168600.00
//     [Tracking 11]  Description, and for each law that it affects a key such as 61=16
//     [State Rules]  for each rule its states, such as 1=NY,NJ
//     [End]          Laws, their number; shows that the file is complete
#include "host/wagecalc/taxtable.h"

#include <optional>
#include <string>

#pragma GCC visibility push(default)

inline constexpr char installedTaxTable[] = "Components\\Payroll\\TaxTable.ini";

// Returns nullopt for an incomplete text, an unknown section or key, or a value that cannot be read.
std::optional<TaxTableData> ParseTaxTable(const std::string& text);

// Loads the installed file. If it is missing or not sound, returns false and there is no table.
bool LoadTaxTable();
bool ReplaceTaxTable(); // the same, but a table that is loaded stays if the file is missing or not sound

#pragma GCC visibility pop
