#pragma once
// The user's sign-in at the provider's cloud, which the library reads through the identity bridge.
#include <string>

namespace host {

// Signs the user in with this authorization header, as the administrator of the open company's realm if it has one.
void SignIn(const std::string& header);

} // namespace host
