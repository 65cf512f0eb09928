#pragma once
// What the payroll service should hold of a company, read from the rows of the company file alone, and what it does
// hold, both in the same words: a line for each person, payroll item, paycheck and payroll transaction.
#include <string>
#include <vector>

namespace host {
struct ServiceHoldings;
}

using Entries = std::vector<std::string>; // in order

Entries EntriesOfFile(const std::string& companyFile);
Entries EntriesOfService(const host::ServiceHoldings& holdings);

// What is left over after a good send: marks, logs, damage; a line for each.
Entries LeftOvers(const std::string& companyFile);

// Of two lists, what stands in only one of them.
std::string Differences(const Entries& file, const Entries& service);
