#pragma once
// The e-file engine takes tax payments and filings to the agencies. The library calls it through the processors below;
// the program or a test supplies the engine itself.
#include "host/filingbridge/eferecords.h"

#include <cstdint>
#include <memory>

#pragma GCC visibility push(default)

// The request may have reached the engine, but no complete response came back.
inline constexpr HRESULT EfeOutcomeUnknown = static_cast<HRESULT>(0x8000000Au);

// A sign-in at an agency. The password is wiped after the call, also in strings that share it: keep no TString of it.
struct EfeSignIn {
    IEFPAgencyCredentialsAdapter credentials;
    bool remember = true;
};

// The pointers are valid during the call.
struct EfeRequest {
    EfeTransactionType type = EfeSynchronize;
    const IEFPServiceCredentialsAdapter* service = nullptr;
    std::int32_t token = 0;
    const IEFPPaymentAdapter* payment = nullptr;
    const IEFPFilingAdapter* filing = nullptr; // also for W-2 forms
    bool silent = false;                       // for W-2 forms
    EfeSignIn* signIn = nullptr;               // the stored one, if any is used; the engine leaves the one it used
};

class EfeEngine {
public:
    virtual ~EfeEngine() = default;

    // Fills `responses` with every response whose token is above the request's, in ascending order of tokens. A
    // submission also gets its own response; one whose type and client filing ID are known is not taken again.
    //
    // A caller deletes a payment that was not taken, so the three failures must never be confused:
    // - refused or cancelled, and certainly not taken: returns 0 and sets a negative result on `responses`;
    // - nothing could be sent: returns E_FAIL;
    // - the request may have been received: returns EfeOutcomeUnknown.
    virtual HRESULT Exchange(const EfeRequest& request, IEFPTransactionResponseListAdapter& responses) = 0;
    // Whether payments and filings should carry the company's stored sign-ins.
    virtual bool UsesStoredSignIns() const = 0;
};

void SetEfeEngine(std::shared_ptr<EfeEngine> engine); // without one, every submission returns E_FAIL

class FileAndPayVersionManager {
public:
    static FileAndPayVersionManager& GetInstance();
    bool IsCredentialStorageAvailable() const;
};

// The results are those of EfeEngine::Exchange. After a negative one the output is empty.
class IEFPTransactionProcessorAdapter : public FileAndPayComAdapter {
public:
    using Service = IEFPServiceCredentialsAdapter;
    using Responses = IEFPTransactionResponseListAdapter;

    HRESULT CreateServiceCredentials(Service& out) const;
    HRESULT CreatePayment(IEFPPaymentAdapter& out) const;
    HRESULT CreateEFPFiling(IEFPFilingAdapter& out) const;

    HRESULT SyncSubmitPayment(const Service& service, const IEFPPaymentAdapter& payment, std::int32_t token,
                              Responses& out) const;
    HRESULT SyncSubmitFiling(const Service& service, const IEFPFilingAdapter& filing, std::int32_t token,
                             Responses& out) const;
    HRESULT SyncSubmitPaymentAndFiling(const Service& service, const IEFPPaymentAdapter& payment,
                                       const IEFPFilingAdapter& filing, std::int32_t token, Responses& out) const;
    HRESULT Synchronize(const Service& service, std::int32_t token, Responses& out) const;
};

class IEFPTransactionProcessor2Adapter : public IEFPTransactionProcessorAdapter {
public:
    HRESULT SyncSubmitW2ForWarehousing(const Service& service, const IEFPFilingAdapter& filing, std::int32_t token,
                                       bool silent, Responses& out) const;
};

class IEFPTransactionProcessor3Adapter : public IEFPTransactionProcessorAdapter {
public:
    HRESULT SyncSubmitPaymentWithCredential(const Service& service, const IEFPPaymentAdapter& payment,
                                            const IEFPAgencyCredentialsAdapter& credentials, bool remember,
                                            std::int32_t token, IEFPTransactionCredRespListAdapter& out) const;
    HRESULT SyncSubmitFilingWithCredential(const Service& service, const IEFPFilingAdapter& filing,
                                           const IEFPAgencyCredentialsAdapter& credentials, bool remember,
                                           std::int32_t token, IEFPTransactionCredRespListAdapter& out) const;
};

#pragma GCC visibility pop
