#pragma once
// The e-file engine at the server that the setting "EFileHost" names as HOST:PORT, over HTTPS. An agency sign-in that
// is missing or refused is asked for with the dialog "agency_sign_in", whose values are "user", "password" and
// "remember" ("1", "0"). The dialog also gets "agency", and "refused" after a wrong sign-in.
#include "host/filingbridge/efeengine.h"

#include <functional>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

// A payment or a filing as the engine has taken it. A combined submission has one of each.
struct EfeReceipt {
    bool isPayment = false;
    std::uint32_t clientId = 0;
    std::string rulesId;
    DateType32 periodStart, periodEnd;
    DateType32 checkDate;
    std::vector<std::pair<std::string, std::int64_t>> amounts; // cents, by the name of the payroll item
};

class HttpsEfeEngine final : public EfeEngine {
public:
    HRESULT Exchange(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses) override;
    bool UsesStoredSignIns() const override { return true; }

    // Why the last exchange failed, as a sentence for users; "" if it did not.
    const std::string& Problem() const { return m_problem; }
    // Whether the last submission was refused because of one that the company has no response to.
    bool HadConflict() const { return m_conflict; }

    std::string authorization; // the signed-in user's header, without a line end; never logged
    // Gets the receipts of each complete reply before the caller gets its responses. If it returns a problem and not
    // "", the reply counts as lost.
    std::function<std::string(const std::vector<EfeReceipt>&)> onReceipts;

private:
    enum class Outcome : std::uint8_t { Answered, Refused, SignInRefused, NotSent, Unknown };
    Outcome Post(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses);
    Outcome PostSignedIn(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses);
    Outcome Fail(Outcome outcome, std::string problem);

    std::string m_problem;
    bool m_conflict = false;
};

#pragma GCC visibility pop
