#pragma once
// The e-file engine at the server that the setting "EFileHost" names, over HTTPS. An agency sign-in that is missing or
// refused is asked for with the dialog "agency_sign_in", whose values are "user", "password" and "remember" ("1", "0").
// The dialog also gets "agency", and "refused" after a wrong sign-in.
#include "host/filingbridge/efeengine.h"

#include <string>

#pragma GCC visibility push(default)

class HttpsEfeEngine final : public EfeEngine {
public:
    HRESULT Exchange(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses) override;
    bool UsesStoredSignIns() const override { return true; }

    // Why the last exchange failed, as a sentence for users; "" if it did not.
    const std::string& Problem() const { return m_problem; }

private:
    enum class Outcome : std::uint8_t { Answered, Refused, SignInRefused, NotSent, Unknown };
    Outcome Post(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses);
    Outcome PostSignedIn(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses);
    Outcome Fail(Outcome outcome, std::string problem);

    std::string m_problem;
};

#pragma GCC visibility pop
