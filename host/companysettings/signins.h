#pragma once
// The company's sign-ins at agencies that accept payments and filings. Submit methods with the same `key` share one.
// The sign-ins are stored encrypted in the company file, and the encryption key in a separate file that only its owner
// can read.
#include "host/corekit/tstring.h"

#include <array>
#include <cstdint>

#pragma GCC visibility push(default)

// The last text is the password: no log and no message may show it.
struct IEFPAgencyCredentialsAdapter {
    std::array<Util::TString, 10> text;
};

// These functions return a negative value on failure. If the set is missing, GetCredentials leaves both outputs
// unchanged. A text that cannot be decrypted is returned empty.
std::int32_t GetCredentials(IEFPAgencyCredentialsAdapter& credentials, bool& remember, Util::TextView key);
// An empty text keeps the stored one, because callers pass only changed texts. Without `remember` all texts are
// deleted.
std::int32_t SaveCredentials(const IEFPAgencyCredentialsAdapter& credentials, bool remember, Util::TextView key);
std::int32_t DeleteCredentials(Util::TextView key);

#pragma GCC visibility pop
