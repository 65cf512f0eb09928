#pragma once
// The user's sign-in at the provider's cloud, which the library reads through the identity bridge.
#include <string>

namespace host {

// Gives the open company what an application knows once it has joined the provider's cloud: a realm ID, a subscription
// ID, and the switches that let `entryName` turn on paystubs online. Throws std::runtime_error if a read fails.
void JoinCloud(const std::string& entryName);

// Signs the user in with this authorization header, as the administrator of the open company's realm if it has one.
void SignIn(const std::string& header);

} // namespace host
