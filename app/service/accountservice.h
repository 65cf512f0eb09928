#pragma once
// The account service: three SOAP operations that query a company's account, give it a realm ID, and add paystubs
// online. Only the signed-in user may call them. A request that is not a SOAP call of one of them gets an HTTP error;
// one that the account doesn't allow gets a response code other than 0 and changes nothing.
#include <string_view>

class Exchange;
struct WebReply;
struct WebRequest;

inline constexpr std::string_view accountServicePath = "/EWSAdapter/services/EWSAdapter/v1_10";

WebReply RespondToAccountRequest(Exchange& service, const WebRequest& request);
