#pragma once
// The host's side of paying taxes and filing forms: what it does before and after each of the library's submissions.
#include "app/host/taxrules.h"
#include "host/filingbridge/efeclient.h"
#include "host/filingbridge/payrolllock.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace EFP {
class EFPTransaction;
}

namespace host {

struct EFileResult {
    enum class Outcome : std::uint8_t {
        Done,
        NotSent,    // the engine has nothing of this call
        Rejected,   // by the engine or the agency
        Unknown,    // the engine may have it; its records stay until a synchronisation tells
        Incomplete, // the engine has responded, but the company file does not reflect all of it
    };
    Outcome outcome = Outcome::Done;
    std::string reason = {}; // for the user

    explicit operator bool() const { return outcome == Outcome::Done; }
};

// Posts the library's reminder if a payment or form has had no response; RunMessages shows it.
void RemindOfUnansweredFilings();

// Returns the end of the oldest period that is over and for which the company must still file the form, else zero.
// Throws std::runtime_error if the company file cannot be read.
DateType32 PeriodStillToFile(const TaxFormKind& form);

// Holds the payroll lock while it exists: another user's exchange would delete a check that is still on its way.
// Any call can throw std::runtime_error if the company file cannot be read.
class EFiling {
public:
    // Also throws if the company has no e-file and e-pay, or another user has the lock. `isCancelled` says whether the
    // user wants nothing sent. It is called after each question that comes before a submission.
    explicit EFiling(bool (*isCancelled)() = nullptr);
    ~EFiling();

    // Each exchange also enters the payments and forms that the engine reports and the company file lacks.
    EFileResult Synchronise();
    // These first settle what is unanswered, and send nothing if that fails.
    EFileResult Pay(const TaxKind* kind); // the oldest liability of that kind, or of any kind for null
    EFileResult File(const TaxFormKind& form, bool withPayment);

    // Shows the token's form. A raised token is set back, by the next EFiling if this process ends first: a skipped
    // response would have its payment deleted as unanswered, and paid again.
    void ResetToken();
    std::uint32_t Token() const;

private:
    std::string EnterMissing(const std::vector<EfeReceipt>& receipts);
    void UndoRaisedToken();
    bool IsCancelled() const { return m_isCancelled && m_isCancelled(); }
    EFileResult Settle();
    EFileResult FileAndPay(const TaxFormKind& form, const TaxPeriod& period);
    EFileResult Submit(EFP::EFPTransaction& transaction, const std::function<bool()>& rollBack);
    EFileResult Finish(EFileResult result);

    bool (*m_isCancelled)();
    VXPLock m_lock;
    std::shared_ptr<HttpsEfeEngine> m_engine = std::make_shared<HttpsEfeEngine>();
    std::int32_t m_entered = 0; // missing records that the user has not been told of
};

} // namespace host
