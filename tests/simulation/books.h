#pragma once
// What the payroll service should hold of a company, read from the rows of the company file alone, and what it does
// hold, both in the same words: a line for each person, payroll item, paycheck and payroll transaction.
#include <set>
#include <string>
#include <vector>

namespace host {
struct ServiceHoldings;
}

using Entries = std::vector<std::string>; // in order

struct Books {
    Entries all;
    Entries optional; // of these, what the service may do without
};

// A company that only uploads its payroll keeps to itself who no longer works there, and what was void before it went.
Books EntriesOfFile(const std::string& companyFile, bool uploadsOnly);
Entries EntriesOfService(const host::ServiceHoldings& holdings);
std::set<std::string> WithdrawalsOfService(const host::ServiceHoldings& holdings); // what it has booked itself

// What is left over after a good send: marks, logs, damage; a line for each.
Entries LeftOvers(const std::string& companyFile);

// What stands on one side only.
std::string Differences(const Books& file, const Entries& service);
