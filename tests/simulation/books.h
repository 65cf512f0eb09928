#pragma once
// The data that the payroll service should have, read directly from the company file, and the data that it does
// have, both in the same format: a line for each person, payroll item, paycheck and payroll transaction.
#include <set>
#include <string>
#include <vector>

namespace host {
struct ServiceHoldings;
}

using Entries = std::vector<std::string>; // sorted

struct Books {
    Entries all;
    Entries optional; // the entries of `all` that the service may lack
};

// A company that only uploads its payroll need not send former employees, or paychecks voided before they were sent.
Books EntriesOfFile(const std::string& companyFile, bool uploadsOnly);
Entries EntriesOfService(const host::ServiceHoldings& holdings);
std::set<std::string> WithdrawalsOfService(const host::ServiceHoldings& holdings); // booked by the service itself

// Returns a line for each thing that must not remain after a successful send: marks, log entries, damaged data.
Entries LeftOvers(const std::string& companyFile);

// Lists the entries that only one side has.
std::string Differences(const Books& file, const Entries& service);
