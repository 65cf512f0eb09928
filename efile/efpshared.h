#pragma once
// Helpers that several e-file requests and responses share.
#include "host/filingbridge/efeengine.h"
#include "host/postings/liability.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace EFP {

std::unique_ptr<CLiabilityCheck> OpenLiabilityCheck(std::uint32_t record); // null if it cannot be loaded

// These read the section "debugging" of the debug settings file. A switch is on if it starts with "Y" or "y".
std::string DebugSetting(const char* key);
bool DebugSwitchIsOn(const char* key);

// Calls `submit` with the sign-in that is stored under `key`, and then stores the one that the engine used. Returns the
// result of `submit`, also when the sign-in cannot be stored.
using SignedInSubmit = std::function<HRESULT(
    const IEFPAgencyCredentialsAdapter& credentials, bool remember, IEFPTransactionCredRespListAdapter& out)>;
HRESULT SubmitWithStoredSignIn(const Util::TString& key, const SignedInSubmit& submit,
                               IEFPTransactionResponseListAdapter& responses);

} // namespace EFP
