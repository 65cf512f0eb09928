#pragma once
// Vendor payments, tax payments and forms, as the company file and as the service hold them, in the same format.
#include "app/host/localservice.h"
#include "tests/simulation/books.h"

#include <set>
#include <string>
#include <vector>

// A line for each payment, void and fee.
Entries VendorEntriesOfFile(const std::string& companyFile);
Entries VendorEntriesOfService(const host::VendorHoldings& holdings);

std::set<std::string> VendorPaymentsToSend(const std::string& companyFile); // their GUIDs
// Lists what the company file takes for paid or voided and the service does not. This must be empty at any time.
// `confirmed` holds the GUIDs of payments that a send has reported as paid, unless they were voided meanwhile.
Entries FalseVendorClaims(const std::string& companyFile, const host::VendorHoldings& holdings,
                          const std::set<std::string>& confirmed);

// A line for each check and form, with its status, its audit trail and its tracking notes. W-2 forms are left out.
Entries TaxEntriesOfFile(const std::string& companyFile);
Entries TaxEntriesOfService(const std::vector<host::EFileSubmission>& submissions);

// Lists what must never happen, also between exchanges: the engine has a payment or form that the company file lacks,
// the company file has a response that the engine never gave, or a period is paid or filed twice.
Entries TaxViolations(const std::string& companyFile, const std::vector<host::EFileSubmission>& submissions);
