#pragma once
// What the steps print about direct deposits to vendors.
#include "app/host/vendorcomparison.h"

#include <cstdint>
#include <string>

class Connection;

// Throws if the company cannot pay vendors by direct deposit. The message names the step that applies for it.
void RequireVendorDeposits(const std::string& company);

// Returns the exit code. `number` is that of a vendor payment or a fee check.
int VoidVendorCheck(std::uint32_t number, const std::string& company);

// Prints the payments and fee checks with their numbers, if there are any.
void ListVendorChecks();

// The same, and what the local service holds of them.
void ShowVendorChecks(const Connection& connection);

void PrintVendorDifferences(const host::VendorDifferences& differences);

// Prints the payments and voids that still wait. Returns whether the user must act on them. `vendorsEnded` = whether
// the service has refused them because it no longer pays the company's vendors.
bool ReportWaitingVendorPayments(const std::string& company, bool vendorsEnded);
