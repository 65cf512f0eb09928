#pragma once
// Describes a vendor check or bill-payment check for the bill-payment service.
#include "host/filingbridge/billpayment.h"

#include <optional>

class CTransaction;

// Returns nothing if the vendor has no usable bank account, or if the payment has no GUID, without which the service
// could pay it twice.
std::optional<IPaymentInfoAdapter> PaymentInfoOf(CTransaction& payment);
