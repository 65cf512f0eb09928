#pragma once
// Web addresses, parsed as the HTTP client parses them, so that a check and the request agree on the server.
#include <string>

#pragma GCC visibility push(default)

// The server of an https address as "host:port", in lower case; "" for any other address.
std::string HttpsServerOf(const std::string& address);
// The host name alone, in lower case; "" if the address is not https.
std::string HttpsHostOf(const std::string& address);
// The address that a link on the https page `base` leads to. A link that cannot be resolved is returned unchanged.
std::string ResolveLink(const std::string& base, const std::string& link);

#pragma GCC visibility pop
