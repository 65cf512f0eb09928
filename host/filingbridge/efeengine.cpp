/*
 * Passes payments, filings and synchronizations from the processor methods to the one engine that
 * SetEfeEngine installed. Each method packs pointers to its arguments into an EfeRequest; Exchange
 * and ExchangeSignedIn then make the call and decide what reaches the caller. Responses are handed
 * over only after a result that is not a failure. Until an engine is set, submissions return
 * E_FAIL.
 */
#include "host/filingbridge/efeengine.h"

#include "host/small/statereset.h"

#include <utility>

namespace {

std::shared_ptr<EfeEngine> currentEngine;

HRESULT Exchange(const EfeRequest& request, IEFPTransactionResponseListAdapter& out) {
    // Cleared before the engine is looked up, so that no early return leaves the responses of a
    // previous call in place.
    out = IEFPTransactionResponseListAdapter();
    // This copy keeps the engine alive until the call returns, even if SetEfeEngine replaces it
    // meanwhile.
    const std::shared_ptr<EfeEngine> engine = currentEngine;
    if (!engine) return E_FAIL;
    // A separate list, so that whatever the engine added before it failed is dropped.
    IEFPTransactionResponseListAdapter responses;
    const HRESULT result = engine->Exchange(request, responses);
    // The code is passed on unchanged, since E_FAIL and EfeOutcomeUnknown mean different things to
    // the caller. A refusal does not end here: the engine returns 0 for it and marks the list.
    if (FAILED(result)) return result;
    out = std::move(responses);
    return S_OK; // callers discard the responses on any other result
}

// Takes the sign-in by value: the request points to this copy, which the engine may change, and
// the output is filled from it afterwards.
HRESULT ExchangeSignedIn(EfeRequest request, EfeSignIn signIn, IEFPTransactionCredRespListAdapter& out) {
    request.signIn = &signIn;
    const HRESULT result = Exchange(request, out.responses);
    // While this is false, GetIEFPTransactionCredRespListPtr returns null.
    out.received = SUCCEEDED(result);
    out.remember = signIn.remember;
    out.agencyCredentials = std::move(signIn.credentials);
    return result;
}

template <class Record>
HRESULT Create(Record& out) {
    out = Record();
    return S_OK;
}

} // namespace

// The previous engine is released here unless a running Exchange still holds it. Null leaves no
// engine.
void SetEfeEngine(std::shared_ptr<EfeEngine> engine) { currentEngine = std::move(engine); }

FileAndPayVersionManager& FileAndPayVersionManager::GetInstance() {
    static FileAndPayVersionManager manager;
    return manager;
}

bool FileAndPayVersionManager::IsCredentialStorageAvailable() const {
    return currentEngine && currentEngine->UsesStoredSignIns();
}

HRESULT IEFPTransactionProcessorAdapter::CreateServiceCredentials(Service& out) const { return Create(out); }
HRESULT IEFPTransactionProcessorAdapter::CreatePayment(IEFPPaymentAdapter& out) const { return Create(out); }
HRESULT IEFPTransactionProcessorAdapter::CreateEFPFiling(IEFPFilingAdapter& out) const { return Create(out); }

HRESULT IEFPTransactionProcessorAdapter::SyncSubmitPayment(const Service& service, const IEFPPaymentAdapter& payment,
                                                           std::int32_t token, Responses& out) const {
    return Exchange({.type = EfePayment, .service = &service, .token = token, .payment = &payment}, out);
}

HRESULT IEFPTransactionProcessorAdapter::SyncSubmitFiling(const Service& service, const IEFPFilingAdapter& filing,
                                                          std::int32_t token, Responses& out) const {
    return Exchange({.type = EfeFiling, .service = &service, .token = token, .filing = &filing}, out);
}

HRESULT IEFPTransactionProcessorAdapter::SyncSubmitPaymentAndFiling(
    const Service& service, const IEFPPaymentAdapter& payment, const IEFPFilingAdapter& filing, std::int32_t token,
    Responses& out) const {
    return Exchange(
        {.type = EfePaymentAndFiling, .service = &service, .token = token, .payment = &payment, .filing = &filing},
        out);
}

HRESULT IEFPTransactionProcessorAdapter::Synchronize(const Service& service, std::int32_t token, Responses& out) const {
    // Only the token selects what comes back: with 7, responses from token 8 on.
    return Exchange({.type = EfeSynchronize, .service = &service, .token = token}, out);
}

HRESULT IEFPTransactionProcessor2Adapter::SyncSubmitW2ForWarehousing(
    const Service& service, const IEFPFilingAdapter& filing, std::int32_t token, bool silent, Responses& out) const {
    // W-2 forms travel in the filing pointer, so only the type tells them from a filing.
    return Exchange({.type = EfeW2, .service = &service, .token = token, .filing = &filing, .silent = silent}, out);
}

HRESULT IEFPTransactionProcessor3Adapter::SyncSubmitPaymentWithCredential(
    const Service& service, const IEFPPaymentAdapter& payment, const IEFPAgencyCredentialsAdapter& credentials,
    bool remember, std::int32_t token, IEFPTransactionCredRespListAdapter& out) const {
    // The request leaves its sign-in null here; ExchangeSignedIn points it to its own copy.
    return ExchangeSignedIn(
        {.type = EfePayment, .service = &service, .token = token, .payment = &payment}, {credentials, remember}, out);
}

HRESULT IEFPTransactionProcessor3Adapter::SyncSubmitFilingWithCredential(
    const Service& service, const IEFPFilingAdapter& filing, const IEFPAgencyCredentialsAdapter& credentials,
    bool remember, std::int32_t token, IEFPTransactionCredRespListAdapter& out) const {
    return ExchangeSignedIn(
        {.type = EfeFiling, .service = &service, .token = token, .filing = &filing}, {credentials, remember}, out);
}

// After this callback submissions return E_FAIL until SetEfeEngine is called again.
const StateReset stateReset([] { currentEngine.reset(); }, StateReset::DestroyObjects);
