#pragma once
// Direct deposit to vendors: the step "pay-vendors", and what the other steps print about such payments.
#include "app/commands.h"

#include <cstdint>
#include <string>

class Connection;

int PayVendors(const Arguments& arguments);

// Returns the exit code. `number` is that of a vendor payment or a fee check.
int VoidVendorCheck(std::uint32_t number, const std::string& company);

// Prints the payments and fee checks with their numbers, if there are any.
void ListVendorChecks();

// The same, and what the local service holds of them.
void ShowVendorChecks(const Connection& connection);

// Prints the payments and voids that still wait. Returns whether the user must act on them. `vendorsEnded` = whether
// the service has refused them because it no longer pays the company's vendors.
bool ReportWaitingVendorPayments(const std::string& company, bool vendorsEnded);
