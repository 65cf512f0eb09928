#pragma once
// The vendors that the example companies pay by direct deposit, and what they pay them.
#include "app/host/vendorpayments.h"

#include <vector>

namespace example {

// Gives the vendors of the bakery and the florist their bank accounts, and the bakery direct deposit for vendors; the
// florist can enrol. Call it after GiveServices. Throws StoreError.
void GiveVendorDeposits();

// A check and a bill-payment check of that date; none to a vendor without a bank account.
std::vector<host::NewVendorPayment> VendorPayments(DateType32 date);

} // namespace example
