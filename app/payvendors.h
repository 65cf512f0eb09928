#pragma once
// What the steps print about direct deposits to vendors.
#include <cstdint>
#include <string>

class Connection;

// Returns the exit code. `number` is that of a vendor payment or a fee check.
int VoidVendorCheck(std::uint32_t number, const std::string& company);

// Prints the payments and fee checks with their numbers, if there are any.
void ListVendorChecks();

// The same, and what the local service holds of them.
void ShowVendorChecks(const Connection& connection);

// Prints the payments and voids that still wait. Returns whether the user must act on them. `vendorsEnded` = whether
// the service has refused them because it no longer pays the company's vendors.
bool ReportWaitingVendorPayments(const std::string& company, bool vendorsEnded);
