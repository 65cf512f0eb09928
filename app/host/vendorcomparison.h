#pragma once
// Keeps vendors from being paid twice after a backup has been restored. The library cannot ask the bill-payment service
// what it has paid, so the host compares the company file with a list from the provider. Only the local service gives
// such a list.
#include "app/host/localservice.h"
#include "app/host/vendorpayments.h"

#include <vector>

namespace host {

struct VendorDifferences {
    std::vector<VendorHoldings::Payment> missing; // paid, but not in the company file
    std::vector<VendorCheck> cancelled;           // not paid, but not void in the company file
};

// Throws std::runtime_error if the company file cannot be read.
VendorDifferences CompareVendorPayments(const VendorHoldings& held);

// The user is warned only once of the same missing payments. NoteWarningGiven throws if it cannot store that.
bool NeedsWarning(const VendorDifferences& differences);
void NoteWarningGiven(const VendorDifferences& differences);

} // namespace host
