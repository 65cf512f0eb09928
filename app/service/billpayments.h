#pragma once
// The bill-payment service: pays vendors by direct deposit and takes voids, for a company that brings its PIN. A
// request is taken whole or not at all, and can be repeated without effect.
//
// The money leaves on a payment's date, but not before the day after it arrived. An earlier void cancels the payment
// and lowers its fee; after a later one the funds are reported as not recovered.
#include <string>
#include <string_view>

class Exchange;
struct WebReply;
struct WebRequest;

inline constexpr std::string_view billPaymentPathEnd = "/BillPaymentWebServices"; // with or without the gateway

WebReply RespondToBillPaymentRequest(Exchange& service, const WebRequest& request);

// For the parent process: a line for each payment and each fee.
std::string ListVendorHoldings(const std::string& folder, const std::string& userId);
