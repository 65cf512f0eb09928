#pragma once
// The sign-ins that the company keeps for agencies which take payments and filings, one set for each submit method.
// They lie sealed in the company file; the key lies outside it, in a file that only its owner can read.
#include "host/corekit/tstring.h"

#include <array>
#include <cstdint>

#pragma GCC visibility push(default)

// The last text is the password: no log and no message may show it.
struct IEFPAgencyCredentialsAdapter {
    std::array<Util::TString, 10> text;
};

// Negative = failure. A missing set leaves both as they are; a text that cannot be unsealed is empty.
std::int32_t GetCredentials(IEFPAgencyCredentialsAdapter& credentials, bool& remember, Util::TextView key);
// An empty text keeps the stored one, because only changed texts arrive. What is not to be remembered is dropped.
std::int32_t SaveCredentials(const IEFPAgencyCredentialsAdapter& credentials, bool remember, Util::TextView key);
std::int32_t DeleteCredentials(Util::TextView key);

#pragma GCC visibility pop
