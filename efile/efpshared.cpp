#include "efile/efpshared.h"

#include "host/corekit/inifile.h"
#include "host/corekit/text.h"
#include "host/dialogkit/messages.h"
#include "host/hostbase/product.h"
#include "resources/messages.h"

namespace EFP {
namespace {

class WipePasswordOnExit {
public:
    explicit WipePasswordOnExit(IEFPAgencyCredentialsAdapter& credentials) : m_password(credentials.text.back()) {}
    ~WipePasswordOnExit() { m_password.Wipe(); }
    WipePasswordOnExit(const WipePasswordOnExit&) = delete;
    WipePasswordOnExit& operator=(const WipePasswordOnExit&) = delete;

private:
    Util::TString& m_password;
};

// Leaves in `stored` only the texts that the engine changed, and returns whether there are any.
bool MergeAgencyCredentials(IEFPAgencyCredentialsAdapter& stored, const IEFPAgencyCredentialsAdapter& used) {
    bool changed = false;
    for (std::size_t i = 0; i < stored.text.size(); ++i) {
        const bool isPassword = i + 1 == stored.text.size();
        const bool differs =
            Util::CompareStrings(stored.text[i], used.text[i], isPassword ? Util::CaseExact : Util::CaseIgnored) != 0;
        stored.text[i] = differs ? used.text[i] : Util::TString();
        changed = changed || differs;
    }
    return changed;
}

bool StoreSignIn(const Util::TString& key, IEFPAgencyCredentialsAdapter stored,
                 const IEFPTransactionCredRespListAdapter& reply) {
    if (!reply.remember) return DeleteCredentials(key) >= 0 && SaveCredentials(stored, false, key) >= 0;
    return !MergeAgencyCredentials(stored, reply.agencyCredentials) || SaveCredentials(stored, true, key) >= 0;
}

} // namespace

std::unique_ptr<CLiabilityCheck> OpenLiabilityCheck(std::uint32_t record) {
    std::unique_ptr<CLiabilityCheck> check;
    // Record 0 would start a new check.
    if (record == 0 || CLiabilityCheck::Create(record, std::make_unique<TXNConfirmUI>(), check) < 0) return nullptr;
    return check;
}

std::string DebugSetting(const char* key) {
    return ReadSetting(GetVXDebugIniFileName(), "debugging", key).value_or("");
}

bool DebugSwitchIsOn(const char* key) {
    const std::string value = DebugSetting(key);
    return value.starts_with('Y') || value.starts_with('y');
}

HRESULT SubmitWithStoredSignIn(const Util::TString& key, const SignedInSubmit& submit,
                               IEFPTransactionResponseListAdapter& responses) {
    IEFPAgencyCredentialsAdapter stored;
    IEFPTransactionCredRespListAdapter reply;
    const WipePasswordOnExit wipeStored(stored), wipeUsed(reply.agencyCredentials);
    bool remember = true;
    GetCredentials(stored, remember, key); // without a stored sign-in the engine asks for one

    const HRESULT result = submit(stored, remember, reply);
    if (result != S_OK || !reply.GetIEFPTransactionCredRespListPtr()) return result;
    responses = reply.responses;
    if (FAILED(responses.GetHResult())) return result; // the agency may have refused this sign-in
    if (!StoreSignIn(key, stored, reply)) VXActionMessageO({HERE}, message::AgencySignInNotSaved);
    return result;
}

} // namespace EFP
